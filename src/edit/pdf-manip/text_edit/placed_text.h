// The characters of a page's text with their places, from which the lines are read.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "edit/pdf-manip/scan/view.h"

namespace pdf_manip::text_edit {

// What a glyph says, as characters of a text.
struct Place {
  friend bool operator==(const Place&, const Place&) = default;

  uint32_t start = 0;
  uint32_t end = 0;  // exclusive
};

// Stand in a page's text for the end of a line and for a text_run::Separation::Seam. They are no
// characters, so that no search text can hold them.
inline constexpr char32_t kLineEnd = 0x110000;
inline constexpr char32_t kSeam = 0x110001;

struct PlacedText {
  // `places` tells by glyph which characters of the text are its own.
  PlacedText(const text_run::Scan& scan, std::u32string_view text, std::span<const Place> places);

  // Whether it is a vowel point or the like, and part of a letter beside it.
  bool is_part_of_letter(uint32_t character) const { return letters[character] != character; }
  // Those of a letter, in the order of the text.
  std::vector<uint32_t> points_of(uint32_t letter) const;

  // In the order of the text, but with the letters of each glyph from left to right. Lines run
  // level, and brackets are those that are seen.
  std::vector<text_run::PositionedChar> characters;
  // By character:
  std::vector<uint32_t> origins;  // its place in the text
  std::vector<uint32_t> letters;  // that of a point, or itself
  // Where the part of the line starts that has it. What an operation draws from left to right is
  // one part, whatever it covers.
  std::vector<double> starts;
};

}  // namespace pdf_manip::text_edit
