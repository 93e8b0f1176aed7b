#include "api/pdf-engine/text/layout.h"

#include <algorithm>
#include <optional>

#include "api/pdf-engine/text/bands.h"
#include "api/pdf-engine/text/columns.h"
#include "api/pdf-engine/text/ideographs.h"
#include "api/pdf-engine/text/rows.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

constexpr int kDeepestCut = 12;
constexpr double kNarrowestGutter = 10;

struct PageStatistics {
  double median_font_size;
  double least_blank;  // between lines, if it is well above their usual spacing
  std::vector<RuledRow> ruled_rows;
};

struct Cut {
  double position;
  double gap;
};

double nth_smallest(std::vector<double> values, size_t n) {
  std::ranges::nth_element(values, values.begin() + static_cast<ptrdiff_t>(n), ascending);
  return values[n];
}

PageStatistics measure(Fragments page, std::span<const Rule> rules) {
  std::vector<double> sizes(page.size());
  std::ranges::transform(page, sizes.begin(), &Fragment::font_size);
  const double median = nth_smallest(std::move(sizes), page.size() / 2);

  std::vector<double> steps;
  double line = page.front().y;
  for (const Fragment& fragment : page) {
    if (line - fragment.y > std::fmax(0.3 * median, 5)) {
      steps.push_back(line - fragment.y);
      line = fragment.y;
    }
  }
  // The first quartile is the spacing inside paragraphs rather than between them. Between the lines
  // of two columns it can be far less than a line's height.
  const double spacing = steps.empty() ? 0 : nth_smallest(steps, steps.size() / 4);
  return {median, 1.8 * std::fmax(spacing, median), find_ruled_rows(rules)};
}

// Whether the text is one letter of an alphabet.
bool is_letter(std::string_view text) {
  if (text.empty()) return false;
  const char32_t c = support::pop_code_point(text);
  return text.empty() && support::is_alphabetic(c) && !is_ideograph(c);
}

// Whether a text can go on with a word: "he", "HE" and "’homme" can, "Use" and "• Use" cannot.
bool can_go_on_with_word(const Fragment& fragment) {
  std::string_view text = support::trim(fragment.text);
  // Hebrew is still in the order in which it is seen.
  const auto pop = fragment.is_mirrored ? support::pop_last_code_point : support::pop_code_point;
  const char32_t first = pop(text);
  constexpr std::u32string_view kWithinWords = U"'’-.";
  if (!support::is_alphabetic(first)) return kWithinWords.find(first) != kWithinWords.npos;
  return support::is_lowercase(first) || text.empty() || !support::is_lowercase(pop(text));
}

// Makes a large initial a letter of the first line beside it, which mostly goes on with its word.
void take_in_initials(std::span<Fragment> page, double median_font_size) {
  for (auto initial = page.begin(); initial != page.end(); ++initial) {
    const double size = initial->font_size;
    if (!(size > 2 * median_font_size) || !is_letter(support::trim(initial->text))) continue;
    const auto top = std::partition_point(page.begin(), initial, [&](const Fragment& fragment) {
      return fragment.y > initial->y + 0.8 * size;
    });
    constexpr uint64_t kWorkPerFragment = 2;
    support::spend_work(kWorkPerFragment * static_cast<uint64_t>(initial - top));
    const auto rest = std::find_if(top, initial, [&](const Fragment& fragment) {
      return fragment.letters > 0 && 2 * fragment.font_size < size &&
             std::abs(fragment.x - initial->right()) < 0.25 * size;
    });
    if (rest == initial) continue;
    // What begins no longer word is one by itself, or a label.
    const double blank = can_go_on_with_word(*rest) ? 0 : 0.4 * rest->font_size;
    initial->y = rest->y;
    initial->width = rest->x - blank - initial->x;
    initial->height = rest->height;
    initial->font_size = rest->font_size;
    std::rotate(rest, initial, initial + 1);
  }
}

// The widest blank stretch between lines.
std::optional<Cut> horizontal_cut(Fragments region, const PageStatistics& page) {
  std::optional<Cut> best;
  double bottom = region.front().y;
  for (const Fragment& fragment : region.subspan(1)) {
    if (fragment.is_blank()) continue;
    const double gap = bottom - fragment.y;
    const bool same_line = gap <= 0.3 * page.median_font_size;
    if (!same_line && gap >= page.least_blank && (!best || gap > best->gap)) {
      best = Cut{(bottom + fragment.y) / 2, gap};
    }
    bottom = fragment.y;
  }
  return best;
}

// The widest vertical strip that no fragment reaches into, if it has at least the given width.
std::optional<Cut> widest_gutter(Fragments region, double narrowest) {
  const Extent whole = horizontal_extent(region);
  std::vector<Extent> runs;  // of neighbours with no gutter between them
  for (const Fragment& fragment : region) {
    const double right = std::fmax(fragment.right(), fragment.x + 0.001);
    if (!runs.empty() && fragment.x >= runs.back().left &&
        fragment.x - runs.back().right < narrowest) {
      runs.back().right = std::fmax(runs.back().right, right);
    } else {
      runs.push_back({fragment.x, right});
    }
    // Most paragraphs have a full line, which saves the sorting.
    if (runs.back().left < whole.left + narrowest && runs.back().right > whole.right - narrowest) {
      return std::nullopt;
    }
  }
  std::ranges::sort(runs, ascending, &Extent::left);

  std::optional<Cut> best;
  double covered = runs.front().right;
  for (const Extent& run : runs) {
    const double gap = run.left - covered;
    if (gap >= narrowest && (!best || gap > best->gap)) {
      best = Cut{(run.left + covered) / 2, gap};
    }
    covered = std::fmax(covered, run.right);
  }
  return best;
}

