#include "api/pdf-engine/text/columns.h"

#include <algorithm>
#include <array>
#include <functional>
#include <utility>

#include "api/pdf-engine/text/rows.h"
#include "base/support/ascii.h"

namespace pdf_engine::text {
namespace {

// Lines that start this close to each other are aligned.
constexpr double kAlignment = 2;
// Fewer lines on one side do not make a column, or a note beside running text.
constexpr size_t kFewestLines = 4;
constexpr size_t kFewestNoteLines = 2;
// On average. Lists and figures have fewer letters to a line.
constexpr size_t kFewestLetters = 8;
// How many edges are tried on one region, which bounds the time.
constexpr size_t kMostEdges = 8;

// Where many fragments start, the most frequent first.
std::vector<double> left_edges(Fragments region) {
  std::vector<double> starts;
  starts.reserve(region.size());
  for (const Fragment& fragment : region) {
    if (std::isfinite(fragment.x)) starts.push_back(fragment.x);
  }
  std::ranges::sort(starts);

  std::vector<std::pair<size_t, double>> edges;
  for (std::span<const double> rest = starts; !rest.empty();) {
    const double x = rest.front();
    const size_t lines = std::ranges::upper_bound(rest, x + kAlignment) - rest.begin();
    if (lines >= kFewestNoteLines && x > starts.front()) edges.emplace_back(lines, x);
    rest = rest.subspan(lines);
  }
  std::ranges::sort(edges, std::greater());
  if (edges.size() > kMostEdges) edges.resize(kMostEdges);

  std::vector<double> result;
  result.reserve(edges.size());
  for (const auto& [lines, x] : edges) result.push_back(x);
  return result;
}

// Adds, for each edge, where the leftmost of the texts starts that begin a little before it and
// have their right ends in a stretch, given as seen from the edge.
void add_starts_before_edges(Fragments region, double median_font_size, Extent ends,
                             std::vector<double>& edges) {
  for (size_t i = 0, count = edges.size(); i < count; ++i) {
    const double edge = edges[i];
    double start = edge;
    for (const Fragment& fragment : region) {
      if (fragment.x > edge - 3 * median_font_size && fragment.right() < edge + ends.right &&
          fragment.right() > edge + ends.left) {
        start = std::fmin(start, fragment.x);
      }
    }
    if (std::ranges::find(edges, start) == edges.end()) edges.push_back(start);
  }
}

// What stands on one side of a gutter.
struct Side {
  Side() = default;
  explicit Side(Fragments line) : fragments(line.size()) {
    if (line.empty()) return;
    first = last = line.front().span;
    double end = -INFINITY;
    for (const Fragment& fragment : line) {
      letters += fragment.letters;
      pieces += fragment.x - end > fragment.font_size;
      end = fragment.right();
      first = std::min(first, fragment.span);
      last = std::max(last, fragment.span);
    }
    lines = letters > 0;
    if (lines == 0) pieces = 0;
    longest = letters;
  }

  void append(const Side& next) {
    lines += next.lines;
    pieces += next.pieces;
    letters += next.letters;
    longest = std::max(longest, next.longest);
    fragments += next.fragments;
    if (first == nullptr || (next.first != nullptr && next.first < first)) first = next.first;
    last = std::max(last, next.last);
  }

  // Whether little else was drawn between its parts.
  bool is_drawn_at_once() const {
    return static_cast<double>(last - first) < 1.25 * static_cast<double>(fragments);
  }
  bool has_words() const { return letters >= kFewestLetters * lines; }
  // Long lines of much the same length, unlike the cells of a table.
  bool is_running_text() const {
    return letters >= 22 * pieces && 10 * letters >= 6 * longest * lines;
  }

