#pragma once

#include <cmath>
#include <limits>
#include <optional>

#include "base/geometry/path.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_interpret::font {

// The units to an em in glyph space, whatever those of the font program.
inline constexpr double kEm = 1000;

// Collects a charstring's outline, dropping what it draws before its first move.
class OutlinePath final : public pdf_font::OutlineBuilder {
 public:
  void move_to(float x, float y) override { path_.move_to({x, y}); }
  void line_to(float x, float y) override {
    if (!path_.empty()) path_.line_to({x, y});
  }
  void quad_to(float x1, float y1, float x, float y) override {
    if (!path_.empty()) path_.quad_to({x1, y1}, {x, y});
  }
  void curve_to(float x1, float y1, float x2, float y2, float x, float y) override {
    if (!path_.empty()) path_.curve_to({x1, y1}, {x2, y2}, {x, y});
  }
  void close() override {
    if (!path_.empty()) path_.close();
  }

  geometry::Path in_glyph_space(const pdf_font::FontMatrix& m) && {
    path_.transform(geometry::Affine::scale(kEm) *
                    geometry::Affine{m[0], m[1], m[2], m[3], m[4], m[5]});
    return std::move(path_);
  }

 private:
  geometry::Path path_;
};

inline std::optional<float> in_glyph_space(std::optional<float> width,
                                           const pdf_font::FontMatrix& m) {
  if (!width) return std::nullopt;
  const float scale = m[0] * float{kEm};
  return std::abs(scale) > std::numeric_limits<float>::epsilon() ? *width * scale : *width;
}

}  // namespace pdf_interpret::font
