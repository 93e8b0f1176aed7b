/*
 * Lists the characters of a page in content order, and judges by their boxes whether two of them
 * stand apart or share a line.
 */
#include "edit/pdf-manip/scan/view.h"

#include <algorithm>

#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_manip::text_run {

using geometry::Rect;

View in_content_order(std::span<const PositionedChar> page) {
  View view{.page = page};
  view.elements.reserve(page.size());
  for (uint32_t i = 0; i < page.size(); ++i) {
    view.elements.push_back({page[i].ch, page[i].separation, i, i});
  }
  return view;
}

double gap_in_em(const PositionedChar& before, const PositionedChar& character) {
  const Rect& a = before.box;
  const Rect& b = character.box;
  // Each axis gives the later start less the earlier end, below 0 on overlap, and the larger one
  // counts. Boxes 10 high on one level, from x 0 to 10 and from 12 to 20, give max(2, -10) / 10 =
  // 0.2.
  return std::max(std::max(a.x0, b.x0) - std::min(a.x1, b.x1),
                  std::max(a.y0, b.y0) - std::min(a.y1, b.y1)) /
         std::max(a.width(), a.height());
}

bool is_apart(const PositionedChar& before, const PositionedChar& character) {
  return support::is_word_gap(gap_in_em(before, character), support::to_utf8(before.ch),
                              support::to_utf8(character.ch));
}

bool share_a_line(const Rect& a, const Rect& b) {
  constexpr double kMinShare = 1.0 / 3;
  const double shared_height = std::min(a.y1, b.y1) - std::max(a.y0, b.y0);
  const double shared_width = std::min(a.x1, b.x1) - std::max(a.x0, b.x0);
  // Letters are higher than wide, unless their line is turned.
  const bool is_turned = a.width() > a.height() && b.width() > b.height();
  // Negated so that a NaN comparison counts as sharing a line. Boxes 12 and 6 high need 2 of
  // common height.
  return !(shared_height < kMinShare * std::min(a.height(), b.height())) ||
         (is_turned && shared_width >= kMinShare * std::min(a.width(), b.width()));
}

}  // namespace pdf_manip::text_run