  size_t lines = 0;   // with letters
  size_t pieces = 0;  // of these, where columns or cells part them
  size_t letters = 0;
  size_t longest = 0;
  size_t fragments = 0;
  // Spans are stored as they were drawn.
  const TextSpan* first = nullptr;
  const TextSpan* last = nullptr;
};

// Whether it can be the mark of a list that hangs into the gutter.
bool is_mark_before(const Fragment& fragment, double edge) {
  return fragment.characters == 1 && fragment.letters == 0 &&
         !support::is_ascii_digit(fragment.text.front()) &&
         edge - fragment.x < 1.5 * fragment.font_size;
}

bool is_percentage(const Fragment& fragment) {
  return fragment.letters == 0 && fragment.text.find('%') != fragment.text.npos;
}

// Consecutive bands, and how they lie about the strip on the left of an edge.
class Block {
 public:
  Block(const TextBand& band, double edge, double narrowest_gutter)
      : bands_(&band, 1), edge_(edge), start_(edge) {
    const auto is_on_left = [&](const Fragment& fragment) {
      return fragment.x < edge - narrowest_gutter / 2;
    };
    // Only a blank parts the words of a line.
    const auto goes_on_after = [](double end, const Fragment& fragment) {
      return fragment.x - end < 0.35 * fragment.font_size;
    };
    const auto end = band.spans.end();
    auto right = band.spans.begin();
    double before_last = covered_;
    for (; right != end && is_on_left(*right); ++right) {
      before_last = covered_;
      covered_ = std::fmax(covered_, right->right());
    }
    if (right != band.spans.begin() && right != end && is_mark_before(right[-1], edge) &&
        !goes_on_after(before_last, right[-1])) {
      --right;
      start_ = right->x;
      covered_ = before_last;
    }
    crosses_ =
        (right != end && goes_on_after(covered_, *right)) || covered_ > edge + narrowest_gutter;
    if (crosses_) return;
    if (covered_ > edge - narrowest_gutter) {
      covered_ = -INFINITY;
      long_lines_ = 1;
    }
    // It belongs to the text on its left, so this line does not speak for the gutter.
    if (right != end && is_percentage(*right)) return;
    left_ = Side({band.spans.begin(), right});
    right_ = Side({right, band.spans.end()});
  }

  void append(const Block& next) {
    bands_ = {bands_.data(), bands_.size() + next.bands_.size()};
    covered_ = std::fmax(covered_, next.covered_);
    start_ = std::fmin(start_, next.start_);
    long_lines_ += next.long_lines_;
    left_.append(next.left_);
    right_.append(next.right_);
  }

  bool crosses_gutter() const { return crosses_; }
  // Typesetters let a line stick out now and then.
  bool has_columns() const {
    if (!left_.has_words() || !right_.has_words() || 10 * long_lines_ > left_.lines) return false;
    const size_t lines = std::min(left_.lines, right_.lines);
    const int texts = left_.is_running_text() + right_.is_running_text();
    return (texts == 2 && lines >= kFewestLines &&
            (are_drawn_in_order() || (stand_side_by_side(bands_, edge_) && !is_widely_spaced()))) ||
           (lines >= (texts > 0 ? kFewestNoteLines : kFewestLines) &&
            !reads_in_rows(bands_, edge_));
  }

  // Whether both columns were drawn, one after the other, and nothing juts into the gutter.
  bool are_drawn_in_order() const {
    return long_lines_ == 0 && left_.is_drawn_at_once() && right_.is_drawn_at_once() &&
           left_.last < right_.first;
  }

  // Whether its columns are plain enough for an edge at which few lines of the right one start.
  bool has_indented_column() const {
    const auto starts_at_edge = [&](const TextBand& band) {
      return std::ranges::count(band.spans, edge_, &Fragment::x) > 0;
    };
    return std::min(left_.lines, right_.lines) > kFewestLines && are_drawn_in_order() &&
           std::ranges::any_of(bands_, starts_at_edge);
  }

  // Whether most lines are as far apart as the rows of a table, and few of those go on with the
  // cell above. Such a cell was drawn with all its lines before the one beside it.
  bool is_widely_spaced() const {
    size_t lines = 0;
    size_t far_lines = 0;
    size_t further_lines = 0;
    const TextBand* last = nullptr;
    for (const TextBand& band : bands_) {
      if (is_blank(band.spans)) continue;
      const double step = last != nullptr ? last->y - band.y : INFINITY;
      const double font_size = band.spans.front().font_size;
      ++lines;
      far_lines += step > 1.8 * font_size;
      // Browsers put baselines on whole pixels, so that lines at 1.8 can be a little closer.
      further_lines += last != nullptr && step > 1.7 * font_size &&
                       band.spans.front().span < last->spans.back().span;
      last = &band;
    }
    return 2 * far_lines > lines && 4 * further_lines < lines;
  }

  // Whether it can be a page's foot: no running text, and on one side only.
  bool is_foot() const {
    return (left_.fragments == 0 || right_.fragments == 0) &&
           (bands_.size() == 1 || !left_.is_running_text() || !right_.is_running_text());
  }

  std::span<const TextBand> bands() const { return bands_; }
  double gutter_centre() const { return (covered_ + start_) / 2; }
  auto rank() const { return std::pair(left_.letters + right_.letters, edge_ - covered_); }

