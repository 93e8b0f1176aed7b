#include "base/support/line_spacing.h"

#include <algorithm>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace support {

void LineSpacing::add(Glyph before, Gap gap, Glyph after) {
  constexpr size_t kEnoughPairs = 10'000;
  if (touches_blank_ || pairs_.size() == kEnoughPairs) return;
  if (before.text.empty() || after.text.empty()) return;
  const char32_t last = pop_last_code_point(before.text);
  const char32_t next = pop_code_point(after.text);
  if (gap.width < kLeastWordGap * gap.em) {
    touches_blank_ |= next == U' ' && last != U' ';
    return;
  }
  // A blank that begins the line may stand for an empty cell, or be what a redaction has left.
  if (last == U' ' && pairs_.empty()) return;
  // The signs of formulas have gaps of their own.
  const auto tells = [](char32_t c) {
    return is_alphanumeric(c) || c == U'.' || c == U',' || c == U':';
  };
  // Letters that are read from different sides stand in two words.
  const bool turns = is_right_to_left(last) != is_right_to_left(next);
  if (turns && is_alphabetic(last) && is_alphabetic(next)) return;
  const bool follows_letter = is_alphanumeric(last) || is_mark(last);
  const bool has_blank = last == U' ' || next == U' ';
  if (!has_blank && !((follows_letter || tells(last)) && tells(next))) return;
  if (!(before.width + gap.width + after.width < INFINITY)) return;
  letters_apart_ += follows_letter && is_alphanumeric(next);
  spaces_blank_ |= last == U' ' && next != U' ';
  pairs_.push_back({gap, before.width, after.width});
}

double LineSpacing::letter_spacing(std::string_view line) const {
  if (!may_be_spaced()) return 0;
  size_t characters = 0, neighbours = 0, digits_in_row = 0;
  for (char32_t last = U' '; !line.empty();) {
    const char32_t c = pop_code_point(line);
    if (is_mark(c)) continue;
    ++characters;
    neighbours += is_alphanumeric(last) && is_alphanumeric(c);
    digits_in_row += is_numeric(last) && is_numeric(c);
    if (4 * letters_apart_ < 3 * neighbours) return 0;
    last = c;
  }

  std::vector<Pair> pairs = pairs_;
  const auto middle = pairs.begin() + (pairs.size() - 1) / 2;
  // How much the distances between such places in neighbouring glyphs differ, in em together.
  const auto scatter = [&](double share_before, double share_after) {
    constexpr double kMost = 0.05;  // of one pair
    const auto distance = [&](const Pair& pair) {
      return pair.gap.width + share_before * pair.width_before + share_after * pair.width_after;
    };
    std::ranges::nth_element(pairs, middle, {}, distance);
    const double usual = distance(*middle);
    double sum = 0;
    for (const Pair& pair : pairs) {
      sum += std::fmin(std::abs(distance(pair) - usual) / pair.gap.em, kMost);
    }
    return sum;
  };
  constexpr double kTie = 0.02;
  const double of_cells = std::min({scatter(1, 0), scatter(0.5, 0.5), scatter(0, 1)});
  const double surplus = of_cells - scatter(0, 0);
  const bool is_tie = surplus < kTie;
  const double widest = spaces_blank_                    ? (is_tie ? 0.55 : 1)
                        : 2 * digits_in_row > characters ? 0.14  // such as "5 8 5 3" in four cells
                        : is_tie                         ? 0.24
                                                         : 0.42;
  return surplus > -kTie && middle->gap.in_em() <= widest ? middle->gap.width : 0;
}

void LineSpacing::clear() {
  pairs_.clear();
  letters_apart_ = 0;
  touches_blank_ = spaces_blank_ = false;
}

}  // namespace support
