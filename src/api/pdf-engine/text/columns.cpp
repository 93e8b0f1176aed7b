#include "api/pdf-engine/text/columns.h"

#include <algorithm>
#include <optional>

#include "base/support/unicode.h"

namespace pdf_engine::text {
namespace {

constexpr double kWidestGutter = 40;
constexpr double kUsualGutter = 20;

// The rows of a rejected run are tried again, each as the start of another, which is quadratic in
// a long table. Past this many fragments examined, a rejected run is passed over whole.
constexpr size_t kRescanBudget = 1 << 21;

// The middle of the largest relative jump between sorted gaps, where there is a marked one.
std::optional<double> natural_break(std::span<const double> gaps) {
  std::optional<double> split;
  double best_ratio = 1.5;
  for (size_t i = 1; i < gaps.size(); ++i) {
    if (gaps[i - 1] > 0.5 && gaps[i] / gaps[i - 1] > best_ratio) {
      best_ratio = gaps[i] / gaps[i - 1];
      split = (gaps[i - 1] + gaps[i]) / 2;
    }
  }
  return split;
}

// Consecutive bands that agree on where their gutters are.
class ColumnRun {
 public:
  ColumnRun(const TextBand& first, std::vector<double> midpoints, double tolerance)
      : boundaries_(std::move(midpoints)),
        extent_(horizontal_extent(first.spans)),
        tolerance_(tolerance) {}

  bool try_add(const TextBand& band, std::span<const double> midpoints) {
    if (midpoints.empty()) return fits_one_column(band);
    const auto aligned = [&](double a, double b) { return std::abs(a - b) <= tolerance_; };
    if (!std::ranges::equal(boundaries_, midpoints, aligned)) return false;

    for (size_t i = 0; i < boundaries_.size(); ++i) {
      boundaries_[i] = (boundaries_[i] * gap_bands_ + midpoints[i]) / (gap_bands_ + 1);
    }
    const Extent added = horizontal_extent(band.spans);
    extent_ = {std::fmin(extent_.left, added.left), std::fmax(extent_.right, added.right)};
    ++gap_bands_;
    return true;
  }

  // The cells column by column, or nothing if the members look like a table or an accident.
  std::optional<std::vector<Line>> read_as_columns(std::span<const TextBand> members) const {
    if (gap_bands_ < 3 || gap_bands_ / static_cast<double>(members.size()) < 0.8) return {};
    if (reads_in_rows(members, boundaries_)) return {};

    std::vector<std::vector<Line>> columns(boundaries_.size() + 1);
    for (const TextBand& band : members) {
      std::vector<Line> cells = band.split_by_boundaries(boundaries_);
      for (size_t i = 0; i < cells.size(); ++i) {
        if (!cells[i].empty()) columns[i].push_back(std::move(cells[i]));
      }
    }
    std::vector<Line> cells;
    for (std::vector<Line>& column : columns) {
      if (column.empty()) return {};
      std::ranges::move(column, std::back_inserter(cells));
    }
    const auto substantial = std::ranges::count_if(
        cells, [](const Line& cell) { return cell.size() >= 2 || count_characters(cell) >= 8; });
    const double share = static_cast<double>(substantial) / static_cast<double>(cells.size());
    if (cells.size() <= columns.size() || share < 0.35) return {};
    return cells;
  }

 private:
  // A short line without gaps, such as a heading, that stands within one column.
  bool fits_one_column(const TextBand& band) const {
    const size_t column = column_of(band.spans.front(), boundaries_);
    for (const Fragment& fragment : band.spans) {
      const auto next = std::ranges::upper_bound(boundaries_, fragment.x);
      const bool straddles = next != boundaries_.end() && *next < fragment.right();
      if (straddles || column_of(fragment, boundaries_) != column) return false;
    }
    const Extent room{column == 0 ? extent_.left : boundaries_[column - 1],
                      column == boundaries_.size() ? extent_.right : boundaries_[column]};
    return room.width() > 0 && horizontal_extent(band.spans).width() <= 0.8 * room.width();
  }

  std::vector<double> boundaries_;
  Extent extent_;
  double tolerance_;
  double gap_bands_ = 1;  // the members that have gutters of their own
};

bool is_blank(const Fragment& fragment) { return support::trim(fragment.text).empty(); }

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
        !std::ranges::all_of(row->spans, is_blank) && !std::ranges::all_of(next->spans, is_blank)) {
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

double compute_adaptive_column_gap(std::span<const TextBand> bands) {
  std::vector<double> gaps;
  for (const TextBand& band : bands) {
    for (const Extent& gap : band.gaps()) gaps.push_back(gap.width());
  }
  if (gaps.empty()) return kUsualGutter;
  std::ranges::sort(gaps);

  const double median = (gaps[(gaps.size() - 1) / 2] + gaps[gaps.size() / 2]) / 2;
  const double gutter = gaps.front() > kNarrowestGutter ? 0.75 * gaps.front()
                                                        : natural_break(gaps).value_or(3 * median);
  return std::clamp(gutter, kNarrowestGutter, kWidestGutter);
}

void band_based_blocks(Fragments region, double median_font_size, std::vector<Line>& out) {
  std::vector<TextBand> bands = group_spans_into_bands_with_stats(region, median_font_size);
  join_centred_cells(bands, median_font_size);
  const double gutter = compute_adaptive_column_gap(bands);
  const double tolerance = std::clamp(1.5 * gutter, 12.0, 60.0);

  std::vector<std::vector<double>> midpoints;
  midpoints.reserve(bands.size());
  for (const TextBand& band : bands) midpoints.push_back(band.gap_midpoints(gutter));

  size_t examined = 0;
  for (size_t start = 0; start < bands.size();) {
    size_t end = start + 1;
    if (!midpoints[start].empty()) {
      ColumnRun run(bands[start], midpoints[start], tolerance);
      while (end < bands.size() && run.try_add(bands[end], midpoints[end])) {
        examined += bands[end++].spans.size();
      }
      if (auto cells = run.read_as_columns(std::span(bands).subspan(start, end - start))) {
        std::ranges::move(*cells, std::back_inserter(out));
        start = end;
        continue;
      }
      if (examined <= kRescanBudget) end = start + 1;
    }
    for (; start < end; ++start) out.push_back(std::move(bands[start].spans));
  }
}

}  // namespace pdf_engine::text
