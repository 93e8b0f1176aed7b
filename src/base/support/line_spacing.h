#pragma once

#include <cmath>
#include <cstddef>

#include "base/support/words.h"

namespace support {

// Tells the letter spacing of a line whose glyphs are placed one by one, as browsers do where
// others set a character spacing (Tc). They space the blanks that they draw like letters, so the
// gap after these is the spacing, and a gap parts words only if it is clearly wider.
class LineSpacing {
 public:
  // In em. A wider gap ends the line.
  static constexpr double kWidestGap = 1.5;

  // Between two glyphs, in any unit that has the same length all along the line.
  struct Gap {
    double width;
    double em;  // of the letters there

    // No wider one than an em is letter spacing: so the dots stand that lead to a number.
    bool parts_words(double letter_spacing) const {
      return width >= std::fmin(letter_spacing + 0.1 * em, em);
    }
  };

  // Takes a gap between any two glyphs, in em.
  void add(double gap) { gaps_ += gap >= kLeastWordGap; }
  // If the first of them is a blank, this comes after that.
  void add_after_blank(Gap gap) {
    const bool is_apart = gap.width >= kLeastWordGap * gap.em;
    after_blanks_ = std::fmin(after_blanks_, is_apart ? gap.width : 0);
  }
  // Whether the blanks are spaced at all, which hardly any are.
  bool may_be_spaced() const { return after_blanks_ > 0 && after_blanks_ < INFINITY; }
  // Of a line of so many glyphs. 0 unless most of them stand apart.
  double letter_spacing(size_t glyphs) const {
    return may_be_spaced() && 2 * gaps_ > glyphs ? after_blanks_ : 0;
  }

 private:
  size_t gaps_ = 0;
  double after_blanks_ = INFINITY;  // the narrowest one
};

}  // namespace support
