#include "edit/pdf-manip/text_edit/line_places.h"

#include <algorithm>
#include <cmath>

namespace pdf_manip::text_edit {

LinePlaces::LinePlaces(const text_run::Scan& scan, uint32_t glyph) : scan_(scan) {
  const geometry::Affine matrix = scan.matrix_at(scan.glyphs[glyph]);
  const text_run::TextState& state = scan.show_of(scan.glyphs[glyph]).state;
  const geometry::Point along =
      geometry::Point{matrix.a, matrix.b} * std::copysign(1.0, state.adjustment_unit());
  right_ = along * (1 / std::hypot(along.x, along.y));
  em_ = std::abs(state.em()) * matrix.y_scale();
  height_ = cross(right_, matrix.translation());
}

double LinePlaces::place_of(uint32_t glyph, double distance) const {
  return dot(scan_.matrix_at(scan_.glyphs[glyph]) * geometry::Point{distance, 0}, right_);
}

LinePlaces::Span LinePlaces::of(uint32_t glyph) const {
  const text_run::Glyph& own = scan_.glyphs[glyph];
  const double width = scan_.show_of(own).state.width(*own.code);
  const auto [start, end] = std::minmax({place_of(glyph, 0), place_of(glyph, width)});
  return {start, end};
}

double LinePlaces::rise_of(uint32_t glyph) const {
  return cross(right_, scan_.matrix_at(scan_.glyphs[glyph]).translation()) - height_;
}

double LinePlaces::in_text_space_of(uint32_t glyph, double place) const {
  const double origin = place_of(glyph, 0);
  const double scale = place_of(glyph, 1) - origin;
  return scale == 0 ? 0 : (place - origin) / scale;
}

}  // namespace pdf_manip::text_edit
