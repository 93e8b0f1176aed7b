#include "api/pdf-engine/text/line_numbers.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>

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

// How far the text beside a number is above it: its nearest line, or its middle where that is
// nearer, since cells of a table can be centred. Nothing if there is none.
std::optional<double> distance_to_text(const Fragment& number, Fragments text, double step) {
  double nearest = INFINITY;
  double highest = -INFINITY;
  double lowest = INFINITY;
  for (const Fragment& fragment : text) {
    const double rise = fragment.y - number.y;
    if (!(std::abs(rise) <= step / 2)) continue;
    if (std::abs(rise) < std::abs(nearest)) nearest = rise;
    highest = std::fmax(highest, rise);
    lowest = std::fmin(lowest, rise);
  }
  if (nearest == INFINITY) return std::nullopt;
  const double middle = (highest + lowest) / 2;
  return std::abs(middle) < std::abs(nearest) ? middle : nearest;
}

// Whether the text has a line spacing of its own. The rows of a table keep their distance from
// their numbers.
bool are_apart(Fragments numbers, Fragments text) {
  const double step = numbers[0].y - numbers[1].y;
  double least = INFINITY;
  double greatest = -INFINITY;
  for (const Fragment& number : numbers) {
    const auto distance = distance_to_text(number, text, step);
    if (!distance) continue;
    least = std::fmin(least, *distance);
    greatest = std::fmax(greatest, *distance);
  }
  return greatest - least > 0.25 * numbers.front().font_size;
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
  if (!is_on_right || !are_apart(numbers, text)) return 0;
  return page.size() - std::ranges::stable_partition(page, is_number).size();
}

}  // namespace pdf_engine::text
