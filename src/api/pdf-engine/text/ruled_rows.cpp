#include "api/pdf-engine/text/ruled_rows.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

#include "api/pdf-engine/text/bands.h"
#include "api/pdf-engine/text/cells.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

// A thicker area has an upper and a lower edge.
constexpr double kThickestRule = 2.5;
// So far can the pieces of a rule lie apart, and the ends of rules that belong together.
constexpr double kSlack = 3;
constexpr size_t kMostRules = 10'000;
// Drawings have thousands of lines that are shorter.
constexpr double kNarrowestRow = 30;

// Joins the pieces that cells have of one rule.
std::vector<Rule> join_pieces(std::span<const Rule> pieces) {
  std::vector<Rule> rules(pieces.begin(), pieces.end());
  std::ranges::sort(rules, descending, &Rule::y);
  auto last = rules.begin();
  for (auto line = rules.begin(); line != rules.end();) {
    const auto is_below = [&](const Rule& rule) { return rule.y < line->y - 1; };
    const auto end = std::find_if(line, rules.end(), is_below);
    std::ranges::sort(line, end, ascending, [](const Rule& rule) { return rule.extent.left; });
    const auto first = last;
    for (; line != end; ++line) {
      if (last != first && line->extent.left <= last[-1].extent.right + kSlack) {
        last[-1].extent.right = std::fmax(last[-1].extent.right, line->extent.right);
      } else {
        *last++ = *line;
      }
    }
  }
  rules.erase(last, rules.end());
  std::erase_if(rules, [](const Rule& rule) { return !(rule.extent.width() >= kNarrowestRow); });
  return rules;
}

bool is_near(double a, double b) { return std::abs(a - b) <= kSlack; }

// Whether a blank parts two words of its line, or indents it below where another begins, as in
// code. Others can reach from one cell into the next.
bool belongs_to_line(const Fragment& blank, Fragments row) {
  const auto meet = [&](double end, double start) {
    return std::abs(start - end) < 0.35 * blank.font_size;
  };
  const auto precedes = [&](const Fragment& text) {
    return meet(blank.right(), text.x) && text.shares_baseline(blank) && !text.is_blank();
  };
  const auto follows = [&](const Fragment& text) {
    return meet(text.shares_baseline(blank) ? text.right() : text.x, blank.x) && !text.is_blank();
  };
  return std::ranges::any_of(row, precedes) && std::ranges::any_of(row, follows);
}

// The cells of a row, from left to right. All their lines leave the space between them free.
std::vector<CellBands> part_cells(Fragments row) {
  Line texts(row.begin(), row.end());
  const auto blanks = std::ranges::partition(
      texts, [&](const Fragment& text) { return !text.is_blank() || belongs_to_line(text, row); });
  std::span rest(texts.begin(), blanks.begin());
  std::ranges::sort(rest, ascending, &Fragment::x);
  std::vector<CellBands> cells;
  while (!rest.empty()) {
    double covered = rest.front().right();
    const auto next = std::ranges::find_if(rest.subspan(1), [&](const Fragment& text) {
      const bool goes_on = text.x - covered < 0.2 * text.font_size;
      covered = std::fmax(covered, text.right());
      return !goes_on;
    });
    Line cell(rest.begin(), next);
    rest = rest.subspan(cell.size());
    if (is_blank(cell)) continue;
    // Those before the lines of a cell indent them, as in code.
    const Extent extent = horizontal_extent(cell);
    std::ranges::copy_if(blanks, std::back_inserter(cell), [&](const Fragment& blank) {
      return blank.x >= extent.left && blank.right() <= extent.right;
    });
    sort_in_page_order(cell);
    cells.push_back(group_spans_into_bands(cell));
    // Blanks part words, but end no line.
    for (Line& line : cells.back() | std::views::transform(&TextBand::spans)) {
      while (!line.empty() && line.back().is_blank()) line.pop_back();
    }
    std::erase_if(cells.back(), [](const TextBand& line) { return line.spans.empty(); });
  }
  return cells;
}

// As in formulas, and where two cells touch.
bool has_close_lines(const CellBands& cell) {
  const auto are_close = [](const TextBand& upper, const TextBand& lower) {
    return upper.y - lower.y < 0.8 * std::fmax(upper.spans[0].font_size, lower.spans[0].font_size);
  };
  return std::ranges::adjacent_find(cell, are_close) != cell.end();
}

// Whether the cells are centred on one another, and one begins below the first line of the longest.
bool are_centred(std::span<const CellBands> cells, double font_size) {
  const auto differ = [&](auto height) {
    const auto [low, high] = std::ranges::minmax(cells | std::views::transform(height));
    return high - low > 0.3 * font_size;
  };
  return differ([](const CellBands& cell) { return cell.front().y; }) &&
         !differ([](const CellBands& cell) { return (cell.front().y + cell.back().y) / 2; });
}

bool reaches_over(const RuledRow& row, const Extent& texts) {
  return texts.left >= row.extent.left - kSlack && texts.right <= row.extent.right + kSlack;
}

// Whether a row is the next one of a table.
bool follows(const RuledRow& row, const RuledRow& last) {
  return row.top == last.bottom && is_near(row.extent.left, last.extent.left) &&
         is_near(row.extent.right, last.extent.right);
}

