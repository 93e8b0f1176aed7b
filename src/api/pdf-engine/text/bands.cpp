#include "api/pdf-engine/text/bands.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <utility>

#include "api/pdf-engine/text/ideographs.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "fonts/font-data/win_ansi.h"

namespace pdf_engine::text {
namespace {

bool coincide(const Fragment& first, const Fragment& second) {
  return first.overlap(second) >= 0.85 && first.shares_baseline(second);
}

// Blanks count least: some producers print a text again without them.
bool is_longer(const Fragment& first, const Fragment& second) {
  const auto size = [](std::string_view text) {
    text = support::trim(text);
    const auto blanks = static_cast<size_t>(std::ranges::count(text, ' '));
    return std::pair(text.size() - blanks, blanks);
  };
  return size(first.text) > size(second.text);
}

// In thousandths of an em, as wide as most fonts have it.
uint32_t usual_width(char32_t c) {
  static const auto& kWidths = font_data::ascii_widths(font_data::StandardFont::Helvetica);
  if (c < kWidths.size()) return kWidths[c];
  return is_ideograph(c) ? 1000 : kWidths['n'];
}

// Whether the letters of a text stand in a longer one too, in the same order and much the same
// place. Which place that is follows from their usual widths, as the true ones are not known.
bool repeats_part(const Fragment& part, const Fragment& whole) {
  uint64_t usual = 0;
  for (std::string_view rest = whole.text; !rest.empty();) {
    usual += usual_width(support::pop_code_point(rest));
  }
  const double width = whole.effective_width();
  const double scale = width / static_cast<double>(usual);
  const double half_a_letter = width / static_cast<double>(whole.characters) / 2;
  const double tolerance = part.effective_width() / 4 + std::fmin(half_a_letter, width / 20);
  const double start = whole.is_mirrored ? whole.right() - part.right() : part.x - whole.x;
  const double end = start + part.effective_width();

  double right = 0;  // of the letters so far, from the start of the longer text
  std::string_view missing = support::trim_start(part.text);
  for (std::string_view rest = whole.text; !rest.empty() && !missing.empty();) {
    const char32_t letter_there = support::pop_code_point(rest);
    const double left = std::exchange(right, right + scale * usual_width(letter_there));
    const double middle = (left + right) / 2;
    if (middle < start - tolerance || middle > end + tolerance) continue;
    std::string_view after = missing;
    if (support::pop_code_point(after) == letter_there) missing = support::trim_start(after);
  }
  return missing.empty();
}

// Whether one of them is printed over the other, all of it or in part. So do drivers that print a
// page in strips and draw again what meets their edges.
bool are_copies(const Fragment& first, const Fragment& second) {
  if (!coincide(first, second)) return false;
  // Any number of texts can lie over a long one.
  constexpr uint64_t kWorkPerByte = 8;
  support::spend_work(kWorkPerByte * (first.text.size() + second.text.size()));
  if (first.is_blank() || second.is_blank()) return false;
  // What is filled in over a form may repeat some of it, in a size of its own.
  const bool differ_in_size = std::abs(first.font_size - second.font_size) > 0.05 * first.font_size;
  if (differ_in_size && support::trim(first.text) != support::trim(second.text)) return false;
  return is_longer(first, second) ? repeats_part(second, first) : repeats_part(first, second);
}

void absorb(Fragment& kept, const Fragment& copy) {
  const double right = std::fmax(kept.right(), copy.right());
  if (is_longer(copy, kept)) {
    kept.span = copy.span;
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

// Most texts are drawn in order.
template <typename Range, typename Compare, typename Projection = std::identity>
void sort_if_needed(Range&& range, Compare compare, Projection projection = {}) {
  if (std::ranges::is_sorted(range, compare, projection)) return;
  std::ranges::stable_sort(range, compare, projection);
}

void order_and_merge(Line& line) {
  sort_if_needed(line, ascending, &Fragment::x);
  auto last = line.begin();
  for (auto next = last + 1; next != line.end(); ++next) {
    if (are_copies(*last, *next)) {
      absorb(*last, *next);
    } else {
      *++last = *next;
    }
  }
  line.erase(last + 1, line.end());
}

// Assigns each fragment, from the top down, to the oldest band that is near enough.
class BandBuilder {
 public:
  void add(const Fragment& fragment, double tolerance) {
    const auto is_above = [&](size_t band) {
      return !(bands_[winner(band)].y - fragment.y <= tolerance);
    };
    const std::ranges::iota_view all(size_t{0}, bands_.size());
    const auto match = std::ranges::partition_point(all, is_above);
    if (match == all.end()) {
      runs_.push_back({bands_.size(), bands_.size() + 1});
      bands_.push_back({{fragment}, fragment.y});
      return;
    }
    TextBand& band = bands_[*match];
    const auto count = static_cast<double>(band.spans.size());
    // So far below the line stands only what is much taller, and would drag it below others.
    if (band.y - fragment.y < std::fmax(5, 1.5 * band.spans.front().height)) {
      band.y = (band.y * count + fragment.y) / (count + 1);
    }
    band.spans.push_back(fragment);
    // Once a band has sunk below younger ones, it wins whenever they would match.
    size_t& end = runs_[*match].end;
    while (end < bands_.size() && !(bands_[end].y < band.y)) {
      runs_[end].winner = *match;
      end = runs_[end].end;
    }
  }

  std::vector<TextBand> finish() && { return std::move(bands_); }

 private:
  // A band, and the younger ones up to `end` over which it wins. They stay where they are, as a
  // page can have them by the hundred thousand.
  struct Run {
    size_t winner;  // itself, or the way to the band that wins over it
    size_t end;
  };

  size_t winner(size_t band) {
    while (runs_[band].winner != band) {
      band = runs_[band].winner = runs_[runs_[band].winner].winner;
    }
    return band;
  }

  std::vector<TextBand> bands_;
  // One for each band. Those that win are each lower than the one before.
  std::vector<Run> runs_;
};

}  // namespace

std::vector<Line> TextBand::split_by_boundaries(std::span<const double> boundaries) const {
  std::vector<Line> cells(boundaries.size() + 1);
  for (const Fragment& fragment : spans) {
    // NaN belongs to the last.
    const auto next = std::ranges::upper_bound(boundaries, fragment.centre());
    cells[next - boundaries.begin()].push_back(fragment);
  }
  return cells;
}

void sort_in_page_order(std::span<Fragment> fragments) {
  sort_if_needed(fragments, [](const Fragment& a, const Fragment& b) {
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
  sort_if_needed(bands, descending, &TextBand::y);
  return bands;
}

}  // namespace pdf_engine::text
