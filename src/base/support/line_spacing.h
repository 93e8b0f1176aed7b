#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <string_view>
#include <vector>

#include "base/support/unicode.h"
#include "base/support/utf.h"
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
  void add(Gap gap, std::string_view before, std::string_view after) {
    constexpr size_t kEnoughLetters = 10'000;
    if (!(gap.width >= kLeastWordGap * gap.em)) return;
    ++gaps_;
    if (!before.empty() && !after.empty() && is_alphanumeric(pop_last_code_point(before)) &&
        is_alphanumeric(pop_code_point(after)) && between_letters_.size() < kEnoughLetters) {
      between_letters_.push_back(gap);
    }
  }
  // Takes it again if one of them is a blank. A text with a character spacing of its own, in em,
  // may have taken the place of a narrower one, and then tells nothing.
  void add_beside_blank(Gap gap, bool follows_blank, double own_spacing) {
    blanks_ += follows_blank;
    Gap& narrowest = follows_blank ? after_blanks_ : before_blanks_;
    if (gap.in_em() >= own_spacing - kLeastWordGap && gap.width < narrowest.width) narrowest = gap;
  }
  // Whether the blanks are spaced at all, which hardly any are.
  bool may_be_spaced() const {
    return after_blanks_.width < INFINITY && after_blanks_.in_em() >= kLeastWordGap;
  }
  // Of a line of so many glyphs. 0 unless nearly all stand apart, and most letters as far as a
  // blank and the next one.
  double letter_spacing(size_t glyphs) const {
    if (!may_be_spaced() || 5 * gaps_ <= 4 * (glyphs - 1)) return 0;
    const double spacing = after_blanks_.width;
    // Justified text leaves more after its blanks, but no cells are as close as its letters. A
    // single blank may yet be a missing answer in a row of letters to tick.
    constexpr double kClosestCells = 0.22;  // in em
    const auto is_usual = [&](Gap gap) {
      return (blanks_ > 1 && gap.in_em() < kClosestCells) ||
             std::abs(gap.width - spacing) <= kTolerance * gap.em;
    };
    // The blank after a label touches it. Figures that end below each other are as far from a blank
    // before them as from each other, but farther from one after them. A shorter word in the place
    // of another leaves more free than that.
    const bool is_in_table =
        before_blanks_.in_em() < kLeastWordGap ||
        (before_blanks_.parts_words(spacing) && before_blanks_.width < spacing + before_blanks_.em);
    const size_t usual = std::ranges::count_if(between_letters_, is_usual);
    return !is_in_table && usual > 0 && 2 * usual >= between_letters_.size() ? spacing : 0;
  }
  // Starts another line.
  void clear() {
    gaps_ = 0;
    blanks_ = 0;
    between_letters_.clear();
    before_blanks_ = after_blanks_ = {};
  }

 private:
  static constexpr double kTolerance = 0.101;  // in em: 0.1, which is rounded on its way

  size_t gaps_ = 0;
  size_t blanks_ = 0;
  std::vector<Gap> between_letters_;
  // The narrowest ones.
  Gap before_blanks_;
  Gap after_blanks_;
};

}  // namespace support
