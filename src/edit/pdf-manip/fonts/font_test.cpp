/*
 * Builds small PDF files in memory, loads them and asks the fonts of their first page about single
 * codes. Each test goes from the document through a FontMap to a Font, so it covers the real path
 * from resource name to glyph. Two tests run under a WorkLimit: one has to finish within it, the
 * other has to exceed it.
 */
#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/support/work.h"
#include "edit/pdf-manip/fonts/font_map.h"
#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip::text_run {
namespace {

TEST(Font, LooksOnceAtAGlyphThatManyCodesShare) {
  constexpr int kCount = 5000;
  // Some state "(" for that glyph, and the others ")". The font says nothing of their widths.
  std::string map = "begincmap 1 beginbfchar";
  // The /CIDToGIDMap: two bytes for each code, high byte first. All 5000 entries are 00 0B, so
  // every code leads to glyph 11.
  std::string glyphs;
  for (int code = 0; code < kCount; ++code) {
    map += fmt::format(" <{:04X}> <{}>", code, code % 2 == 0 ? "0028" : "0029");
    glyphs += {'\0', '\x0B'};
  }
  fixtures::PdfBuilder pdf;
  const std::string program = fixtures::ref(pdf.add_stream("", true_type_subset("(")));
  const std::string glyph_map = fixtures::ref(pdf.add_stream("", glyphs));
  const std::string unicode = fixtures::ref(pdf.add_stream("", map + " endbfchar endcmap"));
  pdf.add_page("", fmt::format("/Font << /F << /Subtype /Type0 /Encoding /Identity-H /ToUnicode {}"
                               " /DescendantFonts [<< /Subtype /CIDFontType2 /CIDToGIDMap {}"
                               " /FontDescriptor << /FontFile2 {} >> >>] >> >>",
                               unicode, glyph_map, program));
  const Document document = tavorine_morsane::load(pdf.build());
  // Counts from here to the end of the test, so loading the fonts and the whole loop have to fit
  // within it.
  const support::WorkLimit limit(50'000'000);
  const FontMap fonts = FontMap::from_page(document, 1).value();
  const Font& font = fonts.font("F");
  for (int i = 1; i < kCount; ++i) {
    const uint8_t bytes[] = {static_cast<uint8_t>(i >> 8), static_cast<uint8_t>(i)};
    const Code& code = font.read_code(bytes);
    EXPECT_TRUE(font.has_glyph(code));
    EXPECT_GT(font.ink(code).width(), 0);
    // The result is optional, and an empty one equals neither true nor false, so this also demands
    // that there is a telling. Code 1 is odd and states ")", so false is expected; code 2 states
    // "(", so true.
    EXPECT_EQ(font.names_shape(code), code.text == "(");
  }
}

// The map states a space for both codes. Without a /CIDToGIDMap the code is the glyph number, so 3
// leads to the blank glyph and 11 to the bracket, whose ink belies the stated space.
TEST(Font, TakesNoGlyphWithInkForABlank) {
  fixtures::PdfBuilder pdf;
  const std::string program = fixtures::ref(pdf.add_stream("", true_type_subset(" (")));
  const std::string unicode = fixtures::ref(
      pdf.add_stream("", "begincmap 2 beginbfchar <0003> <0020> <000B> <0020> endbfchar endcmap"));
  pdf.add_page("", fmt::format("/Font << /F << /Subtype /Type0 /Encoding /Identity-H /ToUnicode {}"
                               " /DescendantFonts [<< /Subtype /CIDFontType2"
                               " /FontDescriptor << /FontFile2 {} >> >>] >> >>",
                               unicode, program));
  const Document document = tavorine_morsane::load(pdf.build());
  const FontMap fonts = FontMap::from_page(document, 1).value();
  const Font& font = fonts.font("F");
  // The length is given because the literal starts with a zero byte, at which a string view would
  // otherwise end.
  EXPECT_TRUE(font.has_glyph(font.read_code(support::as_bytes(std::string_view("\0\x03", 2)))));
  EXPECT_FALSE(font.has_glyph(font.read_code(support::as_bytes(std::string_view("\0\x0B", 2)))));
}

TEST(Font, PaysForTheLettersOfAMapThatManyShare) {
  constexpr int kCount = 20;
  fixtures::PdfBuilder pdf;
  // One stream of 4096 mappings, 4E00 to 5DFF, to which all 20 fonts refer. If each font indexes
  // them for itself, that makes 81,920.
  const std::string unicode = fixtures::ref(
      pdf.add_stream("", "begincmap 1 beginbfrange <4E00> <5DFF> <4E00> endbfrange endcmap"));
  std::string fonts;
  for (int i = 0; i < kCount; ++i) {
    fonts += fmt::format(
        "/F{} << /Subtype /Type0 /Encoding /Identity-H /ToUnicode {}"
        " /DescendantFonts [<< /Subtype /CIDFontType2 >>] >> ",
        i, unicode);
  }
  pdf.add_page("", "/Font << " + fonts + ">>");
  const Document document = tavorine_morsane::load(pdf.build());
  // Set before the map is made, which happens outside EXPECT_THROW and so has to stay within the
  // limit. Only the questions below may exceed it.
  const support::WorkLimit limit(300'000'000);
  const FontMap map = FontMap::from_page(document, 1).value();
  const auto ask_all = [&] {
    for (int i = 0; i < kCount; ++i) (void)map.font(fmt::format("F{}", i)).code_for('a');
  };
  EXPECT_THROW(ask_all(), support::WorkLimitExceeded);
}

}  // namespace
}  // namespace pdf_manip::text_run