// The lines of what stands in a row, or nothing if they are read like any other.
std::vector<Line> read_ruled_row(Fragments texts, const RuledRow& row) {
  const double font_size = texts.front().font_size;
  const double upper = texts.front().y;
  const double lower = texts.back().y;
  // Most rows have a single line, and a frame around a page is none.
  constexpr size_t kMostTexts = 256;
  constexpr double kMostRoom = 3;
  if (!(upper - lower > 0.3 * font_size) || texts.size() > kMostTexts ||
      std::fmax(row.top - upper, lower - row.bottom) > kMostRoom * font_size) {
    return {};
  }
  constexpr uint64_t kWorkPerText = 100;
  support::spend_work(kWorkPerText * texts.size());
  if (!reaches_over(row, horizontal_extent(texts))) return {};

  const std::vector<CellBands> cells = part_cells(texts);
  if (cells.size() < 2 || std::ranges::any_of(cells, has_close_lines)) return {};
  const bool is_centred = are_centred(cells, font_size);
  if (row.is_parted && !is_centred) return {};
  return read_ruled_cells(cells, is_centred);
}

}  // namespace

void RuleCollector::add(const geometry::Rect& painted) {
  const Extent extent{painted.x0, painted.x1};
  if (extent.width() < std::fmin(painted.height(), kSlack)) return;
  if (painted.height() <= kThickestRule) return add_rule({extent, painted.center().y});
  add_rule({extent, painted.y1});
  add_rule({extent, painted.y0});
}

void RuleCollector::add_rule(const Rule& rule) {
  // The next cell, or the next dot, has another piece of the same rule.
  const size_t first = rules_.size() - std::min<size_t>(rules_.size(), 2);
  for (Rule& last : std::span(rules_).subspan(first)) {
    if (last.y == rule.y && rule.extent.left <= last.extent.right + kSlack &&
        rule.extent.right >= last.extent.left - kSlack) {
      last.extent = {std::fmin(last.extent.left, rule.extent.left),
                     std::fmax(last.extent.right, rule.extent.right)};
      return;
    }
  }
  if (rules_.size() < kMostRules) rules_.push_back(rule);
}

std::vector<RuledRow> find_ruled_rows(std::span<const Rule> pieces) {
  const std::vector<Rule> rules = join_pieces(pieces);
  std::vector<RuledRow> rows;
  // Between those of a row stand at most some underlines.
  constexpr ptrdiff_t kMostRulesBetween = 64;
  size_t examined = 0;
  for (auto lower = rules.begin(); lower != rules.end(); ++lower) {
    const auto first = lower - std::min(lower - rules.begin(), kMostRulesBetween);
    // A rule between them that begins at one side parts the row there. If others end at the other
    // side, they are rather the edges of coloured cells.
    bool has_left = false;
    bool has_right = false;
    for (auto upper = lower; upper != first;) {
      ++examined;
      --upper;
      const bool is_left = is_near(upper->extent.left, lower->extent.left);
      const bool is_right = is_near(upper->extent.right, lower->extent.right);
      if (is_left && is_right) {
        rows.push_back({lower->extent, upper->y, lower->y, has_left != has_right});
        break;
      }
      has_left |= is_left;
      has_right |= is_right;
    }
  }
  constexpr uint64_t kWorkPerPiece = 50;
  constexpr uint64_t kWorkPerRule = 2;
  support::spend_work(kWorkPerPiece * pieces.size() + kWorkPerRule * examined);
  return rows;
}

void read_ruled_region(Fragments region, std::span<const RuledRow> rows, double median_font_size,
                       std::vector<Line>& out) {
  support::spend_work(rows.size());
  for (const RuledRow& row : rows) {
    if (region.empty() || row.bottom > region.front().y || row.top < region.back().y) continue;
    const auto is_above = [](double y) {
      return [y](const Fragment& fragment) { return fragment.y > y; };
    };
    const auto first = std::ranges::partition_point(region, is_above(row.top));
    const auto last = std::partition_point(first, region.end(), is_above(row.bottom));
    if (first == last) continue;
    std::vector<Line> lines = read_ruled_row({first, last}, row);
    if (lines.empty()) continue;
    band_based_blocks({region.begin(), first}, median_font_size, out);
    std::ranges::move(lines, std::back_inserter(out));
    region = {last, region.end()};
  }
  band_based_blocks(region, median_font_size, out);
}

bool read_ruled_table(Fragments region, double gutter, std::span<const RuledRow> rows,
                      double median_font_size, std::vector<Line>& out) {
  support::spend_work(rows.size());
  if (region.empty()) return false;
  const Extent extent = horizontal_extent(region);
  const auto is_left = [&](const Fragment& text) { return text.centre() < gutter; };
  std::vector<Line> table;
  size_t rows_with_text = 0;
  size_t rows_of_cells = 0;
  const RuledRow* last = nullptr;
  for (const RuledRow& row : rows) {
    if (region.empty()) break;
    const double top = region.front().y;
    if (!reaches_over(row, extent) || (last == nullptr && row.bottom >= top)) continue;
    if (last == nullptr ? row.top < top : !follows(row, *last)) return false;
    last = &row;
    const auto end = std::ranges::partition_point(
        region, [&](const Fragment& text) { return text.y > row.bottom; });
    const Fragments texts(region.begin(), end);
    region = {end, region.end()};
    if (texts.empty()) continue;
    ++rows_with_text;
    std::vector<Line> lines = read_ruled_row(texts, row);
    const bool has_both_sides =
        std::ranges::any_of(texts, is_left) && !std::ranges::all_of(texts, is_left);
    rows_of_cells += has_both_sides && !lines.empty();
    if (lines.empty()) band_based_blocks(texts, median_font_size, lines);
    std::ranges::move(lines, std::back_inserter(table));
  }
  // Two can be columns with a heading each.
  constexpr size_t kFewestRows = 3;
  if (!region.empty() || rows_of_cells < kFewestRows || 2 * rows_of_cells < rows_with_text)
    return false;
  std::ranges::move(table, std::back_inserter(out));
  return true;
}

}  // namespace pdf_engine::text
