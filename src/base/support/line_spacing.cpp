#include "base/support/line_spacing.h"

#include <algorithm>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace support {
namespace {

// Whether it stands beside a letter of its word, as the stops in "P. S." do.
bool may_follow_letter(char32_t c) {
  return is_alphanumeric(c) || c == U'.' || c == U',' || c == U':';
}

}  // namespace

void LineSpacing::add(Gap gap, std::string_view before, std::string_view after) {
  constexpr size_t kEnoughLetters = 10'000;
  if (!(gap.width >= kLeastWordGap * gap.em)) return;
  ++gaps_;
  if (!before.empty() && !after.empty() && is_alphanumeric(pop_last_code_point(before)) &&
      may_follow_letter(pop_code_point(after)) && between_letters_.size() < kEnoughLetters) {
    between_letters_.push_back(gap);
  }
}

void LineSpacing::add_beside_blank(Gap gap, bool follows_blank, double own_spacing) {
  blanks_ += follows_blank;
  Gap& narrowest = follows_blank ? after_blanks_ : before_blanks_;
  if (gap.in_em() >= own_spacing - kLeastWordGap && gap.width < narrowest.width) narrowest = gap;
}

double LineSpacing::letter_spacing(size_t glyphs) const {
  const bool are_apart = 5 * gaps_ > 4 * (glyphs - 1);
  if (!may_be_spaced() || !are_apart || has_blank_of_table() || between_letters_.empty()) return 0;
  const size_t usual =
      std::ranges::count_if(between_letters_, [&](Gap gap) { return may_part_letters(gap); });
  return 2 * usual >= between_letters_.size() ? after_blanks_.width : 0;
}

// Whether a blank stands as it does after a label, which it touches, or for an empty cell. Figures
// that end below each other are as far from a blank before them as from each other, but farther
// from one after them.
bool LineSpacing::has_blank_of_table() const {
  const double spacing = after_blanks_.width;
  // So much is free only where a shorter word took the place of another.
  const bool follows_replacement = before_blanks_.width >= spacing + before_blanks_.em;
  return before_blanks_.in_em() < kLeastWordGap ||
         (before_blanks_.parts_words(spacing) && !follows_replacement);
}

// Whether the gap between two letters is as wide as the letter spacing, which the blanks tell.
bool LineSpacing::may_part_letters(Gap gap) const {
  // Justified text leaves more after its blanks, but no cells are as close as its letters. A single
  // blank may yet be a missing answer in a row of letters to tick.
  constexpr double kClosestCells = 0.22;  // in em
  const bool is_within_cell = blanks_ > 1 && gap.in_em() < kClosestCells;
  return is_within_cell || std::abs(gap.width - after_blanks_.width) <= kTolerance * gap.em;
}

void LineSpacing::clear() {
  gaps_ = 0;
  blanks_ = 0;
  between_letters_.clear();
  before_blanks_ = after_blanks_ = {};
}

}  // namespace support
