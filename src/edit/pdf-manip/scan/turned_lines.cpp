#include "edit/pdf-manip/scan/turned_lines.h"

#include <algorithm>
#include <cmath>

#include "base/geometry/quarter_turns.h"
#include "base/support/unicode.h"

namespace pdf_manip::text_run {
namespace {

using geometry::Affine;
using geometry::Point;

// By how many quarters its letters are turned to the left. Nothing if they are slanted or mirrored.
std::optional<int> quarter_turns_of(const Show& show) {
  constexpr double kMaxSlope = 0.035;  // two degrees
  const auto& state = show.state;
  const Point right = Point{show.matrix.a, show.matrix.b} * (state.font_size * state.scaling());
  const Point up = Point{show.matrix.c, show.matrix.d} *
                   (state.font->is_upside_down() ? -state.font_size : state.font_size);
  if (!(cross(right, up) > 0)) return std::nullopt;
  if (std::abs(right.y) <= kMaxSlope * std::abs(right.x)) return right.x > 0 ? 0 : 2;
  if (std::abs(right.x) <= kMaxSlope * std::abs(right.y)) return right.y > 0 ? 1 : 3;
  return std::nullopt;
}

}  // namespace

std::optional<std::vector<PositionedChar>> with_turned_lines_upright(
    const Scan& scan, std::span<const PositionedChar> characters) {
  const auto turns_of = [&](const PositionedChar& character) {
    return quarter_turns_of(scan.show_of(scan.glyphs[character.glyph]));
  };
  const auto is_turned_from_right = [&](const PositionedChar& character) {
    return support::is_right_to_left(character.ch) && turns_of(character).value_or(0) != 0;
  };
  if (std::ranges::none_of(characters, is_turned_from_right)) return std::nullopt;

  // The letters of an arc are drawn one by one, and some can be upright.
  const auto is_slanted = [&](size_t i) {
    return i < characters.size() && support::is_alphanumeric(characters[i].ch) &&
           !turns_of(characters[i]);
  };
  const auto are_shown_together = [&](size_t i, size_t next) {
    return next < characters.size() &&
           scan.glyphs[characters[i].glyph].show == scan.glyphs[characters[next].glyph].show;
  };
  const auto is_on_arc = [&](size_t i) {
    return (is_slanted(i - 1) || is_slanted(i + 1)) && !are_shown_together(i, i - 1) &&
           !are_shown_together(i, i + 1);
  };

  constexpr double kFarAway = 1e6;
  std::vector<PositionedChar> upright(characters.begin(), characters.end());
  int turns = 0;  // signs may be slanted, and go with the letter before them
  for (size_t i = 0; i < upright.size(); ++i) {
    PositionedChar& character = upright[i];
    turns = is_slanted(i) || is_on_arc(i) ? 0 : turns_of(character).value_or(turns);
    const Affine back = geometry::quarter_turns(-turns, 0, 0);
    character.box = (Affine::translate(0, kFarAway * turns) * back).map_bounds(character.box);
  }
  return upright;
}

}  // namespace pdf_manip::text_run
