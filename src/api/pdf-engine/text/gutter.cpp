#include "api/pdf-engine/text/gutter.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "api/pdf-engine/text/bands.h"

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

// Adds where the labels of lists stand that are indented to an edge. There may be few of them.
void add_label_edges(Fragments region, double median_font_size, std::vector<double>& edges) {
  for (size_t i = 0, count = edges.size(); i < count; ++i) {
    const double edge = edges[i];
    double label = edge;
    for (const Fragment& fragment : region) {
      if (fragment.x > edge - 3 * median_font_size && fragment.right() < edge &&
          fragment.right() > edge - 1.5 * median_font_size) {
        label = std::fmin(label, fragment.x);
      }
    }
    if (label < edge - kAlignment) edges.push_back(label);
  }
}

// What stands on one side of a gutter.
struct Side {
  void add_line(size_t line_letters, size_t line_pieces = 1) {
    if (line_letters == 0) return;
    ++lines;
    pieces += line_pieces;
    letters += line_letters;
    longest = std::max(longest, line_letters);
  }
  void append(const Side& next) {
    lines += next.lines;
    letters += next.letters;
    longest = std::max(longest, next.longest);
    pieces += next.pieces;
  }

  bool has_words() const { return letters >= kFewestLetters * lines; }
  // Long lines of much the same length, unlike the cells of a table.
  bool is_running_text() const {
    return letters >= 22 * pieces && 10 * letters >= 6 * longest * lines;
  }

  size_t lines = 0;
  size_t letters = 0;
  size_t longest = 0;
  size_t pieces = 0;  // of lines, where columns or cells part them
};

// Consecutive bands, and how they lie about the strip on the left of an edge.
class Block {
 public:
  Block(const TextBand& band, double edge, double narrowest_gutter)
      : bands_(&band, 1), edge_(edge) {
    const auto is_on_left = [&](const Fragment& fragment) {
      return fragment.x < edge - narrowest_gutter / 2;
    };
    auto right = band.spans.begin();
    for (; right != band.spans.end() && is_on_left(*right); ++right) {
      covered_ = std::fmax(covered_, right->right());
    }
    // Only a blank parts the words of a line.
    const bool goes_on = right != band.spans.end() && right->x - covered_ < 0.35 * right->font_size;
    crosses_ = goes_on || covered_ > edge + narrowest_gutter;
    if (crosses_) return;
    if (covered_ > edge - narrowest_gutter) {
      covered_ = -INFINITY;
      long_lines_ = 1;
    }

    size_t letters[2] = {};
    size_t pieces[2] = {};
    double ends[2] = {-INFINITY, -INFINITY};
    for (const Fragment& fragment : band.spans) {
      const bool side = is_on_left(fragment);
      letters[side] += fragment.letters;
      pieces[side] += fragment.x - ends[side] > fragment.font_size;
      ends[side] = fragment.right();
    }
    left_.add_line(letters[true], pieces[true]);
    right_.add_line(letters[false], pieces[false]);
  }

  void append(const Block& next) {
    bands_ = {bands_.data(), bands_.size() + next.bands_.size()};
    covered_ = std::fmax(covered_, next.covered_);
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
    return (texts == 2 && lines >= kFewestLines) ||
           (lines >= (texts > 0 ? kFewestNoteLines : kFewestLines) &&
            !reads_in_rows(bands_, edge_));
  }

  // Whether it can be where columns of unequal length end.
  bool ends_columns() const {
    const auto is_text = [](const Side& side) { return side.lines == 0 || side.is_running_text(); };
    return bands_.size() >= 2 && long_lines_ == 0 && is_text(left_) && is_text(right_);
  }

  std::span<const TextBand> bands() const { return bands_; }
  double gutter_centre() const { return (edge_ + covered_) / 2; }
  auto rank() const { return std::pair(left_.letters + right_.letters, edge_ - covered_); }

 private:
  std::span<const TextBand> bands_;
  double edge_;
  double covered_ = -INFINITY;  // the right end of the text on the left
  bool crosses_ = false;
  size_t long_lines_ = 0;  // those that reach into the gutter
  Side left_;
  Side right_;
};

struct Columns {
  Block core;
  Block whole;  // with the end of a column that is longer than the other
};

Block joined(std::span<const Block> run) {
  Block whole = run.front();
  for (const Block& next : run.subspan(1)) whole.append(next);
  return whole;
}

// The columns in a run of blocks that no line across the gutter parts. What stands above or below
// them, such as a running head, may lie beside the gutter by chance.
std::optional<Columns> find_columns(std::span<const Block> run) {
  size_t first = 0;
  size_t last = run.size();
  while (first < last && !run[first].has_columns()) ++first;
  while (first < last && !run[last - 1].has_columns()) --last;
  if (first < last) {
    // What has columns of its own is left for later.
    size_t top = first;
    if (first > 0 && !joined(run.first(first)).has_columns()) {
      for (top = 0; top < first && !run[top].ends_columns();) ++top;
    }
    size_t bottom = last;
    if (last < run.size() && !joined(run.subspan(last)).has_columns()) {
      for (bottom = run.size(); bottom > last && !run[bottom - 1].ends_columns();) --bottom;
    }
    // Each row of a table with long texts looks like columns by itself.
    const Block core = joined(run.subspan(first, last - first));
    if (!core.has_columns()) return std::nullopt;
    return Columns{core, joined(run.subspan(top, bottom - top))};
  }
  const auto is_line = [](const Block& block) { return block.bands().size() == 1; };
  if (!run.empty() && is_line(run.front())) run = run.subspan(1);
  if (!run.empty() && is_line(run.back())) run = run.first(run.size() - 1);
  if (run.size() < 2) return std::nullopt;
  const Block whole = joined(run);
  return whole.has_columns() ? std::optional(Columns{whole, whole}) : std::nullopt;
}

}  // namespace

std::optional<Gutter> find_gutter(Fragments region, double median_font_size, double least_blank) {
  if (region.size() < kFewestLines + kFewestNoteLines) return std::nullopt;
  const double narrowest = 0.6 * median_font_size;
  std::vector<double> edges = left_edges(region);
  // Most are indents, or words within lines, and have little on their left that ends there.
  std::erase_if(edges, [&](double edge) {
    Side left;
    for (const Fragment& fragment : region) {
      const bool ends_there = !(fragment.right() > edge + narrowest);
      if (ends_there && fragment.x < edge - narrowest / 2) left.add_line(fragment.letters);
    }
    return left.lines < kFewestNoteLines || left.letters < kFewestLetters * kFewestNoteLines;
  });
  if (edges.empty()) return std::nullopt;
  add_label_edges(region, median_font_size, edges);
  const std::vector<TextBand> bands = group_spans_into_bands(region);

  std::optional<Columns> best;
  std::vector<Block> run;
  const auto end_run = [&] {
    const auto found = find_columns(run);
    if (found && (!best || found->core.rank() > best->core.rank())) best = found;
    run.clear();
  };
  for (const double edge : edges) {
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
  }
  if (!best) return std::nullopt;

  const Block& columns = best->whole;
  const TextBand* const first = &columns.bands().front();
  const TextBand* const last = &columns.bands().back();
  return Gutter{.x = columns.gutter_centre(),
                .top = first == &bands.front() ? INFINITY : (first[-1].y + first->y) / 2,
                .bottom = last == &bands.back() ? -INFINITY : (last->y + last[1].y) / 2};
}

}  // namespace pdf_engine::text
