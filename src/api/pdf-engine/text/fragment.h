#pragma once

#include <cmath>
#include <span>
#include <string_view>
#include <vector>

#include "api/pdf-engine/text/span.h"
#include "base/support/unicode.h"

namespace pdf_engine::text {

// What layout analysis needs of a span, cheap to copy and sort. It borrows the span.
//
// Coordinates are those of the span's reading frame: the page, turned until the text runs to the
// right. They may be NaN or infinite.
struct Fragment {
  explicit Fragment(const TextSpan& span);

  // Half an em for each character where the width is not known.
  double effective_width() const {
    return width > 0 ? width
                     : 0.5 * font_size * static_cast<double>(std::max<size_t>(characters, 1));
  }
  // Most text starts with an ASCII character that is visible.
  bool is_blank() const {
    return (text.empty() || text.front() <= ' ') && support::trim(text).empty();
  }
  double right() const { return x + effective_width(); }
  double centre() const { return x + effective_width() / 2; }
  // As closely as text that is printed over itself.
  bool shares_baseline(const Fragment& other) const {
    return std::abs(y - other.y) <= 0.12 * std::fmax(font_size, other.font_size);
  }

  // Which share of the narrower one lies over or under the other. Negative if they stand apart.
  double overlap(const Fragment& other) const {
    const double common = std::fmin(right(), other.right()) - std::fmax(x, other.x);
    return common / std::fmax(std::fmin(effective_width(), other.effective_width()), 1);
  }
  // As the upper of two lines, rather than a little higher on the same.
  bool is_line_above(const Fragment& other) const {
    return y - other.y > 0.95 * std::fmax(font_size, other.font_size);
  }

  const TextSpan* span;
  std::string_view text;
  uint32_t characters;
  uint32_t letters;  // fewer in lists and figures, and none in the dots that lead to them
  double x;
  double y;
  double width;
  double height;
  double font_size;
  bool is_mirrored = false;  // so that the text runs to the left
};

using Fragments = std::span<const Fragment>;

// A line of text, or its share of one column, from left to right.
using Line = std::vector<Fragment>;

// The fragment's span, with what layout analysis merged into it.
TextSpan to_span(const Fragment& fragment);

struct Extent {
  double left;
  double right;

  double width() const { return std::fmax(right - left, 0); }
};

// Of at least one fragment.
Extent horizontal_extent(Fragments fragments);
bool is_blank(Fragments fragments);
// The start of a line up to its first wide gap, as there is between the cells of a row. Of a cell
// that has several lines, only the first if they are to be told apart.
Fragments first_cell(Fragments line, bool parts_lines);

// Strict orderings that put NaN last. As objects, unlike functions, they are inlined into a sort.
inline constexpr auto ascending = [](double a, double b) { return !(a >= b) && !std::isnan(a); };
inline constexpr auto descending = [](double a, double b) { return ascending(-a, -b); };

}  // namespace pdf_engine::text
