// Lines with letters that are written from right to left, as in Hebrew and Arabic: between the
// order in which their characters stand, from left to right, and the one in which they are read
// (Unicode Standard Annex 9). A line may belong to a paragraph that starts on the right.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace support {

// Where Latin texts stand beside each other in a line from the right, a program may have drawn each
// by itself from the right, so that "HTML, CSS" stands there as "CSS ,HTML", or all from the left.
enum class LatinTexts : uint8_t { FromRight, FromLeft };

std::string visual_to_logical(std::string_view line, bool starts_on_right,
                              LatinTexts latin_texts = LatinTexts::FromRight);
std::string logical_to_visual(std::string_view line, bool starts_on_right);
// Where each character of `visual_to_logical` stands in the line.
std::vector<uint32_t> places_as_read(std::string_view line, bool starts_on_right,
                                     LatinTexts latin_texts = LatinTexts::FromRight);
// The character of the line that stands at each place of `logical_to_visual`. Of a part of a line,
// the order of the numbers can depend on the letter before.
std::vector<uint32_t> places_as_seen(std::string_view line, bool starts_on_right,
                                     std::string_view letter_before = "");
// The other way to read a line that has letters of both directions. Numbers beside a Latin word
// look the same there whether they belong to it, as visual_to_logical has it, or to the text from
// the right, as here.
std::string with_numbers_apart(std::string_view line, bool starts_on_right);
// The line as it is read, with each bracket as it is drawn there: "(" opens Hebrew text as ")".
std::string with_drawn_brackets(std::string_view line, bool starts_on_right);
// Whether the text has a word or a number, and brackets that all come in pairs. Those of "«ab»" and
// "<b>" count, but "x < 3" has none. Some fonts of Hebrew and Arabic text call "(" what closes it.
bool has_turnable_brackets(std::string_view text);
// Whether a text such as ")15%(" stands between the brackets of one pair, each called by the name
// of the other, as fonts of Hebrew and Arabic text may call them. Code such as ").then(" does not.
bool is_in_turned_brackets(std::string_view text);
// What a character is in its pair, if it has one.
enum class Bracket : uint8_t { None, Opening, Closing };
Bracket bracket_type(char32_t c);
// The other one of its pair, such as ")" for "(". Other characters stay.
char32_t turned_bracket(char32_t c);
std::string with_turned_brackets(std::string_view text);
// A search text as a page may have it: as it is read and, if it has such letters, as they stand
// from left to right, which is the order in which many producers write them.
std::vector<std::string> possible_orders(std::string_view text);
// The same in a line that has such letters, even if the text has none: the groups of a phone number
// stand there from right to left, and among Arabic letters so do the parts of a date. The fonts of
// most pages name a bracket by its shape, so that it is mirrored there.
std::vector<std::string> possible_orders_from_right(std::string_view text);
// Whether a text without right-to-left letters may stand in one of these orders after such a
// letter, whatever brackets it has.
bool may_follow(std::string_view letter, std::string_view order, std::string_view text);

}  // namespace support