 private:
  std::span<const TextBand> bands_;
  double edge_;
  double covered_ = -INFINITY;  // the right end of the text on the left
  double start_;                // the left end of that on the right, with its marks
  bool crosses_ = false;
  size_t long_lines_ = 0;  // those that reach into the gutter
  Side left_;
  Side right_;
};

Block joined(std::span<const Block> run) {
  Block whole = run.front();
  for (const Block& next : run.subspan(1)) whole.append(next);
  return whole;
}

// The columns in a run of blocks that no line across the gutter parts. What stands above or below
// them, such as a running head, may lie beside the gutter by chance.
std::optional<Block> find_columns(std::span<const Block> run) {
  size_t first = 0;
  size_t last = run.size();
  while (first < last && !run[first].has_columns()) ++first;
  while (first < last && !run[last - 1].has_columns()) --last;
  if (first == last) {
    // Widely spaced lines are columns only together.
    const auto is_line = [](const Block& block) { return block.bands().size() == 1; };
    first = 0;
    last = run.size();
    if (first < last && is_line(run[first])) ++first;
    if (first < last && is_line(run[last - 1])) --last;
    if (last - first < 2) return std::nullopt;
  }
  // Each row of a table with long texts looks like columns by itself.
  Block whole = joined(run.subspan(first, last - first));
  if (!whole.has_columns()) return std::nullopt;

  // With them goes what was drawn with them: formulas, pictures, and the end of a longer column.
  const auto take_in = [&](const Block& upper, const Block& lower) {
    const Block both = joined(std::array{upper, lower});
    if (!both.are_drawn_in_order()) return false;
    whole = both;
    return true;
  };
  size_t bottom = run.size();
  while (bottom > last && run[bottom - 1].is_foot()) --bottom;
  while (first > 0 && take_in(run[first - 1], whole)) --first;
  while (last < bottom && take_in(whole, run[last])) ++last;
  return whole;
}

// The columns on both sides of an edge, one block for each run of lines that leave the gutter free.
std::vector<Block> columns_beside(double edge, std::span<const TextBand> bands, double narrowest,
                                  double least_blank) {
  std::vector<Block> columns;
  std::vector<Block> run;
  const auto end_run = [&] {
    if (const auto found = find_columns(run)) columns.push_back(*found);
    run.clear();
  };
  for (const TextBand& band : bands) {
    const Block line(band, edge, narrowest);
    if (line.crosses_gutter()) {
      end_run();
    } else if (run.empty() || run.back().bands().back().y - band.y >= least_blank) {
      run.push_back(line);
    } else {
      run.back().append(line);
    }
  }
  end_run();
  return columns;
}

}  // namespace

std::optional<Gutter> find_gutter(Fragments region, double median_font_size, double least_blank) {
  if (region.size() < kFewestLines + kFewestNoteLines) return std::nullopt;
  const double narrowest = 0.6 * median_font_size;
  std::vector<double> edges = left_edges(region);
  // Most are indents, or words within lines, and have little on their left that ends there.
  std::erase_if(edges, [&](double edge) {
    size_t lines = 0;
    size_t letters = 0;
    for (const Fragment& fragment : region) {
      const bool ends_there = !(fragment.right() > edge + narrowest);
      if (!ends_there || fragment.x >= edge - narrowest / 2) continue;
      lines += fragment.letters > 0;
      letters += fragment.letters;
      if (lines >= kFewestNoteLines && letters >= kFewestLetters * kFewestNoteLines) return false;
    }
    return true;
  });
  if (edges.empty()) return std::nullopt;
  // The labels of lists that are indented to an edge. There may be few of them.
  add_starts_before_edges(region, median_font_size, {-1.5 * median_font_size, 0}, edges);
  // The lines of a column in which most are indented.
  const size_t first_margin = edges.size();
  add_starts_before_edges(region, median_font_size, {5 * median_font_size, INFINITY}, edges);

  const std::vector<TextBand> bands = group_spans_into_bands(region);
  std::optional<Block> best;
  for (size_t i = 0; i < edges.size(); ++i) {
    for (const Block& found : columns_beside(edges[i], bands, narrowest, least_blank)) {
      if (i >= first_margin && !found.has_indented_column()) continue;
      if (!best || found.rank() > best->rank()) best = found;
    }
  }
  if (!best) return std::nullopt;

  const TextBand* const first = &best->bands().front();
  const TextBand* const last = &best->bands().back();
  return Gutter{.x = best->gutter_centre(),
                .top = first == &bands.front() ? INFINITY : (first[-1].y + first->y) / 2,
                .bottom = last == &bands.back() ? -INFINITY : (last->y + last[1].y) / 2};
}

}  // namespace pdf_engine::text
