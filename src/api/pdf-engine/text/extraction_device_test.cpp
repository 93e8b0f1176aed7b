#include "api/pdf-engine/text/extraction_device.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "api/pdf-engine/document.h"
#include "base/fixtures/pdf_builder.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

// "a" to "z" are Hebrew letters from א on, "A" is a wide ם, and "B" and "C" have no text.
std::string text_of(std::string_view content, const std::string& properties = "") {
  fixtures::PdfBuilder pdf;
  const int texts = pdf.add_stream("",
                                   "1 beginbfrange <61> <7A> <05D0> endbfrange "
                                   "3 beginbfchar <41> <FB26> <42> <0000> <43> <FFFD> endbfchar");
  pdf.add_page(fmt::format("BT /F 10 Tf 20 50 Td {} ET", content),
               "/Font << /F << /Type /Font /Subtype /TrueType /BaseFont /Courier /ToUnicode " +
                   fixtures::ref(texts) + " >> >> /Properties << " + properties + " >>");
  const auto file = pdf.build();
  return PdfDocument::open(pdf_syntax::PdfData(support::to_vector(file)))
      .value()
      .extract_text(0)
      .value();
}

std::string told(std::string_view text, std::string_view glyph) {
  return fmt::format("/Span << /ActualText {} >> BDC ({}) Tj EMC ", text, glyph);
}

TEST(ExtractText, FindsTheTextsOfGlyphsThatHaveThoseOfOthers) {
  constexpr std::string_view kVav = "<FEFF05D5>";
  const std::string start = "/P << /MCID 0 >> BDC /ReversedChars BMC (ba) Tj EMC ";
  const std::string next = "EMC /P << /MCID 1 >> BDC ";
  const struct {
    std::string content, text;  // the line is read from the right
  } cases[] = {
      // From the first empty one or lone sign on, up to the end of the paragraph.
      {start + told("()", "c") + told(kVav, "d") + "(e) Tj " + next + told(kVav, "g"), "והדגאב\n"},
      {start + told("(.)", " ") + told(kVav, "c") + told("( )", "d"), "דג אב\n"},
      {start + told("( )", "-") + told(kVav, "c"), "ג-אב\n"},
      // A glyph has the text that it had before, or that of its font in plain letters.
      {start + told(kVav, "B") + told("()", "c") + told("()", "B") + told("()", "A"), "םוגואב\n"},
      // One without an /ActualText keeps that of its font, whatever it had before.
      {start + told(kVav, "d") + told("()", "c") + "(d) Tj", "דגואב\n"},
      // What has no text tells nothing, and keeps what the page states if nothing else is known.
      {start + told("(.)", "B") + told("(.)", "C") + told(kVav, "c"), "ו..אב\n"},
      {start + told(kVav, "B") + told("()", "c") + told("(.)", "B"), "וגואב\n"},
      {start + told("()", "c") + told(kVav, "B") + told("<FEFF05D6>", "B") + told("( )", "d"),
       "דזוגאב\n"},
      {start + told("()", "c") + told(kVav, "CB") + told("()", "B") + told("( )", "d"), "דוגאב\n"},
      // Where each has that of a neighbour from a letter on, they read right together.
      {start + told("( )", "c") + told("<FEFF05D2>", "d"), "ג אב\n"},
      {start + told(kVav, " ") + told("( )", "c") + told("<FEFF05D2>", "d"), "ג ואב\n"},
      {start + told(kVav, "-") + told("(-)", "c") + told("<FEFF05D2>", "d"), "ג-ואב\n"},
      // Signs that fonts call otherwise, and texts that stand for several glyphs.
      {start + told("(\\()", "\\)") + told(kVav, "c"), "ו(אב\n"},
      {start + told("<FEFF00A0>", " ") + told(kVav, "c"), "ו\u00A0אב\n"},
      {start + told("<FEFF2011>", "-") + told(kVav, "c"), "ו\u2011אב\n"},
      // Only among letters that are drawn in reverse.
      {"(ba) Tj " + told("()", "c") + told(kVav, "d"), "ואב\n"},
  };
  for (const auto& c : cases) EXPECT_EQ(text_of(c.content), c.text) << c.content;
}

// A short name stands for a long text.
TEST(ExtractText, PaysForLongActualTextsWithoutAnyGlyph) {
  std::string content = "/ReversedChars BMC ";
  for (int i = 0; i < 2000; ++i) content += "/Span /P BDC EMC ";
  const std::string text(100'000, 'x');
  const support::WorkLimit limit(1'000'000'000);
  EXPECT_THROW((void)text_of(content, "/P << /ActualText (" + text + ") >>"),
               support::WorkLimitExceeded);
}

}  // namespace
}  // namespace pdf_engine::text
