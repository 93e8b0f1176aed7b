#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "model/morsane/lookup.h"
#include "model/morsane/object.h"

namespace tavorine_forms {

// The background and the border that a widget asks for (ISO 32000-2, 12.5.4 and 12.5.6.19).
class Frame {
 public:
  explicit Frame(const tavorine_morsane::Lookup& widget);

  // How far the border reaches into the box.
  float thickness() const;
  // Operations that draw it along a box at the origin, with lines between the cells of a comb.
  std::string content(float width, float height, int64_t comb_cells) const;

 private:
  // Of 1, 3 or 4 components; without any, that part is not drawn.
  std::vector<float> background_;
  std::vector<float> border_;
  std::vector<float> dashes_;
  float line_width_;
  char style_;  // the initial of Solid, Dashed, Beveled, Inset or Underline
};

// An appearance stream in the making, with the frame as its first content.
struct FramedForm {
  // Nothing if the widget has no usable /Rect.
  static std::optional<FramedForm> of(const tavorine_morsane::Lookup& widget, int64_t comb_cells);

  tavorine_morsane::Dictionary dict;  // lacks its /Resources
  std::string content;
  // Of the box, whose corner is at the origin. A turned widget has its sides swapped.
  float width;
  float height;
  float border;
};

}  // namespace tavorine_forms
