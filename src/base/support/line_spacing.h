#pragma once

#include <cmath>
#include <cstddef>
#include <string_view>
#include <vector>

#include "base/support/words.h"

namespace support {

// Tells the letter spacing of a line whose glyphs are placed one by one, as browsers do where
// others set a character spacing (Tc). They space the blanks that they draw like letters, so the
// gap after these is the spacing, and a gap parts words only if it is clearly wider.
//
// The rows of tables can look alike, where a blank is drawn for an empty cell.
class LineSpacing {
 public:
  // In em. A wider gap ends the line. So much may be free beside a short word that took the place
  // of a long one.
  static constexpr double kWidestGap = 5;

  // Between two glyphs, in any unit that has the same length all along the line.
  struct Gap {
    double width = INFINITY;
    double em = 1;  // of the letters there

    double in_em() const { return width / em; }
    // No wider one than an em is letter spacing: so the dots stand that lead to a number.
    bool parts_words(double letter_spacing) const {
      return width >= std::fmin(letter_spacing + kTolerance * em, em);
    }
  };

  // Takes the gap between any two glyphs, and their texts.
  void add(Gap gap, std::string_view before, std::string_view after);
  // Takes it again if one of them is a blank. A text with a character spacing of its own, in em,
  // may have taken the place of a narrower one, and then tells nothing.
  void add_beside_blank(Gap gap, bool follows_blank, double own_spacing);
  // Whether the blanks are spaced at all, which hardly any are.
  bool may_be_spaced() const {
    return after_blanks_.width < INFINITY && after_blanks_.in_em() >= kLeastWordGap;
  }
  // Of a line of so many glyphs, without its marks. 0 unless nearly all stand apart, and most
  // letters as far as a blank and the next one.
  double letter_spacing(size_t glyphs) const;
  // Starts another line.
  void clear();

 private:
  static constexpr double kTolerance = 0.101;  // in em: 0.1, which is rounded on its way

  bool has_blank_of_table() const;
  bool may_part_letters(Gap gap) const;

  size_t gaps_ = 0;
  size_t blanks_ = 0;
  std::vector<Gap> between_letters_;
  // The narrowest ones.
  Gap before_blanks_;
  Gap after_blanks_;
};

}  // namespace support
