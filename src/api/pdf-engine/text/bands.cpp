#include "api/pdf-engine/text/bands.h"

#include <algorithm>
#include <utility>

#include "base/support/unicode.h"

namespace pdf_engine::text {
namespace {

bool coincide(const Fragment& first, const Fragment& second) {
  const double overlap = std::fmin(first.right(), second.right()) - std::fmax(first.x, second.x);
  const double narrower = std::fmin(first.effective_width(), second.effective_width());
  return overlap / std::fmax(narrower, 1) >= 0.85 && first.shares_baseline(second);
}

bool one_starts_the_other(std::string_view a, std::string_view b) {
  return !a.empty() && !b.empty() && (a.starts_with(b) || b.starts_with(a));
}

void absorb(Fragment& kept, const Fragment& copy) {
  const double right = std::fmax(kept.right(), copy.right());
  if (copy.characters > kept.characters ||
      (copy.characters == kept.characters && copy.width > kept.width)) {
    kept.text = copy.text;
    kept.characters = copy.characters;
    kept.letters = copy.letters;
  }
  kept.x = std::fmin(kept.x, copy.x);
  kept.y = (kept.y + copy.y) / 2;
  kept.width = std::fmax(std::fmax(kept.width, copy.width), right - kept.x);
  kept.height = std::fmax(kept.height, copy.height);
  kept.font_size = std::fmax(kept.font_size, copy.font_size);
}

void order_and_merge(Line& line) {
  if (!std::ranges::is_sorted(line, ascending, &Fragment::x)) {
    std::ranges::stable_sort(line, ascending, &Fragment::x);
  }
  auto last = line.begin();
  // Trimmed once, however many copies are printed over it.
  std::string_view last_text = support::trim(last->text);
  for (auto next = last + 1; next != line.end(); ++next) {
    const std::string_view text = support::trim(next->text);
    if (coincide(*last, *next) && one_starts_the_other(last_text, text)) {
      absorb(*last, *next);
    } else {
      *++last = *next;
    }
    if (last->text.data() == next->text.data()) last_text = text;
  }
  line.erase(last + 1, line.end());
}

// Assigns each fragment, from the top down, to the oldest band that is near enough.
class BandBuilder {
 public:
  void add(const Fragment& fragment, double tolerance) {
    const auto match = std::ranges::partition_point(
        open_, [&](size_t band) { return !(bands_[band].y - fragment.y <= tolerance); });
    if (match == open_.end()) {
      if (std::isfinite(fragment.y)) open_.push_back(bands_.size());
      bands_.push_back({{fragment}, fragment.y});
      return;
    }
    TextBand& band = bands_[*match];
    const auto count = static_cast<double>(band.spans.size());
    band.y = (band.y * count + fragment.y) / (count + 1);
    band.spans.push_back(fragment);
    // Once a band has sunk below younger ones, it wins whenever they would match.
    open_.erase(match + 1, std::find_if(match + 1, open_.end(), [&](size_t younger) {
                  return bands_[younger].y < band.y;
                }));
  }

  std::vector<TextBand> finish() && { return std::move(bands_); }

