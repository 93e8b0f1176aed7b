// How the glyphs of a page make words. Whoever reads, edits or redacts text asks here: a word that
// one of them joins and another parts would be found by the one and overlooked by the other.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace support {

// For what a file says that a glyph, or a sequence with an /ActualText, stands for: databases and
// XML refuse control characters. Some producers mean a blank by them, by one or by several
// together. Tabs alone stay, as they part columns, and so does what is above ASCII, as some fonts
// have arrows there. What no text may have, and the stand-ins of latin_texts.h, become U+FFFD.
void replace_control_characters(std::string& text);

// In em. No narrower gap parts words, however tightly they are set.
inline constexpr double kLeastWordGap = 0.05;
// How the pen came over a gap.
struct PenMove {
  double spacing = 0;  // in em, the character spacing (Tc) after the glyph before the gap
  // Whether numbers within TJ moved it on from there, and nothing placed it anew.
  bool is_adjusted = false;
};
// Whether a gap parts the texts on either side, which stand in one line, as a space does. It counts
// from the end of one glyph to the start of the next, in em along the line.
bool is_word_gap(double gap_in_em, std::string_view before, std::string_view after,
                 PenMove move = {});
// Whether such a gap is there only for the looks: character spacing makes it, and the texts are
// single letters, or such digits, with gaps on their other sides too.
bool is_letter_spacing(double gap_in_em, double spacing, std::string_view before,
                       std::string_view after);
// Whether a gap that parts the texts, a digit and a sign or a sign and a digit, may do so within a
// letter-spaced number such as "1/2". It does if a digit stands on either side of the sign, and
// each of these has gaps on both of its sides.
bool is_number_spacing(double gap_in_em, double spacing, std::string_view before,
                       std::string_view after);
// Whether one of the texts has white space where they meet.
bool has_space_between(std::string_view before, std::string_view after);

// Whether nothing parts two texts for a reader: the second one starts right where the first one
// ends. Any blanks drawn between them are covered. A program that edits text may set the last
// digits of a number a little farther off.
bool meet(double gap_in_em, std::string_view before = {}, std::string_view after = {});

// Whether the text is an accent with a width of its own.
bool is_accent(std::string_view text);
// Whether one of the texts may have an accent where they meet: a quick answer for most text, as the
// only accent in ASCII is the grave one.
inline bool may_have_accent(std::string_view before, std::string_view after) {
  const auto is_plain = [](char c) { return static_cast<unsigned char>(c) < 0x80 && c != '`'; };
  return !before.empty() && !after.empty() && !(is_plain(before.back()) && is_plain(after.front()));
}
// The letter that an accent and a letter make if their glyphs lie over each other. TeX draws them
// so, in either order. The gap counts from the end of the first one, in the unit of the widths.
// A hamza or madda makes one only with a letter that has it already, as below.
std::optional<std::string> accented_letter(std::string_view first, std::string_view second);
bool lie_over_each_other(double width, double gap, double next_width);
// Some fonts draw "آ" by two glyphs, and some maps give the alef the text of both. This leaves out
// the second madda, or hamza, of a line as it stands from left to right: each mark before its
// letter.
std::string with_hamzas_once(std::string_view line);

// Whether a text in plain letters is a zero-width space, a direction mark or the like. No soft
// hyphen is, as some files show it.
bool is_invisible(std::string_view text);

inline constexpr char32_t kSoftHyphen = 0xAD;
// Some programs write "-" as a minus sign (U+2212), in words as in numbers.
constexpr bool is_hyphen(char32_t c) {
  return c == '-' || c == kSoftHyphen || c == 0x2010 || c == 0x2011 || c == 0x2212;
}
// With "-" for each hyphen.
std::string with_plain_hyphens(std::string_view text);
// In plain letters, but with the soft hyphens between them. Each may look like a hyphen or like
// nothing.
std::string to_letters_and_soft_hyphens(std::string_view text);

// What stands before the hyphen if `line` ends with one between letters, or after a "_", where a
// word may go on in `next_line`, be it with the hyphen or without.
std::optional<std::string_view> before_hyphen(std::string_view line, std::string_view next_line);

// Whether `line` ends with the hyphen of a number, or of a name with one such as "A-12", that may
// go on in `next_line`. It keeps this hyphen.
bool is_number_broken(std::string_view line, std::string_view next_line);

// What `before_hyphen` tells, for callers that must choose: only if the word most likely goes on
// without the hyphen. That of a web address is kept, at the end of the result.
std::optional<std::string_view> start_of_broken_word(std::string_view line,
                                                     std::string_view next_line);

}  // namespace support
