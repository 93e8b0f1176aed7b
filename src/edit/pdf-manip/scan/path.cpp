/*
 * Bounds a path operation by the box around its points, once the matrix has taken them to the
 * page.
 */
#include "edit/pdf-manip/scan/path.h"

#include "model/pdf-syntax/content/operator_key.h"

namespace pdf_manip::text_run {

using geometry::Point;
using geometry::Rect;
using pdf_syntax::content::operator_key;

std::optional<Rect> path_bounds(const Operation& operation, const geometry::Affine& ctm) {
  const auto operand = [&](size_t back) {
    // An unreadable number becomes NaN, which makes its point not finite and the bounds
    // everywhere.
    return operation.operand(back).number().value_or(std::numeric_limits<double>::quiet_NaN());
  };
  Rect bounds = kNowhere;
  const auto add = [&](Point p) {
    p = ctm * p;
    bounds = p.is_finite() ? bounds.unite(p) : kEverywhere;
  };
  switch (operator_key(operation.op)) {
    case operator_key("re"): {
      const Point corner{operand(3), operand(2)};
      const Point size{operand(1), operand(0)};
      // All four corners count, as the matrix may turn them: at 45 degrees, (0, 0) and (10, 10)
      // alone would give a box without width.
      add(corner);
      add(corner + size);
      add({corner.x, corner.y + size.y});
      add({corner.x + size.x, corner.y});
      return bounds;
    }
    case operator_key("m"):
    case operator_key("l"):
    case operator_key("c"):
    case operator_key("v"):
    case operator_key("y"):
    case operator_key("h"):
      // Operands count from the last, so each y is at an even place and its x is one further back.
      // An "h" has none and stays kNowhere.
      for (size_t i = 1; i < operation.operands.size(); i += 2) add({operand(i), operand(i - 1)});
      return bounds;
    default: return std::nullopt;
  }
}

}  // namespace pdf_manip::text_run
