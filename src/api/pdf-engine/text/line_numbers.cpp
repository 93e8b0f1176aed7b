#include "api/pdf-engine/text/line_numbers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "base/support/number_text.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

constexpr size_t kFewestNumbers = 20;
constexpr size_t kMostNumbers = 99;

// From 1 on without a gap, evenly spaced below each other.
Line find_numbers(Fragments page) {
  std::array<const Fragment*, kMostNumbers + 1> leftmost{};  // by number
  for (const Fragment& fragment : page) {
    if (fragment.letters > 0 || fragment.characters > 4) continue;
    const auto number = support::parse_integer<size_t>(support::trim(fragment.text));
    if (!number || *number > kMostNumbers) continue;
    const Fragment*& known = leftmost[*number];
    if (known == nullptr || fragment.x < known->x) known = &fragment;
  }

  Line numbers;
  for (const Fragment* next : std::span(leftmost).subspan(1)) {
    if (next == nullptr) break;
    if (numbers.size() > 1) {
      const double step = numbers[0].y - numbers[1].y;
      const double difference = numbers.back().y - next->y - step;
      if (!(std::abs(difference) <= 0.1 * step) || next->overlap(numbers.back()) <= 0) break;
    }
    numbers.push_back(*next);
  }
  return numbers;
}

// Whether the text has a line spacing of its own. The rows of a table leave room for a border
// between them, however their cells are aligned.
bool runs_across_rows(Fragments text, Fragments numbers) {
  const double step = numbers[0].y - numbers[1].y;
  Line lines;  // the nearest to each number, at their height above it
  for (const Fragment& number : numbers) {
    Fragment nearest = *std::ranges::min_element(
        text, ascending, [&](const Fragment& line) { return std::abs(line.y - number.y); });
    nearest.y -= number.y;
    if (std::abs(nearest.y) <= step / 2) lines.push_back(nearest);
  }
  const auto is_above_border = [&](const Fragment& line) {
    return std::ranges::all_of(lines, [&](const Fragment& other) {
      const double fall = line.y - other.y + (line.y < other.y ? step : 0);
      // The text of a scan can state a size that is too large for its rows.
      return fall == 0 || fall >= std::fmin(0.9 * other.font_size, 0.6 * step);
    });
  };
  return !lines.empty() && std::ranges::none_of(lines, is_above_border);
}

}  // namespace

size_t put_line_numbers_first(std::span<Fragment> page) {
  if (page.front().is_mirrored) return 0;  // its left is on the right
  const Line numbers = find_numbers(page);
  if (numbers.size() < kFewestNumbers) return 0;
  constexpr uint64_t kWorkPerPair = 4;
  support::spend_work(kWorkPerPair * numbers.size() * page.size());

  const auto is_number = [&](const Fragment& fragment) {
    return std::ranges::count(numbers, fragment.span, &Fragment::span) > 0;
  };
  Line text;  // beside them
  std::ranges::copy_if(page, std::back_inserter(text), [&](const Fragment& fragment) {
    return fragment.y < numbers.front().y + numbers.front().font_size &&
           fragment.y > numbers.back().y - numbers.back().font_size && !fragment.is_blank() &&
           !is_number(fragment);
  });
  const double edge = std::ranges::max(numbers, ascending, &Fragment::x).centre();
  const bool is_on_right =
      std::ranges::all_of(text, [&](const Fragment& fragment) { return fragment.x > edge; });
  if (text.empty() || !is_on_right || !runs_across_rows(text, numbers)) return 0;
  return page.size() - std::ranges::stable_partition(page, is_number).size();
}

}  // namespace pdf_engine::text
