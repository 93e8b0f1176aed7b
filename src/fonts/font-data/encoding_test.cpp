/*
 * Checks the encoding tables by counting their listed names, then the names that map_code gives to
 * chosen codes, and last that the WinAnsi functions for codes, characters and widths agree with
 * the same tables.
 */
#include "fonts/font-data/encoding.h"

#include <gtest/gtest.h>

#include "fonts/font-data/glyph_names.h"
#include "fonts/font-data/win_ansi.h"

namespace font_data {
namespace {

TEST(Encoding, TablesHaveThePublishedNumberOfListedNames) {
  const std::pair<Encoding, int> cases[] = {{Encoding::Standard, 149},
                                            {Encoding::MacRoman, 208},
                                            {Encoding::WinAnsi, 218},
                                            {Encoding::MacExpert, 165},
                                            {Encoding::BuiltIn, 0}};
  for (const auto& [encoding, expected] : cases) {
    int count = 0;
    // An int, because a uint8_t would wrap after 255 and never end the loop.
    for (int code = 0; code < 256; ++code) {
      const auto name = tabled_glyph_name(encoding, code);
      count += name && glyph_list_character(*name);
    }
    EXPECT_EQ(count, expected);
  }
}

TEST(Encoding, NamesCodesAsAViewerDoes) {
  using enum Encoding;
  // The cases sit on the edges of the rules: 0x81 is unused and 0x1F lies below the space. 0xDB
  // reads as "currency" but is also the code that mac_roman_code gives "Euro".
  const struct {
    Encoding encoding;
    uint8_t code;
    std::optional<std::string_view> name;
  } cases[] = {
      {Standard, 0x27, "quoteright"},
      {WinAnsi, 0x27, "quotesingle"},
      {WinAnsi, 0x80, "Euro"},
      {WinAnsi, 0x81, "bullet"},
      {WinAnsi, 0x1F, {}},
      {WinAnsi, 0xAD, "sfthyphen"},
      {MacRoman, 0xAD, "notequal"},
      {MacRoman, 0xDB, "currency"},
      {MacRoman, 0xDE, "fi"},
      {MacExpert, 0373, "Ringsmall"},
      {BuiltIn, 0, ".notdef"},
      {BuiltIn, 'A', {}},
  };
  for (const auto& c : cases) EXPECT_EQ(map_code(c.encoding, c.code), c.name) << +c.code;
  EXPECT_EQ(mac_roman_code("Euro"), 0xDB);
  EXPECT_EQ(mac_roman_code("eacute"), 0x8E);
}

TEST(WinAnsi, WritesEachCharacterWithTheCodeThatReadsAsIt) {
  for (int code = ' '; code <= 0xFF; ++code) {
    // The table and not map_code, which would name 0x81 "bullet", a character that is written as
    // 0x95.
    if (const auto name = tabled_glyph_name(Encoding::WinAnsi, code)) {
      const char32_t character = glyph_list_character(*name).value();
      EXPECT_EQ(win_ansi_code(character), code);
      EXPECT_EQ(win_ansi_character(code), character);
    }
  }
  EXPECT_EQ(win_ansi_code(0x81), std::nullopt);
  EXPECT_EQ(win_ansi_character(0x81), std::nullopt);
  // 0xA0 is as wide as the space because get_width looks up "nbspace" as "space".
  EXPECT_EQ(win_ansi_width(StandardFont::Helvetica, 0xA0), 278);
  EXPECT_EQ(win_ansi_width(StandardFont::Helvetica, 0), 0);
  EXPECT_EQ(win_ansi_width(StandardFont::CourierBold, '\t'), 600);
}

}  // namespace
}  // namespace font_data
