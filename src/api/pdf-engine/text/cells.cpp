#include "api/pdf-engine/text/cells.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "api/pdf-engine/text/cell_gutters.h"
#include "api/pdf-engine/text/rows.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

// Where lines do not make a row of cells, fewer of them are tried, which is quadratic in a long
// table. Past this many lines examined, they are passed over whole.
constexpr size_t kRescanBudget = 1 << 9;
// How far apart the lines of one cell are, in font sizes.
constexpr double kClosestLines = 0.7;
constexpr double kFarthestLines = 1.8;
// In lines. What is longer may be a list, or several texts.
constexpr size_t kLongestLabel = 3;

// What is known of some text, blanks aside.
struct Text {
  void add_line(Fragments line) {
    const size_t above = fragments;
    for (const Fragment& fragment : line) {
      if (fragment.is_blank()) continue;
      ++fragments;
      letters += fragment.letters;
      first = first == nullptr ? fragment.span : std::min(first, fragment.span);
      last = std::max(last, fragment.span);
    }
    lines += fragments > above;
  }
  // Which must not be blank.
  void add(const Text& other) {
    lines += other.lines;
    fragments += other.fragments;
    letters += other.letters;
    first = first == nullptr ? other.first : std::min(first, other.first);
    last = std::max(last, other.last);
  }

  size_t lines = 0;
  size_t fragments = 0;
  size_t letters = 0;
  // Spans are stored as they were drawn.
  const TextSpan* first = nullptr;
  const TextSpan* last = nullptr;
};

// Lines that may belong to one row of cells, or to columns of text, since their gutters meet.
class Row {
 public:
  explicit Row(double font_size) : font_size_(font_size) {}

  // Adds the first of the lines, unless it belongs to another row.
  bool add(std::span<const TextBand> lines) {
    const TextBand& line = lines.front();
    Text text;
    text.add_line(line.spans);
    const bool is_first = space_.empty();
    const TextBand& lower = is_first && lines.size() > 1 ? lines[1] : line;
    std::vector<Extent> space = free_space(line, lower, font_size_);
    if (is_first) {
      // Text that was filled into a form can be close to the words before it too.
      const auto is_wide = [&](const Extent& gutter) { return gutter.width() >= font_size_; };
      if (std::ranges::none_of(gutters_in(space), is_wide)) return false;
    } else {
      const double step = (y_ - line.y) / font_size_;
      if (step < kClosestLines || step > kFarthestLines) return false;
      // Tables are drawn row by row. One of the cells may have a blank line here.
      Text next;
      if (lines.size() > 1) next.add_line(lines[1].spans);
      const auto is_below = [&](const Text& other) { return other.first > last_drawn_; };
      if (is_below(text) && (next.lines == 0 || is_below(next))) return false;
      space = common_space(space_, space, font_size_);
      if (space.empty()) return false;
    }
    constexpr uint64_t kWorkPerCell = 8;
    support::spend_work(kWorkPerCell * space.size());

    y_ = line.y;
    last_drawn_ = std::max(last_drawn_, text.last);
    space_ = std::move(space);
    return true;
  }

  std::vector<double> boundaries() const { return boundaries_in(space_); }

 private:
  double font_size_;
  double y_ = 0;
  const TextSpan* last_drawn_ = nullptr;
  std::vector<Extent> space_;
};

// A line of a cell.
struct CellLine {
  size_t line;  // of the row
  Line fragments;
};
using Cell = std::vector<CellLine>;

// A cell without text has no line.
std::vector<Cell> split_into_cells(std::span<const TextBand> lines,
                                   std::span<const double> boundaries) {
  std::vector<Cell> cells(boundaries.size() + 1);
  for (size_t line = 0; line < lines.size(); ++line) {
    std::vector<Line> parts = lines[line].split_by_boundaries(boundaries);
    for (size_t i = 0; i < parts.size(); ++i) {
      if (!is_blank(parts[i])) cells[i].push_back({line, std::move(parts[i])});
    }
  }
  return cells;
}

// Whether these are the page numbers of several entries in a list of contents. They never fall from
// line to line, as the numbers along a chart do.
bool are_page_numbers(const Cell& cell) {
  uint64_t last = 1;
  return cell.size() > 1 && std::ranges::all_of(cell, [&](const CellLine& line) {
           const Fragments text = line.fragments;
           const auto number = support::parse_integer<uint64_t>(support::trim(text[0].text));
           return number && *number >= std::exchange(last, *number) && is_blank(text.subspan(1));
         });
}