auto left_of(const Cut& cut) {
  return [x = cut.position](const Fragment& fragment) { return fragment.centre() < x; };
}

bool parts_columns(const Cut& cut, Fragments region) {
  return !reads_in_rows(group_spans_into_bands(region), cut.position);
}

// How much stands above the caption of a court paper, in which a column of brackets parts the
// parties from the title. That heading can be too short to reach over the gutter, but begins in it.
size_t heading_of_caption(const Cut& gutter, Fragments region) {
  const auto is_bracket = [](const Fragment& fragment) {
    constexpr std::string_view kBrackets[] = {")", "|", ":", "§", "*"};
    return std::ranges::count(kBrackets, support::trim(fragment.text)) > 0;
  };
  constexpr ptrdiff_t kFewestBrackets = 3;
  const auto first = std::ranges::find_if(region, left_of(gutter));
  const Fragments above(region.begin(), first);
  const Fragments caption(first, region.end());
  if (above.empty() || std::ranges::count_if(caption, is_bracket) < kFewestBrackets ||
      !above.back().is_line_above(*first)) {
    return 0;
  }
  const double indent = horizontal_extent(above).left + first->font_size;
  const bool begins_in_gutter = std::ranges::all_of(caption, [&](const Fragment& fragment) {
    return left_of(gutter)(fragment) || fragment.x > indent;
  });
  return begins_in_gutter ? above.size() : 0;
}

// Moves what is read first to the front and returns its size, which is 0 if there is no cut.
size_t cut_region(std::span<Fragment> region, const PageStatistics& page) {
  std::optional<Cut> across = horizontal_cut(region, page);
  const auto is_above = [&](const Fragment& fragment) { return fragment.y > across->position; };
  const size_t above = across ? std::ranges::partition_point(region, is_above) - region.begin() : 0;
  if (above == 0 || above == region.size()) across.reset();

  const double narrowest = across ? std::fmax(across->gap, kNarrowestGutter) : kNarrowestGutter;
  const auto down = region.size() >= 4 ? widest_gutter(region, narrowest) : std::nullopt;
  if (down && parts_columns(*down, region)) {
    if (const size_t heading = heading_of_caption(*down, region)) return heading;
    return std::stable_partition(region.begin(), region.end(), left_of(*down)) - region.begin();
  }
  return across ? above : 0;
}

void xy_cut_recursive(std::span<Fragment> region, int depth, const PageStatistics& page,
                      std::vector<Line>& out) {
  const size_t first = depth < kDeepestCut ? cut_region(region, page) : 0;
  if (first == 0) return read_ruled_region(region, page.ruled_rows, page.median_font_size, out);
  xy_cut_recursive(region.first(first), depth + 1, page, out);
  xy_cut_recursive(region.subspan(first), depth + 1, page, out);
}

// Columns of running text come before any other cut, since the blank stretches in them can meet.
void read_region(std::span<Fragment> region, int depth, const PageStatistics& page,
                 std::vector<Line>& out) {
  if (region.empty()) return;
  const auto gutter = depth < kDeepestCut
                          ? find_gutter(region, page.median_font_size, page.least_blank)
                          : std::nullopt;
  if (!gutter) return xy_cut_recursive(region, depth, page, out);

  const auto read_all = [&](auto belongs) {
    const size_t size = region.size() - std::ranges::stable_partition(region, belongs).size();
    read_region(region.first(size), depth + 1, page, out);
    region = region.subspan(size);
  };
  const auto is_beside = [&](const Fragment& fragment) { return !gutter->is_below(fragment); };
  read_all([&](const Fragment& fragment) { return gutter->is_above(fragment); });
  const Fragments beside(region.begin(), std::ranges::partition_point(region, is_beside));
  if (read_ruled_table(beside, gutter->x, page.ruled_rows, page.median_font_size, out)) {
    region = region.subspan(beside.size());
  }
  read_all(
      [&](const Fragment& fragment) { return is_beside(fragment) && gutter->is_left(fragment); });
  read_all(is_beside);
  read_region(region, depth + 1, page, out);
}

}  // namespace

std::vector<Line> lay_out(std::span<Fragment> fragments, std::span<const Rule> rules) {
  std::vector<Line> lines;
  if (fragments.empty()) return lines;
  sort_in_page_order(fragments);
  const PageStatistics page = measure(fragments, rules);
  // A large word such as "DRAFT" that runs aslant over the page stands in none of its lines.
  const std::span stamps = std::ranges::stable_partition(fragments, [&](const Fragment& fragment) {
    return !(fragment.span->is_slanted && fragment.font_size > 2 * page.median_font_size);
  });
  const std::span text = fragments.first(fragments.size() - stamps.size());
  take_in_initials(text, page.median_font_size);
  read_region(text, 0, page, lines);
  read_region(stamps, 0, page, lines);
  return lines;
}

}  // namespace pdf_engine::text
