#include "api/pdf-engine/text/cell_gutters.h"

#include <algorithm>

#include "api/pdf-engine/text/rows.h"
#include "base/support/unicode.h"

namespace pdf_engine::text {
namespace {

// A single figure, other than a part number. An index has lists of them.
bool is_number(const Fragment& fragment) {
  const std::string_view text = support::trim(fragment.text);
  return fragment.letters == 0 && text.find(' ') == text.npos && !text.ends_with(',') &&
         is_figure({&fragment, 1});
}

}  // namespace

std::vector<Extent> free_space(const TextBand& line, const TextBand& lower, double font_size) {
  const Extent whole = horizontal_extent(line.spans);
  std::vector<Extent> space{{-INFINITY, whole.left}};
  auto text = line.spans.begin();   // where the cell begins
  auto rest = lower.spans.begin();  // what stands below it
  const bool is_above_number = lower.spans.size() > 1 && is_number(lower.spans[1]);
  double covered = text->right();
  for (auto next = text + 1; next != line.spans.end(); ++next) {
    const Extent gap{covered, next->x};
    covered = std::fmax(covered, next->right());
    while (rest != lower.spans.end() && rest->right() <= text->x) ++rest;
    const bool is_drawn_next = next->span == next[-1].span + 1;  // as words of one text are
    // Where dots lead to a figure, it belongs to its text.
    const bool is_in_column = is_number(*next) && !next[-1].text.ends_with('.') &&
                              (is_above_number || is_number(next[-1]));
    // With no other cell on its line, it begins no row.
    const bool is_alone = rest == lower.spans.begin() && !is_in_column &&
                          (is_drawn_next || lower.spans.back().x < next->x);
    const bool goes_on = rest != lower.spans.end() && rest->x < next->x &&
                         (is_alone || begins_with_small_letters(rest->text));
    // The words of a typewriter font are 0.6 em apart.
    const double narrowest = !goes_on ? 1 : is_drawn_next ? 1.5 : 0.65;
    if (!(gap.width() >= narrowest * font_size)) continue;
    space.push_back(gap);
    text = next;
  }
  space.push_back({whole.right, INFINITY});
  return space;
}

std::vector<Extent> common_space(std::span<const Extent> gutters, std::span<const Extent> line,
                                 double font_size) {
  std::vector<Extent> common;
  auto first = line.begin();
  for (const Extent& gutter : gutters) {
    const size_t before = common.size();
    while (first->right < gutter.left) ++first;
    for (auto gap = first; gap != line.end() && gap->left < gutter.right; ++gap) {
      const Extent both{std::max(gutter.left, gap->left), std::min(gutter.right, gap->right)};
      if (both.width() >= 0.5 * font_size) common.push_back(both);
    }
    if (common.size() == before) return {};
  }
  return common;
}

std::span<const Extent> gutters_in(std::span<const Extent> space) {
  return space.subspan(1, space.size() - 2);
}

std::vector<double> boundaries_in(std::span<const Extent> space) {
  std::vector<double> boundaries;
  for (const Extent& gutter : gutters_in(space)) {
    boundaries.push_back((gutter.left + gutter.right) / 2);
  }
  return boundaries;
}

}  // namespace pdf_engine::text