// Whether these are columns of several rows, such as labels and their values, rather than cells.
bool are_paired(const Cell& left, const Cell& right) {
  size_t shared = 0;
  size_t pairs = 0;
  size_t items = 0;
  size_t ticks = 0;
  auto label = left.begin();
  for (const CellLine& value : right) {
    while (label != left.end() && label->line < value.line) ++label;
    if (label == left.end()) break;
    if (label->line > value.line) continue;
    pairs += is_pair(label->fragments, value.fragments);
    items += items == shared && is_item(label->fragments, value.fragments);
    ticks += ticks == shared && is_ticked(label->fragments, value.fragments);
    ++shared;
  }
  const bool is_list = items == left.size() || ticks == right.size();
  if (shared > 1 && (2 * pairs > shared || is_list)) return true;
  // Beside a longer entry, a page number may stand between the lines.
  return pairs > 0 && right.size() <= left.size() && are_page_numbers(right);
}

// Whether the lines of a cell are amounts. Ranges, dates and lists of page numbers are none.
bool are_amounts(const Cell& cell) {
  const auto is_amount = [](const Fragment& fragment) {
    const std::string_view text = support::trim(fragment.text);
    return fragment.letters == 0 && !text.ends_with(',') && text.find('-', 1) == text.npos;
  };
  return std::ranges::all_of(
      cell, [&](const CellLine& line) { return std::ranges::all_of(line.fragments, is_amount); });
}

// Whether the lines of a label are those of one text, rather than of several rows.
bool is_wrapped_text(const Cell& label) {
  const auto goes_on = [](const CellLine& line) {
    return begins_with_small_letters(support::trim(line.fragments[0].text));
  };
  return 2 * std::ranges::count_if(label.begin() + 1, label.end(), goes_on) >=
         std::ssize(label) - 1;
}

// Whether a cell is paired with the next one on its left. Amounts can have their labels further
// left, beyond columns that are all but empty here.
bool has_partner(const Cell& cell, std::span<const Cell> on_left) {
  if (are_paired(on_left.back(), cell)) return true;
  if (cell.size() < 2 || !are_amounts(cell)) return false;
  const auto can_be_between = [&](const Cell& other) {
    return other.empty() ||
           (other.size() == 1 && (cell.size() > 2 || is_figure(other[0].fragments)));
  };
  const auto partner = std::find_if_not(on_left.rbegin(), on_left.rend(), can_be_between);
  return partner != on_left.rend() && !is_wrapped_text(*partner) && are_paired(*partner, cell);
}

// Whether each cell was drawn with all its lines, and maybe blanks, before the next one began.
bool are_drawn_one_by_one(std::span<const Text> cells) {
  std::vector<std::pair<const TextSpan*, const TextSpan*>> drawn;  // the first and last of a cell
  for (const Text& cell : cells) {
    if (static_cast<size_t>(cell.last - cell.first) >= 3 * cell.fragments) return false;
    drawn.emplace_back(cell.first, cell.last);
  }
  std::ranges::sort(drawn);
  return std::ranges::adjacent_find(drawn, [](const auto& cell, const auto& next) {
           return next.first < cell.second;
         }) == drawn.end();
}

// Which cell is a label of several lines, if there are figures for it on its right.
std::optional<size_t> find_label_of_figures(std::span<const Cell> cells) {
  const auto has_several_lines = [](const Cell& cell) { return cell.size() > 1; };
  const auto label = std::ranges::find_if(cells, has_several_lines);
  if (label == cells.end()) return std::nullopt;
  const std::span<const Cell> rest(label + 1, cells.end());
  const bool has_figures =
      std::ranges::none_of(rest, has_several_lines) &&
      std::ranges::any_of(rest, [](const Cell& cell) { return is_figure(cell.front().fragments); });
  return has_figures ? std::optional(label - cells.begin()) : std::nullopt;
}

// Whether the row was drawn as one, rather than column by column. If it goes on in another table,
// at least the label was, with what is beside it.
bool is_drawn_as_row(const Text& row, const Text& label, const Text& beside) {
  const auto steps = beside.first - label.last;  // 2 if there is a blank between
  return steps == 1 || steps == 2 || static_cast<size_t>(row.last - row.first) < 2 * row.fragments;
}

// Whether the lines of a label are closer to each other than to the next line. If not, the last may
// well be a heading.
bool is_set_apart(const Cell& label, std::span<const TextBand> row, const TextBand& next) {
  const double height = row[label.front().line].y - row[label.back().line].y;
  const double spacing = height / static_cast<double>(label.size() - 1);
  return row.back().y - next.y >= 1.2 * spacing;
}

