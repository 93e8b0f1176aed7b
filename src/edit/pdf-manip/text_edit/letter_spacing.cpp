#include "edit/pdf-manip/text_edit/letter_spacing.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

using text_run::Glyph;
using text_run::Scan;
using text_run::Separation;
using text_run::TextState;

namespace {

// Producers place the vowel points of Hebrew and Arabic one by one.
bool is_point(const text_run::Code& code) {
  std::string_view text = code.text;
  return !text.empty() && support::is_point(support::pop_code_point(text));
}

}  // namespace

LetterSpacing::LetterSpacing(const Scan& scan, const GlyphRange& match, bool has_other_font) {
  // In em. Kerning moves a single pair by more, but not so many on average.
  constexpr double kLeastMean = 0.03;
  // Where the line is letter-spaced, the gaps of the match tell, or those beside a single letter,
  // or else the line.
  const double spacing_of_line = scan.letter_spacing_of(scan.glyphs[match.first]);
  const bool is_in_spaced_line = spacing_of_line > 0;
  const int enough_pairs = is_in_spaced_line ? 1 : 12;
  const uint32_t furthest = !is_in_spaced_line ? 100 : match.first == match.last ? 2 : 1;
  const Separation widest = is_in_spaced_line ? Separation::Seam : Separation::None;

  const std::span glyphs(scan.glyphs);
  const TextState& state = scan.show_of(glyphs[match.first]).state;
  if (state.em() == 0) return;
  const double spacing_set = state.char_spacing / state.em();
  const auto counts = [&](const Glyph& glyph) {
    const TextState& other = scan.show_of(glyph).state;
    return other.font == state.font && other.font_size == state.font_size &&
           other.char_spacing == state.char_spacing && glyph.code->width != 0 &&
           !support::trim(glyph.code->text).empty() && !is_point(*glyph.code);
  };
  // False at the end of the line. An accent and its letter tell nothing, nor does a pair that is
  // drawn from the right, as a digit and its point may be in Hebrew and Arabic lists.
  const auto add_pair = [&](const Glyph& glyph, const Glyph& next) {
    const Separation separation = scan.separation(glyph, next);
    const double gap = scan.gap(glyph, next).value_or(0);
    const bool is_ahead = gap > -glyph.code->width / state.font->em();
    if (separation <= widest && counts(glyph) && counts(next) && is_ahead &&
        !scan.lie_over_each_other(glyph, next)) {
      all_.add(gap - spacing_set);
      by_code_[glyph.code].add(gap - spacing_set);
    }
    return separation != Separation::NewLine;
  };
  const size_t start = match.first - std::min(match.first, furthest);
  const size_t end = std::min<size_t>(glyphs.size(), match.last + furthest);
  for (size_t i = match.first; i > start && add_pair(glyphs[i - 1], glyphs[i]);) --i;
  for (size_t i = match.first + 1; i < end && add_pair(glyphs[i - 1], glyphs[i]);) ++i;
  if (all_.count == 0 && is_in_spaced_line) {
    all_.add(spacing_of_line / scan.on_page(0, glyphs[match.first]).em - spacing_set);
  }
  // Else the letters that replace a single one would stand backwards.
  if (all_.count == 0 && state.moves_back_over(*glyphs[match.first].code)) all_.add(-spacing_set);

  if (!(std::abs(all_.total) > kLeastMean * std::max(all_.count, enough_pairs))) {
    all_ = {};
    by_code_.clear();
  } else if (has_other_font) {
    // Its widths are right, so there is only the spacing to take back.
    const auto [least, most] = std::minmax({0.0, -spacing_set});
    all_ = {std::clamp(all_.mean(), least, most), 1};
    by_code_.clear();
  }
}

double LetterSpacing::after(const text_run::Code& code) const {
  // Its letter stands in the same place.
  if (code.font && is_point(code)) return -code.width / code.font->em();
  const bool is_placed = code.length == 0;
  if (all_.count == 0 || is_placed) return 0;
  const auto known = by_code_.find(&code);
  return (known != by_code_.end() ? known->second : all_).mean();
}

}  // namespace pdf_manip::text_edit
