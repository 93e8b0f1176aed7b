#include "edit/pdf-redact/place_views.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <utility>

#include "base/support/unicode.h"

namespace pdf_redact::search_redact {
namespace {

// Many programs draw a line from the right, in parts that can start within a word. Each starts with
// a blank that its first letter covers.
void drop_covered_blanks(View& lines) {
  constexpr double kWidestGap = 0.04;
  auto& elements = lines.elements;
  size_t kept = 0;
  size_t after_letter = 0;  // the last one of the line, or 0 if there is none yet
  for (size_t i = 0; i < elements.size(); ++i) {
    View::Element element = elements[i];
    if (element.separation == Separation::NewLine) after_letter = 0;
    if (!support::is_whitespace(element.ch)) {
      const bool follows_blank = after_letter > 0 && after_letter < kept;
      if (follows_blank && gap_in_em(lines[after_letter - 1], lines[i]) < kWidestGap) {
        element.separation = Separation::Seam;
        kept = after_letter;
      }
      after_letter = kept + 1;
    }
    elements[kept++] = element;
  }
  elements.resize(kept);
}

}  // namespace

View with_last_line_first(const View& view, LineOrder order) {
  View lines{.page = view.page, .is_in_order = false, .copies = view.copies};
  auto& elements = lines.elements;
  const auto box_of = [&](const View::Element& element) { return view.page[element.last].box; };
  // The letters of one /ActualText share a place, and keep their order there.
  const auto place_of = [&](const View::Element& element) {
    return std::pair(box_of(element).center().x, element.first);
  };
  const auto y_of = [&](const View::Element& element) { return box_of(element).center().y; };
  const auto at = [&](auto element) { return lines[element - elements.begin()]; };
  std::ranges::copy_if(view.elements, std::back_inserter(elements),
                       [&](const View::Element& element) { return box_of(element).is_finite(); });
  if (order == LineOrder::OfColumns) std::ranges::reverse(elements);
  for (auto column = elements.begin(), next = column; column != elements.end(); column = next) {
    // As they are drawn, each column or cell starts above the end of the one before it. So does a
    // raised letter, but not by as much.
    constexpr double kMaxRaise = 0.5;  // of a cell
    double top = -std::numeric_limits<double>::infinity();
    while (next != elements.end() && (order == LineOrder::OfPlaces ||
                                      y_of(*next) >= top - kMaxRaise * box_of(*next).height())) {
      top = std::max(top, y_of(*next));
      ++next;
    }
    std::ranges::stable_sort(column, next, {}, y_of);
  }
  for (auto line = elements.begin(), next = line; line != elements.end(); line = next) {
    // Every glyph bounds its line, as a large one can stand beside two. The cells of some fonts are
    // higher than their lines are apart.
    constexpr double kMaxRise = 1.0 / 3;  // of a cell
    double top = std::numeric_limits<double>::infinity();
    double bottom = -top;
    while (next != elements.end() && y_of(*next) <= top && y_of(*next) >= bottom) {
      const double rise = kMaxRise * box_of(*next).height();
      top = std::min(top, y_of(*next) + rise);
      bottom = std::max(bottom, y_of(*next) - rise);
      ++next;
    }
    std::ranges::sort(line, next, {}, place_of);
    line->separation = Separation::NewLine;
    for (auto i = line + 1; i != next; ++i) {
      i->separation = is_apart(at(i - 1), at(i)) ? Separation::Gap : Separation::None;
    }
  }
  drop_covered_blanks(lines);
  return lines;
}

View with_lines_from_right_alone(View lines) {
  const auto starts_line = [](const View::Element& element) {
    return element.separation == Separation::NewLine;
  };
  const auto is_from_right = [](const View::Element& element) {
    return support::is_right_to_left(element.ch);
  };
  const auto end = lines.elements.end();
  for (auto line = lines.elements.begin(), next = line; line != end; line = next) {
    next = std::find_if(line + 1, end, starts_line);
    if (std::any_of(line, next, is_from_right)) continue;
    std::for_each(line, next, [](View::Element& element) { element.ch = 0; });
  }
  return lines;
}

}  // namespace pdf_redact::search_redact
