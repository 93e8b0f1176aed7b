#include "api/pdf-engine/text/columns.h"

#include <algorithm>

namespace pdf_engine::text {
namespace {

// The rows of a rejected run are tried again, each as the start of another, which is quadratic in
// a long table. Past this many fragments examined, a rejected run is passed over whole.
constexpr size_t kRescanBudget = 1 << 10;

// What a row leaves free, from the left margin to the right, or nothing if no gap between its
// fragments is wide enough to part cells.
std::vector<Extent> free_space(const TextBand& row, double font_size) {
  std::vector<Extent> space = row.gaps();
  std::erase_if(space, [&](const Extent& gap) { return !(gap.width() >= font_size); });
  if (space.empty()) return space;
  const Extent text = horizontal_extent(row.spans);
  space.insert(space.begin(), {-INFINITY, text.left});
  space.push_back({text.right, INFINITY});
  return space;
}

// Narrows the gutters to what another row leaves free too. Fails if that closes one.
bool narrow(std::vector<Extent>& gutters, std::span<const Extent> space, double font_size) {
  return std::ranges::all_of(gutters, [&](Extent& gutter) {
    Extent widest{0, 0};
    for (const Extent& gap : space) {
      const Extent common{std::max(gutter.left, gap.left), std::min(gutter.right, gap.right)};
      if (common.width() > widest.width()) widest = common;
    }
    gutter = widest;
    return widest.width() >= 0.5 * font_size;
  });
}

std::vector<double> centres(std::span<const Extent> gutters) {
  std::vector<double> result;
  result.reserve(gutters.size());
  for (const Extent& gutter : gutters) result.push_back((gutter.left + gutter.right) / 2);
  return result;
}

void append_columns(std::span<const TextBand> rows, std::span<const double> boundaries,
                    std::vector<Line>& out) {
  std::vector<std::vector<Line>> cells(rows.size());
  for (size_t i = 0; i < rows.size(); ++i) rows[i].split_by_boundaries(boundaries, cells[i]);
  for (size_t column = 0; column <= boundaries.size(); ++column) {
    for (std::vector<Line>& row : cells) {
      if (!row[column].empty()) out.push_back(std::move(row[column]));
    }
  }
}

// Whether the fragments could be cells beside those of the row.
bool stand_apart(const Line& row, const Line& fragments, double least_gap) {
  return std::ranges::all_of(fragments, [&](const Fragment& fragment) {
    const auto next = std::ranges::lower_bound(row, fragment.x, ascending, &Fragment::x);
    return (next == row.end() || fragment.right() + least_gap < next->x) &&
           (next == row.begin() || next[-1].right() + least_gap < fragment.x);
  });
}

// The cells of a row may be centred, so that one line stands beside the middle of two. It is read
// with the upper.
void join_centred_cells(std::vector<TextBand>& bands, double font_size) {
  if (bands.empty()) return;
  auto row = bands.begin();
  for (auto next = row + 1; next != bands.end(); ++next) {
    // Lines of one text are farther apart.
    if (row->y - next->y < 0.7 * font_size && stand_apart(row->spans, next->spans, font_size) &&
        !is_blank(row->spans) && !is_blank(next->spans)) {
      const auto size = std::ssize(row->spans);
      row->spans.insert(row->spans.end(), next->spans.begin(), next->spans.end());
      std::ranges::inplace_merge(row->spans, row->spans.begin() + size, ascending, &Fragment::x);
    } else if (++row != next) {
      *row = std::move(*next);
    }
  }
  bands.erase(row + 1, bands.end());
}

}  // namespace

void band_based_blocks(Fragments region, double median_font_size, std::vector<Line>& out) {
  std::vector<TextBand> bands = group_spans_into_bands(region);
  join_centred_cells(bands, median_font_size);

  std::vector<std::vector<Extent>> space;
  space.reserve(bands.size());
  for (const TextBand& band : bands) space.push_back(free_space(band, median_font_size));

  std::vector<Line> cells;
  size_t examined = 0;
  for (size_t start = 0; start < bands.size();) {
    // The rows that share their gutters, up to the first that belongs to a table.
    std::vector<double> boundaries;
    size_t end = start;
    if (!space[start].empty()) {
      std::vector<Extent> gutters(space[start].begin() + 1, space[start].end() - 1);
      for (; end < bands.size() && narrow(gutters, space[end], median_font_size); ++end) {
        std::vector<double> narrower = centres(gutters);
        bands[end].split_by_boundaries(narrower, cells);
        if (is_table_row(cells)) break;
        boundaries = std::move(narrower);
        examined += bands[end].spans.size();
      }
    }
    const auto rows = std::span(bands).subspan(start, end - start);
    if (!rows.empty() && !reads_in_rows(rows, boundaries)) {
      append_columns(rows, boundaries, out);
      start = end;
      continue;
    }
    if (rows.empty() || examined <= kRescanBudget) end = start + 1;
    for (; start < end; ++start) out.push_back(std::move(bands[start].spans));
  }
}

}  // namespace pdf_engine::text
