#include "xfa/pdf-xfa/render/painter.h"

#include <algorithm>
#include <cmath>

#include "base/support/binary_text.h"
#include "base/support/functional.h"
#include "base/support/utf.h"
#include "xfa/pdf-xfa/render/figures.h"
#include "xfa/pdf-xfa/render/regions.h"

namespace pdf_xfa::render {
namespace {

using geometry::Point;
using geometry::Rect;
using xfa_layout_engine::form::FieldKind;
using xfa_layout_engine::text::TextLayout;
namespace form = xfa_layout_engine::form;
namespace layout = xfa_layout_engine::layout;

// Widths that agree on paper differ in their last bits.
constexpr double kSlack = 0.01;

Lines lines_of(const TextLayout& layout) { return {layout.lines, layout.line_flags}; }
Lines lines_of(const layout::WrappedText& text) { return {text.lines, text.line_flags}; }

std::string unwrapped(Lines lines, char between_paragraphs) {
  std::string text;
  for (size_t i = 0; i < lines.texts.size(); ++i) {
    if (i > 0) text += lines.starts_paragraph[i] ? between_paragraphs : ' ';
    text += lines.texts[i];
  }
  return text;
}

}  // namespace

// A laid-out box with what the form tree says about it.
struct Painter::Box {
  Box(const layout::LayoutNode& placed, const form::FormTree& tree, const Rect& area)
      : placed(placed),
        node(tree.nodes[placed.form_node]),
        meta(tree.metas[placed.form_node]),
        style(*meta.style),
        text_style(TextStyle::of_node(node, style)),
        caption_style(node.box_model.caption
                          ? TextStyle::of_caption(*node.box_model.caption, text_style)
                          : text_style),
        area(area),
        regions(divide_box(area, node.box_model, caption_style, is_field(FieldKind::Button))) {}

  bool is_field(FieldKind kind) const { return node.is<form::Field>() && meta.field_kind == kind; }
  bool is_check_button() const {
    return is_field(FieldKind::CheckButton) || is_field(FieldKind::RadioButton);
  }

  // Where the style's fill and border go. Nothing if they belong to a shape or a check button.
  std::optional<Rect> frame() const {
    const auto* draw = node.as<form::Draw>();
    if (draw != nullptr && !std::holds_alternative<form::Text>(draw->content)) return std::nullopt;
    if (!style.border_from_widget) return area;
    return is_check_button() ? std::nullopt : std::optional(regions.value);
  }

  Rect text_area() const {
    const Rect widget = inset(
        regions.value, {style.field_inset_top.value_or(0), style.field_inset_right.value_or(0),
                        style.field_inset_bottom.value_or(0), style.field_inset_left.value_or(0)});
    return inset(widget, {style.space_above.value_or(0), style.margin_right.value_or(0),
                          style.space_below.value_or(0), style.margin_left.value_or(0)});
  }

  const layout::LayoutNode& placed;
  const form::FormNode& node;
  const form::FormNodeMeta& meta;
  const FormNodeStyle& style;
  TextStyle text_style;
  TextStyle caption_style;
  Rect area;
  Regions regions;
};

bool Painter::paint(std::span<const layout::LayoutNode> boxes, Point origin) {
  for (const layout::LayoutNode& placed : boxes) {
    const Point corner = origin + Point{placed.x, placed.y};
    const Rect area{corner.x, corner.y, corner.x + placed.width, corner.y + placed.height};
    if (!area.is_finite()) continue;

    const Box box(placed, tree_, area);
    const std::optional<Rect> frame = box.frame();
    if (frame) draw_fill(canvas_, *frame, box.style);
    paint_caption(box);
    paint_content(box);
    if (!paint(placed.children, corner)) return false;
    if (frame) draw_border(canvas_, *frame, box.style);
    if (canvas_.content().size() + images_.bytes_spent() > room_) return false;
  }
  return true;
}

void Painter::paint_caption(const Box& box) {
  const auto& caption = box.node.box_model.caption;
  if (!caption) return;
  const TextLayout text =
      wrap_text(caption->text, box.caption_style.font, box.regions.caption.width() + kSlack);
  draw_lines(canvas_, fonts_, lines_of(text), box.caption_style, box.regions.caption,
             Overflow::Condense);
}

void Painter::paint_content(const Box& box) {
  if (const auto* field = box.node.as<form::Field>()) return paint_field(box, field->value);
  const Rect& area = box.regions.value;
  std::visit(support::Overloaded{[&](const layout::WrappedText& text) {
                                   draw_lines(canvas_, fonts_, lines_of(text), box.text_style,
                                              box.text_area(), Overflow::Condense);
                                 },
                                 [&](const layout::ImageContent& image) {
                                   paint_image(images_.add_lasting(image.data), area);
                                 },
                                 [&](const auto& content) {
                                   if constexpr (requires {
                                                   draw_shape(canvas_, area, box.style, content);
                                                 }) {
                                     draw_shape(canvas_, area, box.style, content);
                                   }
                                 }},
             box.placed.content);
}

void Painter::paint_field(const Box& box, std::string_view value) {
  switch (box.meta.field_kind) {
    case FieldKind::CheckButton:
    case FieldKind::RadioButton:
      draw_check_button(canvas_, box.regions.value, box.style, box.is_field(FieldKind::RadioButton),
                        value == box.style.check_on_value.value_or("1"));
      break;
    case FieldKind::ImageEdit:
      if (const auto file = support::from_base64(value)) {
        paint_image(images_.add(*file), box.regions.value);
      }
      break;
    case FieldKind::Button:
    case FieldKind::Signature:
    case FieldKind::Barcode: break;
    case FieldKind::PasswordEdit: {
      const std::string mask(support::count_code_points(value), '*');
      const uint8_t starts_paragraph = 1;
      paint_value(box, {.lines = {&mask, 1}, .line_flags = {&starts_paragraph, 1}});
      break;
    }
    default:
      if (const auto* text = std::get_if<layout::WrappedText>(&box.placed.content)) {
        paint_value(box, *text);
      }
  }
}

void Painter::paint_value(const Box& box, const layout::WrappedText& text) {
  const Rect area = box.text_area();
  const auto& font = box.text_style.font;
  const auto too_wide = [&](const std::string& line) {
    return font.measure_width(line) > area.width() + kSlack;
  };

  std::optional<TextLayout> anew;
  if (!box.meta.multi_line) {
    anew = TextLayout{{unwrapped(lines_of(text), ' ')}, {1}};
  } else if (std::ranges::any_of(text.lines, too_wide)) {
    anew = wrap_text(unwrapped(lines_of(text), '\n'), font, area.width() + kSlack,
                     box.text_style.first_line_indent);
  }
  canvas_.begin_clip(box.regions.value);
  draw_lines(canvas_, fonts_, anew ? lines_of(*anew) : lines_of(text), box.text_style, area,
             Overflow::Clip);
  canvas_.end_clip();
}

void Painter::paint_image(const std::optional<ImageResources::Image>& image, const Rect& area) {
  if (!image || area.is_empty()) return;
  const double scale = std::fmin(area.width() / image->width, area.height() / image->height);
  canvas_.draw_image(image->name, {area.x0, area.y0, area.x0 + scale * image->width,
                                   area.y0 + scale * image->height});
}

}  // namespace pdf_xfa::render
