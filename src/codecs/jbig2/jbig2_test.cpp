/*
 * Checks decoding against pictures built by hand, against pdfimages, and against the errors
 * expected for malformed streams. Streams are a page segment followed by others, whose contents
 * come from hex digits, an encoder or repeatable noise. An unexpected error is thrown with its
 * message, so that a failing test shows the reason. The last two tests exercise Budget directly.
 */
#include "codecs/jbig2/jbig2.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include <random>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "codecs/jbig2/testing/encoder.h"

namespace tavorine_jbig2 {
namespace {

using fixtures::from_hex;
using support::as_bytes;

const std::string kNominal(kNominalPixels);

Picture decode(const std::string& data, const std::string& globals = "") {
  const auto image = decode_embedded(as_bytes(data), as_bytes(globals));
  if (!image) throw std::runtime_error(std::string(image.error().message()));
  std::string pbm = fmt::format("P4 {} {}\n", image->size.width, image->size.height);
  for (const uint8_t byte : image->data) pbm += static_cast<char>(~byte);
  return Picture::from_pbm(pbm);
}

// Wraps the stream in a PDF of one page, has pdfimages extract it and reads the result, so that
// tool must be installed.
Picture decode_independently(const std::string& data, uint32_t width, uint32_t height) {
  fixtures::PdfBuilder pdf;
  const int image =
      pdf.add_stream(fmt::format("/Subtype /Image /Width {} /Height {} /ColorSpace /DeviceGray "
                                 "/BitsPerComponent 1 /Filter /JBIG2Decode",
                                 width, height),
                     data);
  pdf.add_page("/I Do", "/XObject << /I " + fixtures::ref(image) + " >>");
  const fixtures::Workspace workspace;
  workspace.write("in.pdf", pdf.build());
  return Picture::from_pbm(workspace.run("pdfimages -q in.pdf out && cat out-000.pbm"));
}

// Any bytes are valid arithmetic coding.
std::string noise(uint32_t seed) {
  std::mt19937 random(seed);
  std::string bytes(1500, '\0');
  // The remainder is at most 254: a byte 0xFF could begin a marker, which ends the coded data.
  for (char& byte : bytes) byte = static_cast<char>(random() % 255);
  return bytes;
}

TEST(Jbig2, DecodesAScannedPageInBothCodings) {
  const Picture page = tavorine_ccitt::scanned_page(50);
  EXPECT_TRUE(decode(encode_page(page)) == page);
  // The height of the page comes from its stripe, and that of the region from its row count.
  const std::string open_ended =
      from_hex("00000001 26 00 01 FFFFFFFF") + region_info(page.width, 9999) +
      encode_page(page).substr(page_segment(0, 0).size() + 11 + 17) + big_endian(page.height);
  // The height 0xFFFFFFFF stands for unknown, and the stripe segment names the last row, height -
  // 1. The region likewise states 9999 rows, and the count after its data corrects that.
  EXPECT_TRUE(decode(page_segment(page.width, UINT32_MAX) + open_ended +
                     segment(2, 50, big_endian(page.height - 1))) == page);
  EXPECT_TRUE(decode(page_segment(page.width, page.height) +
                     segment(1, 38,
                             region_info(page.width, page.height) + '\1' +
                                 encode_fax(page, "g4"))) == page);
}

TEST(Jbig2, AgreesWithAnIndependentDecoderOnTemplatesAndOperators) {
  const std::string whole = region_info(131, 40);
  const auto region = [](uint8_t number, uint8_t type, const std::string& info,
                         std::string_view fields, std::string_view referred = "") {
    return segment(number, type, info + from_hex(fields) + noise(number + fields.size()), referred);
  };
  std::vector<std::string> cases;
  // Each of the four templates without and with typical prediction: 0A has template 1 in bits 1
  // and 2, and prediction in bit 3. Template 0 takes four adaptive pixels, the others one.
  for (const char* fields : {"00 03FF FDFF 02FE FEFE", "08 FF00 F900 F800 7FFD", "02 03FF",
                             "0A FB00", "04 02FF", "0C 80F0", "06 02FF", "0E 09FF"}) {
    cases.push_back(region(1, 38, whole, fields));
  }
  for (const char* fields : {"00 FFFF FFFF", "00 FD00 0502", "01"}) {
    cases.push_back(region(1, 36, whole, "04 02FF") + region(2, 42, whole, fields, "\1"));
  }
  // The second region starts at x = 3 to 11, off the byte boundaries, and overhangs the page: 17 +
  // 30 = 47 exceeds 40 rows, and from x = 7 on, 7 + 125 = 132 exceeds 131 columns.
  for (uint8_t op = 0; op < 5; ++op) {
    cases.push_back(region(1, 38, whole, "04 02FF") +
                    region(2, 38, region_info(125, 30, 3 + 2 * op, 17, op), "06 02FF"));
  }
  // The dictionary's highest index is 7, so there are 8 patterns and 3 bit planes. Grid steps
  // count 256ths of a pixel: 0x0480 is 4.5 and 0x0060 is 0.375, which tilts the grid.
  for (const char* flags : {"00", "22", "C6"}) {
    const std::string fields = flags + std::string("00000020 0000000C 00000000 00000300 0480 0060");
    cases.push_back(region(1, 16, "", "00 05 04 00000007") + region(2, 22, whole, fields, "\1"));
  }
  for (size_t i = 0; i < cases.size(); ++i) {
    const std::string data = page_segment(131, 40) + cases[i];
    EXPECT_TRUE(decode(data) == decode_independently(data, 131, 40)) << "case " << i;
  }
}

// Two black symbols, of 3 x 2 and 5 x 2 pixels. It retains its statistics.
std::string two_bars() {
  ArithmeticEncoder encoder;
  encoder.integer('h', 2);
  for (const uint32_t width : {3, 5}) {
    // Widths are coded as differences within a height class: 3, then 5 - 3 = 2.
    encoder.integer('w', width == 3 ? 3 : 2);
    Picture bar = Picture::blank(width, 2);
    bar.fill(0, 0, width, 2);
    encoder.picture(bar);
  }
  encoder.integer('w', std::nullopt);
  // Runs alternate between symbols left out and symbols exported, so 0 and 2 export both.
  for (const int run : {0, 2}) encoder.integer('x', run);
  return segment(1, 0,
                 from_hex("0200") + kNominal + big_endian(2) + big_endian(2) + encoder.finish());
}

// The second bar at S = T = 10, and the first one 4 further on.
std::string two_instances() {
  ArithmeticEncoder encoder;
  for (const int t : {0, 10}) encoder.integer('t', t);
  encoder.integer('f', 10);
  encoder.symbol_id(1, 1);
  encoder.integer('s', 4);
  encoder.symbol_id(0, 1);
  encoder.integer('s', std::nullopt);
  return big_endian(2) + encoder.finish();
}

TEST(Jbig2, PlacesGlobalSymbolsByEveryCorner) {
  const struct {
    std::string_view flags;
    uint32_t x1, y1, x2, y2;
  } cases[] = {{"0000", 10, 9, 18, 9},   {"0010", 10, 10, 18, 10}, {"0020", 10, 9, 18, 9},
               {"7C30", 10, 10, 17, 10}, {"0040", 10, 10, 10, 15}, {"0050", 10, 10, 10, 15},
               {"0060", 6, 10, 8, 15},   {"0070", 6, 10, 8, 15}};
  // With flags 0000 the bar of 5 x 2 has its lower left corner at (10, 10), so its top is row 9. S
  // then stands at 14, its last column, and 4 more give 18. 7C30 holds an extra offset of -1,
  // hence 17. From 0040 on, S runs downwards.
  for (const auto& c : cases) {
    Picture expected = Picture::blank(30, 20);
    expected.fill(c.x1, c.y1, 5, 2);
    expected.fill(c.x2, c.y2, 3, 2);
    const std::string text =
        segment(2, 6, region_info(30, 20) + from_hex(c.flags) + two_instances(), "\1");
    EXPECT_TRUE(decode(page_segment(30, 20) + text, two_bars()) == expected) << c.flags;
  }
}

// Pads to a whole byte. Spaces between the digits are skipped.
std::string bits(std::string digits) {
  std::erase(digits, ' ');
  digits.resize((digits.size() + 7) / 8 * 8, '0');
  std::string bytes;
  for (size_t i = 0; i < digits.size(); i += 8) {
    bytes += static_cast<char>(std::stoi(digits.substr(i, 8), nullptr, 2));
  }
  return bytes;
}

// A blank symbol of 16 x 16 pixels, refined twice into a black square.
std::string huffman_refinements() {
  // A bitmap size of 0 announces plain rows, here 16 x 2 = 32 zero bytes, which start on a byte
  // boundary.
  const std::string dictionary = from_hex("0001 00000001 00000001") +
                                 bits("11110 000100  11110 000101  111111  0 0000") +
                                 std::string(32, '\0') + bits("0 0000  0 0001");
  // One run code, and one symbol, each with the code 0.
  const std::string symbol_ids = bits("0000 0001" + std::string(33 * 4, '0') + "0");
  // The same square takes 8 coded bytes at first and 6 the second time, because the second
  // refinement continues with the statistics of the first.
  const std::string text = region_info(31, 16) + from_hex("0013 0000 FFFFFFFF 00000002") +
                           symbol_ids + bits("0 0  00 0000000  0 1 0000  0 1000") +
                           from_hex("A00B488BF02FFFAC") + bits("00 0  0 1 0000  0 0110") +
                           from_hex("86CCF8BFFFAC") + bits("01");
  return page_segment(31, 16) + segment(1, 0, dictionary) + segment(2, 6, text, "\1");
}

TEST(Jbig2, KeepsRefinementStatisticsAcrossHuffmanInstances) {
  Picture expected = Picture::blank(31, 16);
  // After the first symbol S stands at its last column, 15. The second begins there, so the region
  // is 31 wide and the second square starts at 15 + 4 = 19.
  expected.fill(4, 4, 8, 8);
  expected.fill(19, 4, 8, 8);
  EXPECT_TRUE(decode(huffman_refinements()) == expected);
}

TEST(Jbig2, DrawsASinglePatternWithoutAnyPlane) {
  Picture dot = Picture::blank(2, 2);
  dot.fill(0, 0, 1);
  const std::string patterns =
      segment(1, 16, from_hex("01 02 02 00000000") + encode_fax(dot, "g4"));
  // A single pattern needs 0 bits per grid cell, so the noise is not needed. Four cells at steps
  // of 2 pixels put a dot in every other column: 10101010 is AA.
  const std::string grid = from_hex("00 00000004 00000001 00000000 00000000 0200 0000") + noise(1);
  EXPECT_EQ(
      decode(page_segment(8, 2) + patterns + segment(2, 22, region_info(8, 2) + grid, "\1")).pixels,
      from_hex("AA00"));
}

TEST(Jbig2, RefusesMalformedAndHostileStreams) {
  const std::string page = page_segment(8, 8);
  const std::string small = region_info(8, 8);
  // These classes add no symbol, so the count of symbols alone would never end the loop.
  ArithmeticEncoder empty_classes;
  for (int i = 0; i < 100'000; ++i) {
    empty_classes.integer('h', 0);
    empty_classes.integer('w', std::nullopt);
  }
  // In the last case 0E gives prefix lengths of 8 bits, so 0x21 is a length of 33, above the limit
  // of 32. The reused store was made for template 3, with 2^10 contexts, while template 0 needs
  // 2^16.
  const struct {
    std::string_view name;
    std::string data;
    DecodeError error;
  } cases[] = {
      {"no page", "", FormatError::MissingPageInfo},
      {"no stripes", page_segment(8, UINT32_MAX), FormatError::UnknownPageHeight},
      {"unknown type", page + segment(1, 1, ""), SegmentError::UnknownType},
      {"refers to itself", page + segment(1, 6, "", "\1"), SegmentError::InvalidReference},
      {"no row count",
       page + from_hex("00000001 26 00 01 FFFFFFFF") + small + from_hex("00 FFAC FFFF FFFF"),
       ParseError::UnexpectedEof},
      {"pixel ahead", page + segment(1, 38, small + from_hex("02 0000")),
       TemplateError::InvalidAtPixel},
      {"huge page", page_segment(1 << 17, 1 << 17), RegionError::InvalidDimension},
      {"endless empty rows",
       page + segment(1, 38, region_info(0, UINT32_MAX) + from_hex("0A 03FF")),
       RegionError::InvalidDimension},
      {"endless classes",
       page + segment(1, 0,
                      from_hex("0000") + kNominal + from_hex("00000001 00000001") +
                          empty_classes.finish()),
       RegionError::InvalidDimension},
      {"huge ID store", page + segment(1, 0, from_hex("1402 03FF 00000000 FFFFFFFF")),
       RegionError::InvalidDimension},
      {"countless patterns", page + segment(1, 16, from_hex("00 01 01 FFFFFFFE")),
       RegionError::InvalidDimension},
      {"huge grid",
       page + segment(1, 16, from_hex("00 01 01 00000000")) +
           segment(2, 22, small + from_hex("00 FFFFFFFF FFFFFFFF 00000000 00000000 0100 0000"),
                   "\1"),
       RegionError::InvalidDimension},
      {"small reused store",
       page + segment(1, 0, from_hex("0E00 02FF 00000000 00000000")) +
           segment(2, 0, from_hex("0100") + kNominal + from_hex("00000000 00000000"), "\1"),
       SymbolError::Invalid},
      {"no custom table", page + segment(1, 0, from_hex("000D 00000000 00000000")),
       HuffmanError::MissingTables},
      {"code of 33 bits", page + segment(1, 53, from_hex("0E 00000000 00000000 21 01")),
       HuffmanError::MalformedTable},
  };
  for (const auto& c : cases) {
    const auto image = decode_embedded(as_bytes(c.data), {}, 1 << 22);
    ASSERT_FALSE(image) << c.name;
    EXPECT_EQ(image.error(), c.error) << c.name << ": " << image.error().message();
  }
}

TEST(Budget, ChargesForTheRowsOfANarrowBlackBitmap) {
  Budget budget(100'000);
  // 480,000 pixels in 60 rows fit. An eighth as many in 60,000 rows exceed what is left, so rows
  // must count and not just pixels.
  EXPECT_TRUE(Bitmap::create(8000, 60, budget, true));
  EXPECT_FALSE(Bitmap::create(1, 60'000, budget, true));
}

TEST(Budget, CountsOnlyLiveMemory) {
  Budget budget;
  // Leaves 3000 bytes. A bitmap takes 100 x 20 = 2000, so a second fails while the first lives,
  // and the next pass succeeds only because the first has been released.
  ASSERT_TRUE(budget.allocate(Budget::kMemory - 3000));
  for (int i = 0; i < 3; ++i) {
    const auto first = Bitmap::create(800, 20, budget);
    EXPECT_TRUE(first);
    EXPECT_FALSE(Bitmap::create(800, 20, budget));
  }
}

}  // namespace
}  // namespace tavorine_jbig2