 private:
  std::vector<TextBand> bands_;
  std::vector<size_t> open_;  // the bands that can still grow, each lower than the one before
};

// Codes such as "x2764" are none, but a dash stands for one in an empty cell.
bool is_figure(Fragments cell) {
  size_t digits = 0;
  size_t letters = 0;
  for (const Fragment& fragment : cell) {
    bool follows_letter = false;
    for (const char c : fragment.text) {
      const bool is_digit = c >= '0' && c <= '9';
      if (!is_digit) follows_letter = (c | 0x20) >= 'a' && (c | 0x20) <= 'z';
      digits += is_digit && !follows_letter;
    }
    letters += fragment.letters;
  }
  if (digits + letters > 0) return digits >= letters;
  return std::ranges::any_of(cell, [](const Fragment& fragment) {
    return fragment.text.find('-') != fragment.text.npos ||
           fragment.text.find("–") != fragment.text.npos;
  });
}

bool is_label(Fragments cell) {
  const std::string_view text = support::trim(cell.back().text);
  // Hebrew is still in the order in which it is seen.
  return text.ends_with(':') || text.starts_with(':') || text.ends_with("\uFF1A");
}

}  // namespace

std::vector<Extent> TextBand::gaps() const {
  std::vector<Extent> gaps;
  double covered = spans.front().right();
  for (const Fragment& fragment : Fragments(spans).subspan(1)) {
    if (fragment.x > covered) gaps.push_back({covered, fragment.x});
    covered = std::fmax(covered, fragment.right());
  }
  return gaps;
}

void TextBand::split_by_boundaries(std::span<const double> boundaries,
                                   std::vector<Line>& cells) const {
  for (Line& cell : cells) cell.clear();
  cells.resize(boundaries.size() + 1);
  for (const Fragment& fragment : spans) {
    // NaN belongs to the last.
    const auto next = std::ranges::upper_bound(boundaries, fragment.centre());
    cells[next - boundaries.begin()].push_back(fragment);
  }
}

bool is_pair(Fragments left, Fragments right) {
  const double font_size = std::fmin(left.back().font_size, right.front().font_size);
  return std::abs(left.back().y - right.front().y) <= 0.28 * font_size &&
         (is_figure(right) || (is_label(left) && !is_label(right)));
}

bool reads_in_rows(std::span<const TextBand> bands, double gutter) {
  std::vector<std::pair<const TextSpan*, bool>> drawn;  // and whether it is on the right
  size_t lines[2] = {};
  size_t stretches = 0;  // of lines that start on the same side
  bool started_left = false;
  size_t letters = 0;
  size_t rows = 0;
  size_t shared_rows = 0;
  size_t table_rows = 0;
  double top = 0;
  double bottom = 0;
  double font_size = 0;
  for (const TextBand& band : bands) {
    const auto is_left = [&](const Fragment& fragment) { return fragment.centre() < gutter; };
    const auto middle = std::ranges::partition_point(band.spans, is_left);
    const Fragments left(band.spans.begin(), middle);
    const Fragments right(middle, band.spans.end());
    for (const Fragment& fragment : band.spans) {
      drawn.emplace_back(fragment.span, &fragment >= right.data());
      letters += fragment.letters;
      font_size = std::max(font_size, fragment.font_size);
    }
    lines[0] += !left.empty();
    lines[1] += !right.empty();
    stretches += stretches == 0 || left.empty() == started_left;
    started_left = !left.empty();
    if (!left.empty() && !right.empty()) {
      ++shared_rows;
      table_rows += is_pair(left, right);
    }
    if (is_blank(band.spans)) continue;
    if (rows++ == 0) top = band.y;
    bottom = band.y;
  }
  const size_t fewest = std::min(lines[0], lines[1]);
  if (fewest < 2 || 2 * table_rows > shared_rows) return true;
  const bool is_one_above_the_other = shared_rows == 0 && stretches == 2;
  if (is_one_above_the_other) return true;
  // Figures, signs and single letters, as along a chart, are no text.
  if (letters < 2 * (lines[0] + lines[1])) return true;
  // So far apart are the fields of a form.
  if (top - bottom > 2.5 * font_size * static_cast<double>(rows - 1)) return true;

  // Spans are stored as they were drawn.
  std::ranges::sort(drawn);
  size_t returns = 0;
  for (size_t i = 1; i < drawn.size(); ++i) returns += drawn[i].second < drawn[i - 1].second;
  // A cell may have a few lines, and a long column an inset or two.
  return 5 * returns > fewest;
}

void sort_in_page_order(std::span<Fragment> fragments) {
  std::ranges::stable_sort(fragments, [](const Fragment& a, const Fragment& b) {
    return descending(a.y, b.y) || (!descending(b.y, a.y) && ascending(a.x, b.x));
  });
}

std::vector<TextBand> group_spans_into_bands(Fragments fragments) {
  BandBuilder builder;
  for (const Fragment& fragment : fragments) {
    // The lines of small print are closer than the baselines within other lines can be.
    builder.add(fragment, std::fmax(std::fmin(0.9 * fragment.font_size, 5), 0.3 * fragment.height));
  }
  std::vector<TextBand> bands = std::move(builder).finish();
  for (TextBand& band : bands) order_and_merge(band.spans);
  std::ranges::stable_sort(bands, descending, &TextBand::y);
  return bands;
}

}  // namespace pdf_engine::text
