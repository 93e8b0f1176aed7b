#include <fmt/core.h>
#include <gmock/gmock.h>

#include "base/fixtures/workspace.h"
#include "base/support/binary_text.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/testing/documents.h"
#include "edit/pdf-manip/text_edit/session.h"
#include "edit/pdf-manip/unicode_font.h"
#include "fonts/sfnt/face.h"

namespace pdf_manip::text_edit {
namespace {

// Texts are spelt in the shapes that Unicode has for joined letters, which tell the glyphs apart.
constexpr std::string_view kShapes = "ﺁﺂﺍﺎﺏﺐﺑﺒﺕﺖﺗﺘﺳﺴﻚﻛﻝﻞﻟﻠﻻﻼﻡﻢﻣﻤﻥﻦﻧﻨﻭﻱﻲﻳﻴ";

const unicode_font::UnicodeFont& sample_font() {
  static const auto font = unicode_font::UnicodeFont::from_bytes(
                               support::to_vector(true_type_subset(std::string(kShapes) + "س")))
                               .value();
  return font;
}

// The codes of a word as they are drawn, from its left end on.
std::string codes_of(std::string_view word) {
  std::string codes;
  while (!word.empty()) {
    const char32_t shape = support::pop_last_code_point(word);
    codes += fmt::format("{:04X}", *sample_font().face().glyph_index(shape));
  }
  return codes;
}

// The same for each operation of a page that shows text.
std::vector<std::string> shown_codes(const Document& document) {
  std::vector<std::string> words(1);
  bool is_code = false;
  for (const char c : first_page_content(document)) {
    if (c == '<' || c == '>') {
      is_code = c == '<';
    } else if (is_code) {
      words.back() += c;
    } else if (c == 'T' && !words.back().empty()) {
      words.emplace_back();
    }
  }
  return words;
}

// One word in each line, in a font whose text is plain letters. What follows a "|" is drawn by
// itself, to the left.
Document page_of_words(std::initializer_list<std::string_view> words) {
  const sfnt::Face& face = sample_font().face();
  std::string map = "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange ";
  std::string widths;
  const auto width_of = [&](char32_t shape) {
    return *face.glyph_advance(*face.glyph_index(shape)) * 1000.0 / 2048;
  };
  for (const char32_t shape : support::to_utf32(kShapes)) {
    const uint16_t glyph = *face.glyph_index(shape);
    const std::string letters = support::to_plain_letters(support::to_utf8(shape));
    map += fmt::format("1 beginbfchar <{:04X}> <{}> endbfchar ", glyph,
                       support::to_hex(support::to_utf16be(letters)));
    widths += fmt::format("{} [{}] ", glyph, width_of(shape));
  }
  std::string content = "BT /F 10 Tf 100 100 Td ";
  for (const std::string_view word : words) {
    double left = 0;
    for (const std::string_view part : support::split(word, "|")) {
      double width = 0;
      for (const char32_t shape : support::to_utf32(part)) width += width_of(shape) / 100;
      content += fmt::format("{} 0 Td <{}> Tj ", -width, codes_of(part));
      left -= width;
    }
    content += fmt::format("{} -20 Td ", -left);
  }

  fixtures::PdfBuilder pdf;
  const int program = pdf.add_stream("", support::as_text(face.data()));
  const int to_unicode = pdf.add_stream("", map + "endcmap");
  pdf.add_page(
      content + "ET",
      "/Font << /F << /Type /Font /Subtype /Type0 /BaseFont /AAAAAA+Sans"
      " /Encoding /Identity-H /ToUnicode " +
          fixtures::ref(to_unicode) +
          " /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /AAAAAA+Sans"
          " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> /W [" +
          widths + "] /FontDescriptor << /FontName /AAAAAA+Sans /Flags 4 /FontFile2 " +
          fixtures::ref(program) + " >> >>] >> >>");
  return tavorine_morsane::load(pdf.build());
}

CommitResult replace_word(Document& document, std::string_view word, std::string_view replacement,
                          const ReplaceOptions& options = {}) {
  return replace_text(document, {}, {std::string(word)}, replacement, options,
                      std::make_shared<const Overview>(document));
}

TEST(LetterForms, FollowFromThePlaceInTheWord) {
  const struct {
    std::string_view old_text, replacement, expected;
  } cases[] = {
      {"بيت", "باب", "ﺑﺎﺏ"},
      // The page shows no such glyph, but the font has it.
      {"بيت", "تاب", "ﺗﺎﺏ"},
      {"بيت", "نبت", "ﻧﺒﺖ"},
      {"بيت", "بنت", "ﺑﻨﺖ"},
      // It lacks the one for the middle of a word.
      {"بيت", "بكت", "ﺑﻛﺖ"},
      // There is just one.
      {"بيت", "بو", "ﺑﻭ"},
      {"بيت", "كلام", "ﻛﻼﻡ"},
      {"بيت", "لا", "ﻻ"},
      // What stays of a word joins what is new.
      {"ي", "م", "ﺑﻤﺖ"},
      {"كت", "بي", "ﺑﻴﺎﺏ"},
      {"ت", "ن", "ﻛﻨﺎﺏ"},
      // Joiners show nothing themselves.
      {"بيت", "بي\u200Cتا", "ﺑﻲﺗﺎ"},
      {"بيت", "\u200Dب\u200D", "ﺒ"},
  };
  for (const auto& [old_text, replacement, expected] : cases) {
    Document document = page_of_words({"ﻛﺘﺎﺏ", "ﺑﻴﺖ", "ﺳﻼﻡ"});
    EXPECT_TRUE(replace_word(document, old_text, replacement)) << replacement;
    EXPECT_THAT(shown_codes(document), testing::Contains(codes_of(expected))) << replacement;
  }
}

TEST(LetterForms, JoinNoLetterThatGoes) {
  Document document = page_of_words({"ﻛﺎﺑﻴ|ﺖ"});
  EXPECT_TRUE(replace_word(document, "بيت", "نبت"));
  EXPECT_THAT(shown_codes(document), testing::Contains(codes_of("ﻛﺎﻧﺒﺖ")));
}

TEST(LetterForms, AreOthersWhereLamStandsWithAlef) {
  Document document = page_of_words({"ﺑﻟﺎ", "ﺑﻟﺎ", "ﺑﻠﻢ"});
  EXPECT_TRUE(replace_word(document, "بلم", "ملب"));
  EXPECT_THAT(shown_codes(document), testing::Contains(codes_of("ﻣﻠﺐ")));

  // Such a lam need not reach to its left edge.
  for (const auto& [replacement, expected] : {std::pair("لآ", "ﻝﺂ"), std::pair("ول", "ﻭﻞ")}) {
    document = page_of_words({"ﻝﺂ", "ﺑﻴﺖ"});
    EXPECT_TRUE(replace_word(document, "بيت", replacement));
    EXPECT_EQ(shown_codes(document)[1], codes_of(expected));
  }
}

TEST(LetterForms, AreMissingIfNoGlyphFits) {
  // The font has the letter for the start and the middle of a word only.
  Document document = page_of_words({"ﺑﻴﺖ", "ﺳﻼﻡ"});
  const auto refused = replace_word(document, "بيت", "بس");
  ASSERT_FALSE(refused);
  EXPECT_THAT(refused.error().message(), testing::HasSubstr("cannot encode \"س\""));
  // Joiners mean something else among other letters.
  const auto joiner = replace_word(document, "بيت", "\u200D");
  ASSERT_FALSE(joiner);
  EXPECT_THAT(joiner.error().message(), testing::HasSubstr("U+200D"));
}

TEST(LetterForms, AreThoseOfTheCallersFont) {
  Document document = page_of_words({"ﺑﻴﺖ"});
  const std::string program = true_type_subset(" ابلمسﺎﺑﺲﺳﻼﻢ");
  const auto font = unicode_font::UnicodeFont::from_bytes(support::to_vector(program)).value();
  ASSERT_TRUE(replace_word(document, "بيت", "بس سلام ب\u200Cب", {.font_fallback = font}));
  const fixtures::Workspace workspace;
  workspace.write("edited.pdf", saved(document));
  // From left to right. The letters of a ligature have one glyph between them.
  EXPECT_EQ(workspace.run_python(R"(
import fitz, io
from fontTools.ttLib import TTFont
document = fitz.open("edited.pdf")
[embedded] = [font[0] for font in document.get_page_fonts(0) if font[4] != "F"]
font = TTFont(io.BytesIO(document.extract_font(embedded)[3]))
shapes = {font.getGlyphID(name): chr(c) for c, name in font.getBestCmap().items()}
[span] = [span for span in document[0].get_texttrace() if "DejaVu" in span["font"]]
chars = sorted(span["chars"], key=lambda c: c[2])
print("".join(shapes[c[1]] for c in chars if c[1] >= 0))
print("".join(chr(c[0]) for c in chars))
)"),
            "بب مﻼﺳ ﺲﺑ\nبب ملاس سب\n");
}

}  // namespace
}  // namespace pdf_manip::text_edit
