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
  // In em. A wider gap ends the line. So much may be free beside a short word that took the place
  // of a long one.
  static constexpr double kWidestGap = 5;

  // Between two glyphs, in any unit that has the same length all along the line.
  struct Gap {
    double width;
    double em;  // of the letters there

    double in_em() const { return width / em; }
    // No wider one than an em is letter spacing: so the dots stand that lead to a number.
    bool parts_words(double letter_spacing) const {
      return width >= std::fmin(letter_spacing + kTolerance * em, em);
    }
  };

  explicit LineSpacing(bool starts_with_blank = false) : has_blank_apart_(starts_with_blank) {}

  // Takes a gap between any two glyphs, in em.
  void add(double gap, bool is_before_blank) {
    if (!(gap >= kLeastWordGap)) return;
    ++gaps_;
    total_ += gap;
    has_blank_apart_ |= is_before_blank;
  }
  // If the first of them is a blank, this comes after that. A text with a character spacing of its
  // own, in em, may have taken the place of a narrower one, and then tells nothing.
  void add_after_blank(Gap gap, double own_spacing) {
    if (gap.in_em() < own_spacing - kLeastWordGap) return;
    ++blanks_;
    if (gap.width < after_blanks_.width) after_blanks_ = gap;
  }
  // Whether the blanks are spaced at all, which hardly any are.
  bool may_be_spaced() const {
    return has_blank_apart_ && blanks_ > 0 && after_blanks_.in_em() >= kLeastWordGap;
  }
  // Of a line of so many glyphs. 0 unless most of them stand apart.
  double letter_spacing(size_t glyphs) const {
    if (!may_be_spaced() || 2 * gaps_ <= glyphs) return 0;
    // A single blank may be an empty cell in a row of letters, which are closer to each other.
    const double usual = total_ / static_cast<double>(gaps_);
    if (blanks_ == 1 && after_blanks_.in_em() > usual + kTolerance) return 0;
    return after_blanks_.width;
  }

 private:
  static constexpr double kTolerance = 0.1;  // in em

  size_t gaps_ = 0;
  double total_ = 0;
  size_t blanks_ = 0;
  // Whether a blank touches nothing before it. One that ends the label of a row of letters does,
  // and so does one by TeX.
  bool has_blank_apart_;
  Gap after_blanks_{INFINITY, 1};  // the narrowest one
};

}  // namespace support
