/*
 * Splits the inside of a box between its caption and its value, and works out how much the caption
 * needs. Both divide_box and reserve_room_for_captions get that amount from caption_size, so the
 * room set aside before layout agrees with the room used in drawing.
 */
#include "xfa/pdf-xfa/render/regions.h"

#include <cmath>

namespace pdf_xfa::render {
namespace {

using geometry::Rect;
using xfa_layout_engine::text::kLineSlack;
using xfa_layout_engine::types::Caption;
using xfa_layout_engine::types::CaptionPlacement;

// Takes the larger of the layout's measure and the width as drawn, since the two can differ for
// the same text.
double widest_line(const StyledText& text) {
  const auto layout = text.wrap(xfa_layout_engine::types::kUnbounded);
  double width = layout.width;
  for (const auto& line : layout.lines) {
    width = std::fmax(width, drawn_width(runs_of(line.text, text.runs)));
  }
  return width;
}

bool lies_across(const Caption& caption) {
  return caption.placement == CaptionPlacement::Top ||
         caption.placement == CaptionPlacement::Bottom;
}

// Its height if it lies across an inner box of that width, and else its width.
double caption_size(const Caption& caption, const StyledText& text, double inner_width) {
  // An unset reserve compares as less than zero, so it is measured from the text just like a
  // reserve of zero.
  if (caption.reserve > 0) return *caption.reserve;
  const double margins = caption.margin_left + caption.margin_right;
  return lies_across(caption) ? text.wrap(inner_width - margins).height
                              : widest_line(text) + margins;
}

}  // namespace

Rect inset(const Rect& area, const xfa_layout_engine::form::Edges<double>& by) {
  const auto [top, right, bottom, left] = by;
  // The far edges stop at the near ones. A width of 10 with 6 off the left and 8 off the right
  // leaves an empty area at 6.
  return {area.x0 + left, area.y0 + top, std::fmax(area.x1 - right, area.x0 + left),
          std::fmax(area.y1 - bottom, area.y0 + top)};
}

Regions divide_box(const Rect& box, const xfa_layout_engine::types::BoxModel& model,
                   const StyledText& caption_text, bool is_button) {
  const Rect inner =
      inset(box, {model.top_inset, model.right_inset, model.bottom_inset, model.left_inset});
  Regions regions{inner, inner};
  if (!model.caption || is_button) return regions;

  const Caption& caption = *model.caption;
  // A caption can take the whole inner box but no more, which leaves the value an empty region and
  // not a negative one.
  const double size = std::fmin(caption_size(caption, caption_text, inner.width()),
                                lies_across(caption) ? inner.height() : inner.width());
  switch (caption.placement) {
    // Both regions start as the inner box and are cut at one shared edge. With a reserve of 60 at
    // the left of 200 points, the caption has 0 to 60 and the value 60 to 200.
    case CaptionPlacement::Top: regions.caption.y1 = regions.value.y0 = inner.y0 + size; break;
    case CaptionPlacement::Bottom: regions.caption.y0 = regions.value.y1 = inner.y1 - size; break;
    case CaptionPlacement::Right: regions.caption.x0 = regions.value.x1 = inner.x1 - size; break;
    case CaptionPlacement::Left:
    case CaptionPlacement::Inline: regions.caption.x1 = regions.value.x0 = inner.x0 + size; break;
  }
  return regions;
}

void reserve_room_for_captions(xfa_layout_engine::form::FormTree& tree) {
  for (size_t id = 0; id < tree.nodes.size(); ++id) {
    auto& box = tree.nodes[id].box_model;
    if (!box.caption || (box.width && box.height)) continue;
    Caption& caption = *box.caption;
    const StyledText text = StyledText::of_caption(tree.nodes[id], *tree.metas[id].style);
    const double width = box.width.value_or(box.max_w) - box.left_inset - box.right_inset;
    const double size = caption_size(caption, text, width);
    // A caption beside the value that would use up the full width gets no reserve, as nothing
    // would be left for the value.
    if (!(caption.reserve > 0) && (lies_across(caption) || size < width)) caption.reserve = size;
    if (lies_across(caption)) {
      caption.natural_width = widest_line(text) + caption.margin_left + caption.margin_right;
    }
    if (box.height || lies_across(caption)) continue;

    // Beside the value it can be the higher of the two.
    const double room = std::fmin(size, width) - caption.margin_left - caption.margin_right;
    // The slack keeps a caption that just fits its own width from being broken by rounding.
    const double height = text.wrap(room + kLineSlack).height;
    // The minimum height only grows here, and the caption cannot push it beyond the maximum.
    box.min_h =
        std::fmax(box.min_h, std::fmin(height + box.top_inset + box.bottom_inset, box.max_h));
  }
}

}  // namespace pdf_xfa::render