// Whether figures stand beside a label as a whole, and on none of its lines.
bool are_centred_figures(const Cell& beside, const Cell& label) {
  const Line& figures = beside.front().fragments;
  return is_figure(figures) && std::ranges::none_of(label, [&](const CellLine& line) {
           return is_pair(line.fragments, figures);
         });
}

void append(Line& line, const Line& next) { line.insert(line.end(), next.begin(), next.end()); }

// All lines of all cells.
Line as_one_line(std::span<const Cell> cells) {
  Line whole;
  for (const Cell& cell : cells) {
    for (const CellLine& part : cell) append(whole, part.fragments);
  }
  return whole;
}

// The lines of each cell. What stands on one line in a row of cells stays there.
std::vector<Line> one_after_another(std::span<const Cell> cells) {
  std::vector<Line> lines;
  std::optional<size_t> open_line;  // that of the last cell, if it has no other
  for (const Cell& cell : cells) {
    for (const CellLine& part : cell) {
      if (part.line == open_line) {
        append(lines.back(), part.fragments);
      } else {
        lines.push_back(part.fragments);
      }
      open_line.reset();
    }
    if (cell.size() == 1) open_line = cell.front().line;
  }
  return lines;
}

// The lines of a row cell by cell, or nothing if they are better read across. `next` is the line
// below, if there is one. `contents_end` notes where a list of contents ends, for later calls with
// some of its lines: there, a line without a number may well begin the next entry.
std::vector<Line> read_cells(std::span<const TextBand> lines, const TextBand* next,
                             std::span<const double> boundaries, const TextBand*& contents_end) {
  std::vector<Cell> cells = split_into_cells(lines, boundaries);
  for (size_t i = 1; i < cells.size(); ++i) {
    if (!has_partner(cells[i], std::span(cells).first(i))) continue;
    // Two figures may as well belong to a label of two lines and to the next label.
    if (cells[i].size() > 2 && are_page_numbers(cells[i])) {
      contents_end = std::max(contents_end, lines.data() + lines.size());
    }
    return {};
  }
  std::erase_if(cells, [](const Cell& cell) { return cell.empty(); });

  std::vector<Text> texts(cells.size());
  Text row;
  for (size_t i = 0; i < cells.size(); ++i) {
    for (const CellLine& part : cells[i]) texts[i].add_line(part.fragments);
    row.add(texts[i]);
  }
  const bool has_cell_of_several_lines = row.lines > cells.size();
  if (!has_cell_of_several_lines || !are_drawn_one_by_one(texts)) return {};
  const auto label = lines.size() <= kLongestLabel ? find_label_of_figures(cells) : std::nullopt;
  if (label) {
    const bool is_in_contents = next != nullptr && next < contents_end;
    const bool is_one_label =
        (!is_in_contents && is_drawn_as_row(row, texts[*label], texts[*label + 1])) ||
        (next != nullptr ? is_set_apart(cells[*label], lines, *next)
                         : are_centred_figures(cells[*label + 1], cells[*label]));
    if (!is_one_label) return {};
    return {as_one_line(cells)};
  }
  if (!is_text(row.letters, row.lines)) return {};
  return one_after_another(cells);
}

// Whether these are the cells of one row, although they are not centred, and every line ends with
// its cell. Code goes on in the next, and in forms and below headings a line has figures of its
// own.
bool are_cells_of_row(std::span<const Cell> cells) {
  const auto height = [](const Cell& cell) { return cell.back().line - cell.front().line; };
  const Cell& longest = *std::ranges::max_element(cells, {}, height);
  const auto is_above = [](const Cell& upper, const Cell& lower) {
    return upper.back().fragments[0].is_line_above(lower.front().fragments[0]);
  };
  const auto has_equal_print = [](const Cell& cell) {
    const auto size = [](const CellLine& line) { return line.fragments[0].font_size; };
    const auto [small, large] = std::ranges::minmax(cell | std::views::transform(size));
    return small >= 0.9 * large;
  };
  const auto belongs = [&](const Cell& cell) {
    return !is_above(cell, longest) && !is_above(longest, cell) && has_equal_print(cell);
  };
  const auto runs_on = [](const Cell& cell, const Cell& next) {
    const Fragment& end = cell.back().fragments.back();
    return cell.size() > 1 && cell.back().line == next.front().line &&
           next.front().fragments[0].x - end.right() < end.font_size;
  };
  const Cell& first = cells[0];
  const auto has_figures_for_last_line = [&](const Cell& cell) {
    return std::ranges::any_of(cell, [&](const CellLine& part) {
      return part.line == first.back().line && is_figure(part.fragments);
    });
  };
  return longest.size() > 1 && std::ranges::all_of(cells, belongs) &&
         std::ranges::adjacent_find(cells, runs_on) == cells.end() &&
         (first.size() == 1 || std::ranges::none_of(cells.subspan(1), has_figures_for_last_line));
}

