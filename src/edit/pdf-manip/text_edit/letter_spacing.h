#pragma once

#include <unordered_map>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_edit {

struct GlyphRange;

// How much further apart than their text state says the letters in the line of a match stand, or
// those of the match alone if the line is letter-spaced, as its words may differ.
// Producers may move each by itself, be it to space a text out, to take back the spacing that they
// have set, or because the widths in the font are wrong.
class LetterSpacing {
 public:
  LetterSpacing() = default;
  // A new text may have another font than the match.
  LetterSpacing(const text_run::Scan& scan, const GlyphRange& match, bool has_other_font);

  // Both in em. On average, if the line has no such letter.
  double after(const text_run::Code& code) const;
  double average() const { return all_.count > 0 ? all_.mean() : 0; }

 private:
  struct Sum {
    void add(double value) {
      total += value;
      ++count;
    }
    double mean() const { return total / count; }

    double total = 0;
    int count = 0;
  };

  // Both are empty if there is little more than kerning.
  Sum all_;
  std::unordered_map<const text_run::Code*, Sum> by_code_;
};

}  // namespace pdf_manip::text_edit
