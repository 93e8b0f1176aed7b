#include "api/pdf-engine/text/fragment.h"

#include <algorithm>

#include "base/geometry/point.h"
#include "base/support/utf.h"

namespace pdf_engine::text {
namespace {

// An ideograph can be a word, and counts as three. In a form that is compiled to compare several
// bytes at a time.
size_t count_letters(std::string_view text) {
  size_t count = 0;
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    const auto from_a = static_cast<uint8_t>((byte | 0x20) - 'a');
    count += static_cast<size_t>(from_a < 26) | static_cast<size_t>(byte >= 0xC3 && byte != 0xE2);
    count += static_cast<size_t>(byte >= 0xE3);
    count += static_cast<size_t>(byte >= 0xE3 && byte <= 0xED);
  }
  return count;
}

geometry::Point turn_clockwise(geometry::Point p, int quarter_turns) {
  for (; quarter_turns > 0; --quarter_turns) p = {p.y, -p.x};
  return p;
}

}  // namespace

Fragment::Fragment(const TextSpan& span)
    : span(&span),
      text(span.text),
      characters(support::count_code_points(span.text)),
      letters(count_letters(span.text)),
      width(span.width),
      height(span.height),
      font_size(span.font_size) {
  const geometry::Point origin = turn_clockwise({span.x, span.y}, span.quarter_turns);
  x = origin.x;
  y = origin.y;
}

TextSpan to_span(const Fragment& fragment) {
  TextSpan span = *fragment.span;
  // The line may have a baseline of its own, and smaller letters than an initial.
  const double y = turn_clockwise({span.x, span.y}, span.quarter_turns).y;
  const geometry::Point origin = turn_clockwise({fragment.x, y}, 4 - span.quarter_turns);
  span.text = fragment.text;
  span.x = origin.x;
  span.y = origin.y;
  span.width = fragment.width;
  span.height = std::fmax(span.height, fragment.height);
  span.font_size = std::fmax(span.font_size, fragment.font_size);
  return span;
}

Extent horizontal_extent(Fragments fragments) {
  Extent extent{fragments.front().x, fragments.front().right()};
  for (const Fragment& fragment : fragments.subspan(1)) {
    extent.left = std::fmin(extent.left, fragment.x);
    extent.right = std::fmax(extent.right, fragment.right());
  }
  return extent;
}

bool is_blank(Fragments fragments) { return std::ranges::all_of(fragments, &Fragment::is_blank); }

Fragments first_cell(Fragments line, bool parts_lines) {
  // Some programs draw blanks once more, over the text that has them.
  double end = line.front().right();
  for (size_t i = 1; i < line.size(); ++i) {
    const bool is_apart = line[i].x - end > line[i].font_size;
    if (is_apart || (parts_lines && line[i - 1].is_line_above(line[i]))) return line.first(i);
    end = line[i].is_blank() ? std::fmax(end, line[i].right()) : line[i].right();
  }
  return line;
}

}  // namespace pdf_engine::text
