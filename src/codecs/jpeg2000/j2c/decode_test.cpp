/*
 * Encodes sample pictures with various options, decodes them again, and compares the result with
 * the original pixels or with a second decoder. For cases that need a particular header, a test
 * edits the encoded bytes: it finds a marker, then overwrites, inserts or erases fields at known
 * distances from it. An offset found earlier stays valid only while the edits before it keep their
 * length, so the order of edits matters. The later tests feed in cut, impossible or randomly
 * damaged data, where the outcome is a partial picture, a particular error, or merely no crash.
 */
#include <gtest/gtest.h>
#include <hwy/targets.h>

#include <random>

#include "base/fixtures/workspace.h"
#include "codecs/jpeg2000/image.h"
#include "codecs/jpeg2000/testing/encoder.h"

namespace tavorine_jpeg2000 {
namespace {

using fixtures::from_hex;
using namespace testing;

// Where the fields of SIZ lie in a codestream.
constexpr size_t kImageEnd = 8, kTileSize = 24, kFirstComponent = 42;

// An error from either step is returned, so a test can compare it with the failure it expects.
Result<std::string> decode(std::string_view data, DecodeSettings settings = {}) {
  TRY_ASSIGN(const Image image, Image::create(support::as_bytes(data), settings));
  TRY_ASSIGN(const ByteVector pixels, image.decode());
  EXPECT_EQ(pixels.size(), image.width() * image.height() * image.channels());
  return std::string(support::as_text(pixels));
}

int largest_difference(std::string_view a, std::string_view b) {
  // Two bytes differ by 255 at most, so a wrong size exceeds every tolerance used here.
  if (a.size() != b.size()) return 256;
  int largest = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    // Where char is signed, 0x80 and 0x7F would differ by 255 instead of 1 without the casts.
    largest = std::max(largest, std::abs(static_cast<uint8_t>(a[i]) - static_cast<uint8_t>(b[i])));
  }
  return largest;
}

// This searches bytes without parsing, so the first match counts even if it lies inside some other
// field.
size_t find_marker(std::string_view data, std::string_view hex) { return data.find(from_hex(hex)); }

// Replaces as many bytes as `hex` holds, so offsets behind the patch stay valid.
std::string patched(std::string data, size_t offset, std::string_view hex) {
  const std::string bytes = from_hex(hex);
  return data.replace(offset, bytes.size(), bytes);
}

std::string segment_at(std::string_view data, size_t offset) {
  // The length counts its own two bytes but not the marker's, hence the 2 added below: a COD of
  // length 13 is copied as 15 bytes.
  const size_t length = support::load_big_endian<uint16_t>(&support::as_bytes(data)[offset + 2]);
  return std::string(data.substr(offset, length + 2));
}

TEST(Jpeg2000Codestream, RestoresLosslessPictures) {
  const Picture picture = Picture::sample(77, 53, 3);
  for (const char* options : {
           "",
           "-n 1 -mct 0",
           "-d 5,3 -T 2,1 -t 33,21 -n 4",
           "-b 4,8 -r 40,10,1 -SOP -EPH -PLT -TLM",
           "-n 3 -c [16,16],[8,8],[4,4] -r 20,1 -p RLCP",
           "-n 3 -c [16,32],[16,8],[8,8] -r 20,1 -d 9,7 -p RPCL",
           "-n 3 -c [32,16],[8,8],[8,8] -r 20,1 -d 9,7 -p PCRL",
           "-n 3 -c [16,16],[16,16],[4,4] -r 20,1 -t 40,40 -p CPRL",
           "-n 3 -t 32,32 -TP R",
           "-n 3 -POC T1=0,0,1,2,3,CPRL/T1=2,0,1,3,3,RLCP",
           "-M 1 -r 30,10,5,1",
           "-M 2",
           "-M 4 -r 10,1",
           "-M 8",
           "-M 48",
           "-M 63",
       }) {
    const auto pixels = decode(encode(picture, options), {.strict = true});
    ASSERT_TRUE(pixels) << options;
    EXPECT_EQ(largest_difference(*pixels, picture.pixels), 0) << options;
  }
}

TEST(Jpeg2000Codestream, AgreesWithAnotherDecoderAtEveryInstructionLevel) {
  const Picture picture = Picture::sample(91, 67, 3);
  // The reversible wavelet works in integers and has to match exactly, even at a lossy rate. With
  // -I the arithmetic is in fractions, where rounding may differ by one.
  for (const auto& [options, tolerance] : {std::pair{"-r 12 -d 3,5", 0}, {"-I -r 8 -d 3,5", 1}}) {
    const std::string data = encode(picture, options);
    const std::string expected = reference_decode(data, 3);
    for (const int64_t target : hwy::SupportedAndGeneratedTargets()) {
      hwy::SetSupportedTargetsForTest(target | HWY_STATIC_TARGET);
      EXPECT_LE(largest_difference(decode(data).value(), expected), tolerance)
          << options << ' ' << hwy::TargetName(target);
    }
    // Zero lifts the restriction, which would otherwise carry over to later tests in the same
    // process.
    hwy::SetSupportedTargetsForTest(0);
  }
}

TEST(Jpeg2000Codestream, ReducesTheResolutionNoFurtherThanTheTarget) {
  // Columns 5 to 81 give 19 at a quarter of the size, not 20.
  const std::string data = encode(Picture::sample(77, 64, 1), "-n 4 -d 5,0");
  // The sizes are 77 x 64, 38 x 32, 19 x 16 and 10 x 8. A width of 39 thus rules out even the
  // first halving, and a height of 16 stops after the second. A width of 0 asks for no reduction,
  // though a height of 9 alone would allow two.
  const struct {
    DecodeSettings::Size target;
    const char* reduction;
  } cases[] = {{{0, 9}, "-r 0"}, {{39, 1}, "-r 0"}, {{9, 16}, "-r 2"}, {{1, 1}, "-r 3"}};
  for (const auto& c : cases) {
    EXPECT_EQ(decode(data, {c.target}), reference_decode(data, 1, c.reduction)) << c.reduction;
  }
}

TEST(Jpeg2000Codestream, FollowsTheHeaderOfATile) {
  const Picture picture = Picture::sample(64, 64, 1);
  const std::string data = encode(picture, "-n 2");
  // The true COD moves into the tile-part, whose size becomes 0; the main one claims five levels.
  const size_t cod = find_marker(data, "FF52"), sot = find_marker(data, "FF90");
  // The level count lies 9 bytes into COD and the tile-part's size 6 bytes into SOT. A size of 0
  // means that the tile-part runs to the end of the data, so the insertion below needs no new
  // size.
  std::string moved = patched(patched(data, cod + 9, "05"), sot + 6, "00000000");
  // SOT takes 12 bytes, so this lands at the start of the tile-part's own headers. FF30 is a
  // marker without a segment, which has to be stepped over.
  moved.insert(sot + 12, from_hex("FF30") + segment_at(data, cod));
  EXPECT_EQ(decode(moved, {.strict = true}), picture.pixels);
  // The tile has one level to skip. Going by the five of the main header would reduce the picture
  // too far.
  EXPECT_EQ(decode(moved, {{{1, 1}}}), reference_decode(data, 1, "-r 1"));
}

TEST(Jpeg2000Codestream, ReadsPackedPacketHeaders) {
  const Picture picture = Picture::sample(20, 20, 1);
  // One resolution, one component and one layer make a single packet, whose header starts right
  // after SOD and ends with EPH.
  const std::string data = encode(picture, "-n 1 -EPH");
  const size_t sot = find_marker(data, "FF90"), start = sot + 14;
  const size_t end = data.find(from_hex("FF92"), start) + 2;
  const std::string header = data.substr(start, end - start);
  const std::string rest = patched(data, sot + 6, "00000000").erase(start, header.size());
  // In two segments, the second first.
  const auto segments = [](std::string_view marker, const std::string& bytes) {
    // The length covers itself, the index and all but two of the bytes: 2 + 1 + (size - 2) = size
    // + 1. It is written as one byte behind a zero, so `bytes` must stay below 255.
    return from_hex(marker) + '\0' + static_cast<char>(bytes.size() + 1) + '\1' + bytes.substr(2) +
           from_hex(marker) + from_hex("0005 00") + bytes.substr(0, 2);
  };
  // PPM puts a four-byte count before the headers of a tile-part, and PPT does not. The split
  // after two bytes therefore cuts through this count, which can be read only once the segments
  // are joined.
  const std::string sized = from_hex("000000") + static_cast<char>(header.size()) + header;
  EXPECT_EQ(decode(std::string(rest).insert(sot, segments("FF60", sized))), picture.pixels);
  // PPT belongs to the tile-part and goes behind SOT, whereas PPM above goes before it, into the
  // main header.
  EXPECT_EQ(decode(std::string(rest).insert(sot + 12, segments("FF61", header))), picture.pixels);
}

TEST(Jpeg2000Codestream, UndoesTheShiftOfARegionOfInterest) {
  // Announcing a shift moves every coefficient up by as many bit-planes.
  const Picture picture = Picture::sample(40, 40, 1);
  std::string data = encode(picture);
  // The fields are component 0, style 0 and a shift of 9. Inserted before the first SOT, they
  // belong to the main header.
  data.insert(find_marker(data, "FF90"), from_hex("FF5E 0005 00 00 09"));
  EXPECT_EQ(decode(data), picture.pixels);
}

TEST(Jpeg2000Codestream, RepeatsSubsampledComponents) {
  // One sample in each component, but the grid is 2 x 2 for the two that are sub-sampled alike.
  const std::string data = patched(patched(encode_pixel("AB"), kImageEnd, "00000002 00000002"),
                                   kTileSize, "00000002 00000002");
  EXPECT_EQ(decode(patched(data, kFirstComponent, "070202 070202")), "AB");
  // With factors of 2 and 3 nothing is shared, so the output keeps the full 2 x 2 grid and both
  // samples are repeated over its four pixels.
  EXPECT_EQ(decode(patched(data, kFirstComponent, "070202 070303")), "ABABABAB");
}

TEST(Jpeg2000Codestream, ShowsWhatACutStreamHolds) {
  const Picture picture = Picture::sample(64, 64, 1);
  // Later layers refine what earlier ones hold, so losing the end of the file costs precision
  // rather than a part of the picture.
  const std::string file = jp2_file("", encode(picture, "-r 8,4,2,1"));
  const std::string cut = file.substr(0, file.size() * 3 / 4);
  const int difference = largest_difference(decode(cut).value(), picture.pixels);
  // Without a difference the cut would have removed nothing that matters, and the test would prove
  // nothing.
  EXPECT_GT(difference, 0);
  EXPECT_LT(difference, 16);
  EXPECT_FALSE(decode(cut, {.strict = true}));
}

TEST(Jpeg2000Codestream, RefusesImpossibleAndOversizedHeaders) {
  // Listing a precinct size puts a byte for it at offset 14 of COD, which one of the cases below
  // overwrites.
  const std::string data = encode(Picture::sample(8, 8, 1), "-n 1 -c [8,8]");
  const size_t cod = find_marker(data, "FF52"), qcd = find_marker(data, "FF5C");
  // Making the tile as large as the image keeps it to a single tile, so the limit on tiles does
  // not interfere.
  const auto sized = [&](std::string_view size) {
    return patched(patched(data, kImageEnd, size), kTileSize, size);
  };
  // FF64 turns COD into a segment that is passed over. 0505 makes code-blocks of 2^7 x 2^7
  // samples, above the limit of 2^12. E0F8 states 7 guard bits and an exponent of 31, which the
  // header reader accepts, so the refusal comes later. EA61 is 60001, one above the largest side,
  // while EA60 on both sides passes that check and fails for its area.
  const std::pair<std::string, DecodeError> cases[] = {
      {"", DecodeError::UnrecognizedFormat},
      {data.substr(0, cod + 6), DecodeError::TruncatedData},
      {patched(data, cod, "FF64"), {DecodeError::MissingMarker, "COD"}},
      {patched(data, kFirstComponent, "070001"), {DecodeError::InvalidMarker, "SIZ"}},
      {patched(data, cod + 10, "0505"), {DecodeError::InvalidMarker, "COD"}},
      {patched(data, cod + 12, "40"), DecodeError::UnsupportedFeature},
      {patched(data, qcd + 4, "E0F8"), {DecodeError::InvalidMarker, "QCD"}},
      {sized("0000EA61 00000001"), DecodeError::ImageTooLarge},
      {sized("0000EA60 0000EA60"), DecodeError::ImageTooLarge},
      // A precinct for each of 64 million samples.
      {patched(sized("00002000 00002000"), cod + 14, "00"), DecodeError::ImageTooLarge},
  };
  for (const auto& [bad, error] : cases) EXPECT_EQ(decode(bad), fail(error)) << bad.size();
}

TEST(Jpeg2000Codestream, RefusesFarMoreCodingPassesThanItsDataCanHold) {
  // 8192 x 8192 samples of 31 bit-planes, in precincts of one code-block.
  std::string data = from_hex(
      "FF4F FF51 0029 0000 00002000 00002000 00000000 00000000 00002000 00002000 00000000 00000000"
      "0001 070101 FF52 000D 01 00 0001 00 00 04 04 00 01 66 FF5C 0004 20 F8"
      "FF90 000A 0000 00000000 00 01 FF93");
  // Each packet announces all 91 passes, in no bytes.
  const std::string packet = from_hex("FF7B6000");
  // Precincts of 64 x 64 divide 8192 x 8192 samples into 128 x 128, with one packet for each.
  for (int i = 0; i < 128 * 128; ++i) data += packet;
  // On failure this prints no more than a truth value, where EXPECT_EQ might print 64 million
  // pixels.
  EXPECT_TRUE(decode(data) == fail(DecodeError(DecodeError::ImageTooLarge)));
}

TEST(Jpeg2000Codestream, SurvivesMutations) {
  const std::string data =
      encode(Picture::sample(33, 29, 3), "-n 3 -M 33 -r 9,1 -t 20,20 -d 3,1 -c [16,16] -p PCRL");
  // The default seed is fixed, so a failing round recurs on the next run.
  std::minstd_rand random;
  for (int round = 0; round < 500; ++round) {
    std::string mutant = data;
    // One change falls within the first 200 bytes, where the headers are, and two fall anywhere.
    for (const size_t reach : {size_t{200}, data.size(), data.size()}) {
      mutant[random() % reach] = static_cast<char>(random());
    }
    const auto image = Image::create(support::as_bytes(mutant));
    // A damaged header may announce a huge image, which would make the rounds slow. The product is
    // taken in 64 bits so that it cannot wrap below the limit. Success and failure are both
    // acceptable, so the result is dropped.
    if (image && uint64_t{image->width()} * image->height() < 100'000) (void)decode(mutant);
  }
}

}  // namespace
}  // namespace tavorine_jpeg2000
