#include "edit/pdf-redact/plan/copies.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/support/work.h"
#include "edit/pdf-manip/scan/path.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::Glyph;
using pdf_manip::text_run::kEverywhere;
using pdf_manip::text_run::kNowhere;

constexpr uint64_t kWorkPerComparison = 50;

struct CutLetter {
  uint32_t glyph;
  Rect cell;
  Rect clip;  // with those of the copies found so far
};

double left_edge(const CutLetter& letter) { return letter.cell.x0; }

// How far the edges of a copy may lie from those of the letter.
double reach_of(const Rect& cell) { return 0.01 * std::max(cell.width(), cell.height()); }

// Of two glyphs that need not exist.
bool coincide(const Scan& scan, size_t first, size_t second) {
  if (std::max(first, second) >= scan.glyphs.size()) return false;
  const Glyph& a = scan.glyphs[first];
  const Glyph& b = scan.glyphs[second];
  if (a.code->is_blank || a.code->text != b.code->text) return false;
  const Rect cell = scan.cell_in_line(a);
  const Rect other = scan.cell_in_line(b);
  const double reach = reach_of(cell);
  return std::abs(cell.x0 - other.x0) <= reach && std::abs(cell.x1 - other.x1) <= reach &&
         std::abs(cell.y0 - other.y0) <= reach && std::abs(cell.y1 - other.y1) <= reach;
}

// Whether the glyph is a word by itself.
bool is_alone(const Scan& scan, size_t index) {
  const auto are_joined = [&](size_t first, size_t second) {
    if (std::max(first, second) >= scan.glyphs.size()) return false;
    const Glyph& a = scan.glyphs[first];
    const Glyph& b = scan.glyphs[second];
    return !a.code->is_blank && !b.code->is_blank && scan.separation(a, b) == Separation::None &&
           !scan.lie_over_each_other(a, b);
  };
  return !are_joined(index - 1, index) && !are_joined(index, index + 1);
}

// The hidden end of a long text can lie on the next cell, and one of its letters on its like there.
// So a neighbour must have its copy too.
bool are_copies(const Scan& scan, size_t first, size_t second) {
  return coincide(scan, first, second) &&
         (coincide(scan, first - 1, second - 1) || coincide(scan, first + 1, second + 1) ||
          (is_alone(scan, first) && is_alone(scan, second)));
}

// From left to right.
std::vector<CutLetter> cut_letters(const Scan& scan) {
  std::vector<CutLetter> cut;
  for (uint32_t i = 0; i < scan.glyphs.size(); ++i) {
    const Glyph& glyph = scan.glyphs[i];
    const Rect& clip = scan.show_of(glyph).clip;
    if (glyph.code->is_blank || clip == kEverywhere) continue;
    const Rect cell = scan.cell_in_line(glyph);
    if (clip.contains(cell) || !cell.is_finite()) continue;
    support::spend_on_growth(cut);
    cut.push_back({i, cell, clip.overlaps(cell) ? clip : kNowhere});
  }
  std::ranges::sort(cut, {}, left_edge);
  return cut;
}

// Visits those of the letters, which go from left to right, that start where the cell does.
template <typename Visit>
void for_each_at(const Rect& cell, std::vector<CutLetter>& letters, support::WorkTally& work,
                 Visit visit) {
  constexpr uint64_t kWorkPerPair = 2;
  const double reach = reach_of(cell);
  auto letter = std::ranges::lower_bound(letters, cell.x0 - reach, {}, left_edge);
  for (; letter != letters.end() && left_edge(*letter) <= cell.x0 + reach; ++letter) {
    work.add(kWorkPerPair);
    if (std::abs(letter->cell.y0 - cell.y0) <= reach) visit(*letter);
  }
}

}  // namespace

void unite_clips_of_copies(Scan& scan) {
  std::vector<CutLetter> cut = cut_letters(scan);
  support::WorkTally work;
  for (uint32_t i = 0; i < scan.glyphs.size() && !cut.empty(); ++i) {
    const Glyph& glyph = scan.glyphs[i];
    const Rect& clip = scan.show_of(glyph).clip;
    const Rect cell = scan.cell_in_line(glyph);
    if (glyph.code->is_blank || !clip.overlaps(cell)) continue;
    for_each_at(cell, cut, work, [&](CutLetter& letter) {
      if (letter.clip.contains(clip)) return;
      work.add(kWorkPerComparison);
      // A row can have the tall letters of a word alone, so what shows needs no neighbour.
      const bool is_copy = letter.clip == kNowhere ? are_copies(scan, letter.glyph, i)
                                                   : coincide(scan, letter.glyph, i);
      if (is_copy) letter.clip = letter.clip.unite(clip);
    });
  }
  for (const CutLetter& letter : cut) {
    const Rect& own = scan.show_of(scan.glyphs[letter.glyph]).clip;
    if (letter.clip != own && letter.clip != kNowhere) {
      scan.glyph_clips.emplace(letter.glyph, letter.clip);
    }
  }
}

void choose_hidden_copies(const Scan& scan, Choice& chosen) {
  if (std::ranges::count(chosen, true) == 0) return;
  std::vector<CutLetter> hidden = cut_letters(scan);
  std::erase_if(hidden, [&](const CutLetter& letter) {
    return chosen[letter.glyph] || scan.seen_part(letter.cell, scan.glyphs[letter.glyph]);
  });
  support::WorkTally work;
  for (uint32_t i = 0; i < chosen.size() && !hidden.empty(); ++i) {
    if (!chosen[i]) continue;
    for_each_at(scan.cell_in_line(scan.glyphs[i]), hidden, work, [&](const CutLetter& letter) {
      if (chosen[letter.glyph]) return;
      work.add(kWorkPerComparison);
      chosen[letter.glyph] = are_copies(scan, letter.glyph, i);
    });
  }
}

}  // namespace pdf_redact