// Whether the lines could be cells of one row, although one stands lower.
bool stand_beside_each_other(const TextBand& row, const TextBand& line, double font_size) {
  return row.y - line.y < kClosestLines * font_size && !is_blank(row.spans) &&
         !is_blank(line.spans) && std::ranges::all_of(line.spans, [&](const Fragment& fragment) {
           const auto next =
               std::ranges::lower_bound(row.spans, fragment.x, ascending, &Fragment::x);
           return (next == row.spans.end() || fragment.right() + font_size < next->x) &&
                  (next == row.spans.begin() || next[-1].right() + font_size < fragment.x);
         });
}

// The cells of a row may be centred, so that one line stands beside the middle of two. It is read
// with the upper. No row takes in a second line, since thousands of them can be that close.
void join_centred_cells(std::vector<TextBand>& bands, double font_size) {
  auto row = bands.begin();
  for (auto line = bands.begin(); line != bands.end(); ++row) {
    if (row != line) *row = std::move(*line);
    if (++line == bands.end() || !stand_beside_each_other(*row, *line, font_size)) continue;
    const auto size = std::ssize(row->spans);
    row->spans.insert(row->spans.end(), line->spans.begin(), line->spans.end());
    std::ranges::inplace_merge(row->spans, row->spans.begin() + size, ascending, &Fragment::x);
    ++line;
  }
  bands.erase(row, bands.end());
}

}  // namespace

void band_based_blocks(Fragments region, double median_font_size, std::vector<Line>& out) {
  std::vector<TextBand> bands = group_spans_into_bands(region);
  join_centred_cells(bands, median_font_size);
  size_t examined = 0;
  const TextBand* contents_end = bands.data();
  for (size_t start = 0; start < bands.size();) {
    Row row(median_font_size);
    size_t end = start;
    while (end < bands.size() && row.add(std::span(bands).subspan(end))) ++end;

    std::vector<Line> cells;
    for (; end > start + 1; --end) {
      examined += end - start;
      const TextBand* next = end < bands.size() ? &bands[end] : nullptr;
      cells = read_cells({&bands[start], end - start}, next, row.boundaries(), contents_end);
      if (!cells.empty() || examined > kRescanBudget) break;
    }
    if (cells.empty()) {
      end = std::max(end, start + 1);
      for (; start < end; ++start) cells.push_back(std::move(bands[start].spans));
    }
    std::ranges::move(cells, std::back_inserter(out));
    start = end;
  }
}

std::vector<Line> read_ruled_cells(std::span<const CellBands> row, bool is_centred) {
  // Lines can stand between those of another cell.
  std::vector<double> heights;
  for (const CellBands& bands : row) {
    std::ranges::transform(bands, std::back_inserter(heights), &TextBand::y);
  }
  std::ranges::sort(heights, descending);
  const double tolerance = 0.4 * row[0][0].spans[0].font_size;
  const auto are_one = [&](double upper, double lower) { return upper - lower < tolerance; };
  heights.erase(std::ranges::unique(heights, are_one).begin(), heights.end());

  std::vector<Cell> cells;
  std::vector<Text> texts;
  size_t letters = 0;
  size_t lines = 0;
  for (const CellBands& bands : row) {
    Cell& cell = cells.emplace_back();
    Text& text = texts.emplace_back();
    for (const TextBand& band : bands) {
      const auto below = std::ranges::upper_bound(heights, band.y, descending);
      cell.push_back({static_cast<size_t>(below - heights.begin()), band.spans});
      text.add_line(band.spans);
    }
    letters += text.letters;
    lines += text.lines;
  }
  if (!is_centred && !are_cells_of_row(cells)) return {};
  if (std::ranges::adjacent_find(cells, are_paired) != cells.end()) return {};
  if (!are_drawn_one_by_one(texts)) return {};
  const auto label = find_label_of_figures(cells);
  if (label && (is_centred || cells[*label].size() <= kLongestLabel)) return {as_one_line(cells)};
  return is_text(letters, lines) ? one_after_another(cells) : std::vector<Line>{};
}

}  // namespace pdf_engine::text
