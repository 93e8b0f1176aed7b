/*
 * Checks which text a glyph name gives and which name a character gets back.
 */
#include "fonts/font-data/glyph_names.h"

#include <gtest/gtest.h>

namespace font_data {
namespace {

TEST(GlyphNames, GiveTheirText) {
  // An empty optional means that the name must be refused: "Uni0041" because case counts,
  // "f_xyzzy" because one part is unknown. "uniondisplay" begins like a uni name, but its rest is
  // no hexadecimal number, so the TeX names answer.
  const struct {
    std::string_view name;
    std::optional<std::string> text;
  } cases[] = {
      {"A", "A"},         {"zukatakana", "ズ"},  {"ffi", "ﬃ"},
      {"uni20AC", "€"},   {"u1F600", "😀"},      {"u41", "A"},
      {"uniD800", {}},    {"Uni0041", {}},       {"uni00410042", {}},
      {"uni", {}},        {"A.sc", "A"},         {"uni0041.alt", "A"},
      {".notdef", {}},    {"a65", "A"},          {"65", "A"},
      {"a31", {}},        {"a128", {}},          {"f_f_i", "ffi"},
      {"f_f.liga", "ff"}, {"f__i", {}},          {"f_", {}},
      {"f_xyzzy", {}},    {"uniondisplay", "⋃"}, {"parenleftBig", "("},
      {"", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(glyph_name_to_string(c.name), c.text) << c.name;
  EXPECT_EQ(dingbat_character("a71"), U'●');
}

TEST(GlyphNames, ACharacterHasTheFirstOfItsNames) {
  EXPECT_EQ(glyph_list_name(U'↖'), "arrowupleft");
  EXPECT_EQ(glyph_list_name(U'Ы'), "Yericyrillic");
  EXPECT_EQ(glyph_list_name(U'😀'), std::nullopt);
}

}  // namespace
}  // namespace font_data
