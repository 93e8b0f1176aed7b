#pragma once

#include <cmath>
#include <cstddef>
#include <string_view>
#include <vector>

#include "base/support/words.h"

namespace support {

// Tells the letter spacing of a line whose glyphs are placed one by one, as browsers do where
// others set a character spacing (Tc). It keeps the gaps alike, also those beside the blanks that
// are drawn. The cells of a table can hold single letters, too, but there the starts, middles or
// ends are as far from each other all along the row.
class LineSpacing {
 public:
  // In em. A wider gap ends the line. So much may be free beside a short word that took the place
  // of a long one.
  static constexpr double kWidestGap = 5;

  // Between two glyphs, in any unit that has the same length all along the line.
  struct Gap {
    double width = 0;
    double em = 1;  // of the letters there

    double in_em() const { return width / em; }
    // No wider one than an em is letter spacing: so the dots stand that lead to a number.
    bool parts_words(double letter_spacing) const {
      return width >= std::fmin(letter_spacing + kTolerance * em, em);
    }
  };
  struct Glyph {
    std::string_view text;  // which may go on away from the gap, with that of other glyphs
    double width = 0;       // in the unit of the gap
  };

  // Takes the gap between two glyphs. Letters that touch may be left out.
  void add(Glyph before, Gap gap, Glyph after);
  // No letter-spaced line has a blank that touches the text before it.
  bool touches_blank() const { return touches_blank_; }
  // Quickly tells most lines that are not.
  bool may_be_spaced() const { return !touches_blank_ && (letters_apart_ > 0 || spaces_blank_); }
  // 0 if there is none. The text of the line has the blanks that are drawn, and no others.
  double letter_spacing(std::string_view line) const;
  // Starts another line.
  void clear();

 private:
  static constexpr double kTolerance = 0.101;  // in em: 0.1, which is rounded on its way

  struct Pair {
    Gap gap;
    double width_before, width_after;
  };

  std::vector<Pair> pairs_;     // those that stand apart
  size_t letters_apart_ = 0;    // how many of them are two letters or digits
  bool touches_blank_ = false;  // whether a blank touches the text before it
  bool spaces_blank_ = false;   // whether one stands apart from the texts on both sides
};

}  // namespace support
