#include "api/pdf-engine/text/layout.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <optional>

#include "api/pdf-engine/text/bands.h"
#include "api/pdf-engine/text/columns.h"
#include "api/pdf-engine/text/ideographs.h"
#include "api/pdf-engine/text/line_numbers.h"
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
  if (text.empty()) return false;  // ideographic spaces count as letters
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

auto left_of(double gutter) {
  return [=](const Fragment& fragment) { return fragment.centre() < gutter; };
}

bool parts_columns(const Cut& cut, Fragments region) {
  return !reads_in_rows(group_spans_into_bands(region), cut.position);
}

// Where to cut across columns that were drawn in turns: each time a left part, then a right one,
// and all else later, well below both. So are the questions of a form with their answers. Scanned
// papers draw longer columns in turns, which are read down.
std::vector<double> ends_of_turns(Fragments columns, double gutter, double least_blank) {
  constexpr size_t kMostLetters = 300;
  constexpr size_t kMostTurns = 100;  // far more than a page has room for
  Line drawn;
  std::ranges::copy_if(columns, std::back_inserter(drawn),
                       [](const Fragment& fragment) { return !fragment.is_blank(); });
  // Spans are stored as they were drawn.
  std::ranges::sort(drawn, {}, &Fragment::span);
  std::vector<double> tops;  // of each text with all that was drawn after it
  std::ranges::transform(drawn, std::back_inserter(tops), &Fragment::y);
  std::partial_sum(tops.rbegin(), tops.rend(), tops.rbegin(),
                   [](double a, double b) { return std::fmax(a, b); });

  std::vector<double> ends;
  const auto is_left = left_of(gutter);
  for (auto left = drawn.begin(); ends.size() < kMostTurns;) {
    const auto right = std::find_if_not(left, drawn.end(), is_left);
    const auto rest = std::find_if(right, drawn.end(), is_left);
    if (right == left || rest == drawn.end()) break;
    size_t letters = 0;
    for (const Fragment& fragment : Fragments(left, right)) letters += fragment.letters;
    const double bottom = std::ranges::min(Fragments(left, rest), ascending, &Fragment::y).y;
    const double top = tops[rest - drawn.begin()];
    if (letters > kMostLetters || !(bottom - top >= least_blank)) break;
    ends.push_back((bottom + top) / 2);
    left = rest;
  }
  return ends;
}

// Puts the columns beside a gutter in reading order. Returns the sizes of their parts.
std::vector<size_t> part_columns(std::span<Fragment> columns, double gutter, double least_blank) {
  std::vector<size_t> parts;
  const auto add_turn = [&](size_t size) {
    const auto right = std::ranges::stable_partition(columns.first(size), left_of(gutter));
    parts.insert(parts.end(), {size - right.size(), right.size()});
    columns = columns.subspan(size);
  };
  for (const double end : ends_of_turns(columns, gutter, least_blank)) {
    const auto is_above = [&](const Fragment& fragment) { return fragment.y > end; };
    add_turn(std::ranges::partition_point(columns, is_above) - columns.begin());
  }
  add_turn(columns.size());
  return parts;
}

// How much stands above the caption of a court paper, in which a column of brackets parts the
// parties from the title. That heading can be too short to reach over the gutter, but begins in it.
size_t heading_of_caption(double gutter, Fragments region) {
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

// Cuts a region into parts, which it puts in reading order. Returns their sizes, or nothing if
// there is no cut.
std::vector<size_t> cut_region(std::span<Fragment> region, const PageStatistics& page) {
  std::optional<Cut> across = horizontal_cut(region, page);
  const auto is_above = [&](const Fragment& fragment) { return fragment.y > across->position; };
  const size_t above = across ? std::ranges::partition_point(region, is_above) - region.begin() : 0;
  if (above == 0 || above == region.size()) across.reset();

  const double narrowest = across ? std::fmax(across->gap, kNarrowestGutter) : kNarrowestGutter;
  const auto down = region.size() >= 4 ? widest_gutter(region, narrowest) : std::nullopt;
  if (down && parts_columns(*down, region)) {
    if (const size_t heading = heading_of_caption(down->position, region)) {
      return {heading, region.size() - heading};
    }
    return part_columns(region, down->position, page.least_blank);
  }
  if (!across) return {};
  return {above, region.size() - above};
}

void xy_cut_recursive(std::span<Fragment> region, int depth, const PageStatistics& page,
                      std::vector<Line>& out) {
  if (region.empty()) return;
  std::vector<size_t> parts;
  if (depth < kDeepestCut) parts = cut_region(region, page);
  if (parts.empty()) return read_ruled_region(region, page.ruled_rows, page.median_font_size, out);
  for (const size_t part : parts) {
    xy_cut_recursive(region.first(part), depth + 1, page, out);
    region = region.subspan(part);
  }
}

// Columns of running text come before any other cut, since the blank stretches in them can meet.
void read_region(std::span<Fragment> region, int depth, const PageStatistics& page,
                 std::vector<Line>& out) {
  if (region.empty()) return;
  const auto gutter = depth < kDeepestCut
                          ? find_gutter(region, page.median_font_size, page.least_blank)
                          : std::nullopt;
  if (!gutter) return xy_cut_recursive(region, depth, page, out);

  const auto read_first = [&](size_t size) {
    read_region(region.first(size), depth + 1, page, out);
    region = region.subspan(size);
  };
  const auto gather = [&](auto belongs) {
    return region.size() - std::ranges::stable_partition(region, belongs).size();
  };
  read_first(gather([&](const Fragment& fragment) { return gutter->is_above(fragment); }));
  const std::span columns =
      region.first(gather([&](const Fragment& fragment) { return !gutter->is_below(fragment); }));
  if (read_ruled_table(columns, gutter->x, page.ruled_rows, page.median_font_size, out)) {
    region = region.subspan(columns.size());
  } else {
    for (const size_t part : part_columns(columns, gutter->x, page.least_blank)) read_first(part);
  }
  read_region(region, depth + 1, page, out);
}

}  // namespace

std::vector<Line> lay_out(std::span<Fragment> fragments, std::span<const Rule> rules) {
  std::vector<Line> lines;
  if (fragments.empty()) return lines;
  sort_in_page_order(fragments);
  const std::span line_numbers = fragments.first(put_line_numbers_first(fragments));
  fragments = fragments.subspan(line_numbers.size());
  const PageStatistics page = measure(fragments, rules);
  read_region(line_numbers, 0, page, lines);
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
