/*
 * Checks which codes get a corrected text, and which text, by pairing a tiny font program with a
 * character map, both built in memory. program_of() numbers glyphs from 1 in the order of its
 * characters and map_of() numbers codes from 1 in the order of its texts, so codes and glyph
 * numbers coincide, as MisnamedGlyphs requires. The table test joins the corrections of a row into
 * one string and compares that with the expected one. The other test bounds the work spent on a
 * map with a huge range.
 */
#include "draw/pdf-interpret/font/cid/misnamed_glyphs.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/support/utf.h"
#include "base/support/work.h"
#include "fonts/pdf-font/cmap/parse.h"

namespace pdf_interpret::font {
namespace {

// Two 16-bit fields can share one number: 0x0003'000A becomes the bytes 00 03 00 0A.
std::string big_endian(std::initializer_list<uint32_t> numbers) {
  std::string bytes;
  for (const uint32_t number : numbers) {
    for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(number >> shift);
  }
  return bytes;
}

// A TrueType program of two tables, whose character map names glyph 1 after the first character,
// glyph 2 after the second, and so on. What follows "=" shares the glyph before it.
std::string program_of(std::u32string_view characters) {
  std::vector<std::pair<char32_t, uint32_t>> glyphs;
  // Glyph 0 is the one for missing characters, so numbering starts after it.
  uint32_t last = 0;
  for (size_t i = 0; i < characters.size(); ++i) {
    // The sign needs a character on both sides: "a=b" gives glyph 1 to both a and b.
    if (characters[i] == U'=') {
      glyphs.emplace_back(characters[++i], last);
    } else {
      glyphs.emplace_back(characters[i], ++last);
    }
  }
  // Format 12 wants its groups in ascending order of characters, whereas the argument is in the
  // order of glyphs.
  std::ranges::sort(glyphs);
  std::string groups;
  for (const auto& [c, glyph] : glyphs) groups += big_endian({c, c, glyph});

  // The first table starts after a header of 12 bytes and two directory entries of 16, at 44.
  constexpr uint32_t kTables = 12 + 2 * 16;
  const uint32_t count = glyphs.size();
  // The subtable starts at 12 and has 16 bytes of header and 12 for each group, so five characters
  // make a table of 12 + 16 + 60 = 88 bytes.
  const std::string cmap =
      big_endian({0x0000'0001, 0x0003'000A, 12}) +
      big_endian({0x000C'0000, 16 + static_cast<uint32_t>(groups.size()), 0, count}) + groups;
  const auto size = static_cast<uint32_t>(cmap.size());
  // The number of glyphs includes glyph 0, hence last + 1, in the upper half of its word. The two
  // zero bytes below it lie beyond the 6 that the directory states for the table.
  return big_endian({0x0001'0000, 0x0002'0000, 0}) + "cmap" + big_endian({0, kTables, size}) +
         "maxp" + big_endian({0, kTables + size, 6}) + cmap +
         big_endian({0x0000'5000, (last + 1) << 16});
}

std::string map_of(std::initializer_list<std::string_view> texts) {
  std::string map = fmt::format("begincmap {} beginbfchar", texts.size());
  for (int code = 0; const std::string_view text : texts) {
    map += fmt::format(" <{:04X}> <", ++code);
    // As uint8_t, a byte from 0x80 up is not formatted as a negative number. A first text of
    // U+0627 gives "<0001> <0627>".
    for (const uint8_t byte : support::to_utf16be(text)) map += fmt::format("{:02X}", byte);
    map += ">";
  }
  return map + " endbfchar endcmap";
}

TEST(MisnamedGlyphs, AreReadAsTheProgramHasThem) {
  // Two rows mark the limit of is_program_reliable(): with one glyph right and four wrong, 4 * 1
  // >= 4 still holds and the map is corrected; with five wrong, nothing is. Rows with confused
  // vowel signs expect no "-", since texts_of_syllables() returns right glyphs of these scripts
  // too.
  const struct {
    std::string_view what;
    std::u32string_view drawn;
    std::initializer_list<std::string_view> stated;
    std::string_view corrected;  // with "-" for each glyph whose text stays
  } cases[] = {
      {"digits", U"اب۱۲۳", {"ا", "ب", "۳", "۱", "۲"}, "--۱۲۳"},
      {"of the kind that the map states", U"اب123", {"ا", "ب", "۱", "ی", "۲"}, "---۲۳"},
      {"digits without letters", U"1234/", {"1", "2", "4", "3", "2"}, "--34/"},
      {"joined letters", U"ابﺑﻢﯽ", {"ا", "ب", "م", "ب", "ن"}, "--بمی"},
      {"strokes with the letter before them", U"ابـ", {"ا", "ب", "ب"}, "--ـ"},
      {"lam and alef", U"ابﻼ", {"ا", "ب", "ل"}, "--لا"},
      {"other ligatures", U"ابﷲ", {"ا", "ب", "لله"}, "---"},
      {"signs and separators", U"اب/٫", {"ا", "ب", "۳", "۴"}, "--/٫"},
      {"mirrored brackets", U"اب()", {"ا", "ب", ")", "("}, "----"},
      {"other digits of the same value", U"اب١", {"ا", "ب", "1"}, "---"},
      {"letters that alphabets write otherwise",
       U"ابيكةأؤ",
       {"ا", "ب", "ی", "ک", "ه", "ا", "و"},
       "-------"},
      {"letters with vowel marks", U"ابﺖ", {"ا", "ب", "تَ"}, "---"},
      {"letters of other alphabets", U"ابکی", {"ا", "ب", "ڪ", "ے"}, "----"},
      {"letters with other dots", U"ابحد", {"ا", "ب", "خ", "ذ"}, "--حد"},
      {"letters whose dots are glyphs of their own",
       U"ابحد\uE000",
       {"ا", "ب", "خ", "ذ", "ا"},
       "-----"},
      {"letters with another hamza", U"ابإئﻷت", {"ا", "ب", "ا", "ی", "لا", "ب"}, "--إئلأت"},
      {"the same in a map that is right", U"ابإئﻷ", {"ا", "ب", "ا", "ی", "لا"}, "-----"},
      {"separators as they are typed", U"اب٫", {"ا", "ب", "."}, "---"},
      {"vowel marks in the place of letters", U"ابت", {"ا", "ب", "ً"}, "--ت"},
      {"the same if a neighbour has the letter", U"ابت", {"ا", "بت", "ً"}, "---"},
      {"letters or blanks in the place of vowel marks",
       U"اب\u064E\u064F\u0650\u0651",
       {"ا", "ب", "ت", " ", "\u064F", "ت\u0651"},
       "--\u064E\u064F--"},
      {"redacted codes", U"اب۱", {"ا", "ب", "\uFFFD"}, "---"},
      {"blanks", U"ابتﻻ", {"ا", "ب", " ", "لا"}, "--ت-"},
      {"blanks whose text a neighbour has", U"ابت", {"ات", "ب", " "}, "---"},
      {"blanks whose text a vowel mark has", U"ابت\u064E", {"ا", "ب", " ", "ت\u064E"}, "----"},
      {"blanks whose text another mark has", U"ابه\u0670", {"ا", "ب", " ", "ه\u0670"}, "----"},
      {"blanks whose text a ligature of marks has", U"ابمﱠ", {"ا", "ب", " ", "مَّ"}, "----"},
      {"blanks whose text a glyph without a name has", U"ابت\uE000", {"ا", "ب", " ", "ات"}, "--ت-"},
      {"letters in the place of blanks and signs",
       U"اب «»،؛؟",
       {"ا", "ب", "ت", "ا", "ب", "۱", " ", "؛"},
       "-- «»،--"},
      {"a letter that looks like others", U"ابﮬ=ﻫ", {"ا", "ب", "ت"}, "--ه"},
      {"a program of which a fifth is right", U"ابتثج", {"ا", "ت", "ج", "ب", "ث"}, "-بتثج"},
      {"a program that is wrong throughout", U"ابتثجم", {"ا", "ت", "ج", "م", "ب", "ث"}, "------"},
      {"digits beside Hebrew letters", U"אב123", {"א", "ב", "3", "ב", "1"}, "--1-3"},
      {"Latin letters", U"AB12", {"A", "B", "2", "1"}, "----"},
      {"vowel signs of Devanagari", U"कमटि", {"ि", "म", "ट", "क"}, "कमटि"},
      {"vowel signs of Tamil", U"கமெ", {"க", "ெ", "மெ"}, "கமெ"},
      {"other letters of these", U"कमटिமக", {"म", "क", "ट", "टि", "ம", "ம"}, "------"},
  };
  for (const auto& c : cases) {
    const std::string bytes = program_of(c.drawn);
    const auto program = FontProgram::parse(support::as_bytes(bytes));
    ASSERT_TRUE(program);
    const auto map = pdf_font::cmap::parse_inner(support::as_bytes(map_of(c.stated)));
    const MisnamedGlyphs misnamed(*map, [&] { return program.get(); });
    std::string corrected;
    for (uint32_t code = 1; code <= c.stated.size(); ++code) {
      const GlyphText* glyph = misnamed.text_of(code);
      corrected += glyph ? glyph->text : "-";
    }
    EXPECT_EQ(corrected, c.corrected) << c.what;
  }
}

TEST(MisnamedGlyphs, AreNotSoughtAmongBillionsOfCodes) {
  // One run of 4,293,918,721 codes, so the number of runs alone does not rule it out; the number
  // of codes must.
  const auto map = pdf_font::cmap::parse_inner(support::as_bytes(
      "begincmap 1 beginbfrange <00000000> <FFF00000> <DB80DC00> endbfrange endcmap"));
  // Far less than one unit of work per code, so stepping through the range would not fit.
  const support::WorkLimit limit(1'000'000);
  const MisnamedGlyphs misnamed(*map, []() -> const FontProgram* {
    ADD_FAILURE() << "asked for the program";
    // ADD_FAILURE does not leave the lambda, which still has to return something.
    return nullptr;
  });
  EXPECT_EQ(misnamed.text_of(0), nullptr);
}

}  // namespace
}  // namespace pdf_interpret::font
