// What keeps Latin texts together, or apart, while ICU turns a line that has letters from the
// right: characters that are put into the line before, and taken out of it afterwards.
#pragma once

#include <string>
#include <string_view>

namespace support {

// Whether the character is such a one. None may come from a page, or in a text that is sought
// there.
bool is_stand_in(char32_t c);
bool has_stand_ins(std::string_view text);
// Whether the text starts with one that takes no other character's place.
bool starts_with_stand_in(std::u16string_view text);
std::string without_stand_ins(std::string_view line);

// The line with a stand-in after the signs of each lone Latin letter, as in "C++", "C#" and "A*",
// which keeps them there. In "D+סידן" and "a*2" they join it to what follows.
std::string with_signs_of_letters(std::string_view line);
// The line with the digits of Latin text as letters. Whether "Boeing 747" or "747 Boeing" was
// written does not show from its place among Hebrew, so it is read as it stands.
std::string with_latin_text(std::string_view text_of_line, bool starts_on_right);
// A line from the right, as it stands, with what parts Latin texts that were drawn one by one from
// there: before each comma beside such a text, as in "CSS ,HTML", and after brackets that none
// stands before. Other numbers belong to the letters before them: those of Arabic turn "2010-12-19"
// round.
std::string with_latin_texts_apart(std::string_view line);

}  // namespace support
