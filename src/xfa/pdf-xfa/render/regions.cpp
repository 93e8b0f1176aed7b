#include "xfa/pdf-xfa/render/regions.h"

#include <cmath>

#include "base/support/split.h"

namespace pdf_xfa::render {
namespace {

using geometry::Rect;
using xfa_layout_engine::types::Caption;
using xfa_layout_engine::types::CaptionPlacement;

double measured_width(const Caption& caption, const TextStyle& style) {
  double ems = 0;
  for (const std::string_view line : support::split(caption.text, "\n")) {
    ems = std::fmax(ems, encode(line, style.face()).width);
  }
  return std::fmax(ems * style.font.font_size, measure_text(caption.text, style.font).width);
}

}  // namespace

Rect inset(const Rect& area, const xfa_layout_engine::form::Edges<double>& by) {
  const auto [top, right, bottom, left] = by;
  return {area.x0 + left, area.y0 + top, std::fmax(area.x1 - right, area.x0 + left),
          std::fmax(area.y1 - bottom, area.y0 + top)};
}

Regions divide_box(const Rect& box, const xfa_layout_engine::types::BoxModel& model,
                   const TextStyle& caption_style, bool is_button) {
  const Rect inner =
      inset(box, {model.top_inset, model.right_inset, model.bottom_inset, model.left_inset});
  Regions regions{inner, inner};
  if (!model.caption || is_button) return regions;

  const Caption& caption = *model.caption;
  const bool is_across =
      caption.placement == CaptionPlacement::Top || caption.placement == CaptionPlacement::Bottom;
  double size = caption.reserve.value_or(0);
  if (!(size > 0)) {
    size = is_across ? wrap_text(caption.text, caption_style.font, inner.width()).height
                     : measured_width(caption, caption_style);
  }
  size = std::fmin(size, is_across ? inner.height() : inner.width());

  switch (caption.placement) {
    case CaptionPlacement::Top: regions.caption.y1 = regions.value.y0 = inner.y0 + size; break;
    case CaptionPlacement::Bottom: regions.caption.y0 = regions.value.y1 = inner.y1 - size; break;
    case CaptionPlacement::Right: regions.caption.x0 = regions.value.x1 = inner.x1 - size; break;
    case CaptionPlacement::Left:
    case CaptionPlacement::Inline: regions.caption.x1 = regions.value.x0 = inner.x0 + size; break;
  }
  return regions;
}

}  // namespace pdf_xfa::render
