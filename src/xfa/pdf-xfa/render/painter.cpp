/*
 * Draws a tree of laid-out boxes on a canvas, going down into children with their parent's corner
 * as the origin. Each box is joined with its form node and style, its area is divided into a
 * caption and a value region, and the value goes to the drawing that suits its kind. Text ends up
 * in draw_lines, either as one clipped line or as paragraphs that may be wrapped anew. The byte
 * budget belongs to the caller, and a false result ends the whole recursion.
 */
#include "xfa/pdf-xfa/render/painter.h"

#include <algorithm>
#include <cmath>

#include "base/support/utf.h"
#include "xfa/pdf-xfa/render/figures.h"
#include "xfa/pdf-xfa/render/regions.h"

namespace pdf_xfa::render {
namespace {

using geometry::Point;
using geometry::Rect;
using xfa_layout_engine::form::FieldKind;
using xfa_layout_engine::text::TextLayout;
using xfa_layout_engine::text::TextLine;
using xfa_layout_engine::types::LayoutStrategy;
using xfa_layout_engine::types::VerticalAlign;
namespace form = xfa_layout_engine::form;
namespace layout = xfa_layout_engine::layout;

// From the first line to the last, with what lies between them.
std::string_view unwrapped(Lines lines) {
  // The lines have to be views into one buffer, in order, because the result runs from the start
  // of the first to the end of the last.
  if (lines.empty()) return {};
  const std::string_view last = lines.back().text;
  return {lines.front().text.data(), last.data() + last.size()};
}

// A table and its rows are given all the width there is, but are seen to end with their cells.
double visible_width(const layout::LayoutNode& placed, const form::FormTree& tree) {
  const form::FormNode& node = tree.nodes[placed.form_node];
  const bool is_row = xfa_layout_engine::types::is_row(node.layout);
  if ((!is_row && node.layout != LayoutStrategy::Table) || node.box_model.width) {
    return placed.width;
  }
  // A row ends with its rightmost cell, a table with its widest row. Cells of 240 and 120 points
  // side by side make both 360 wide, even if the layout gave them 500.
  double right = 0;
  for (const layout::LayoutNode& child : placed.children) {
    right = std::fmax(right, child.x + (is_row ? child.width : visible_width(child, tree)));
  }
  // The minimum width still counts, but the result never goes beyond what the layout gave.
  return std::fmin(std::fmax(right + node.box_model.right_inset, node.box_model.min_w),
                   placed.width);
}

// What drawing has to go through even if it is all white space, in bytes of output that take as
// long to make.
size_t reading_cost(const layout::LayoutNode& placed, const form::FormNode& node) {
  constexpr size_t kCostOfCharacter = 24;
  size_t characters = node.box_model.caption ? node.box_model.caption->text.size() : 0;
  if (const auto* text = std::get_if<layout::WrappedText>(&placed.content)) {
    // The extra one makes empty lines cost something too. A single line of 99 characters comes to
    // 100 * 24 = 2400 bytes.
    for (const auto& line : text->lines) characters += line.text.size() + 1;
  }
  return characters * kCostOfCharacter;
}

}  // namespace

// A laid-out box with what the form tree says about it.
struct Painter::Box {
  // Members are set in the order of their declaration, which matters here: the caption is made
  // from the node and style, and the regions from the caption. The box only refers to the layout
  // and the form tree, so both must outlive it.
  Box(const layout::LayoutNode& placed, const form::FormTree& tree, const Rect& area)
      : placed(placed),
        node(tree.nodes[placed.form_node]),
        meta(tree.metas[placed.form_node]),
        style(*meta.style),
        caption(StyledText::of_caption(node, style)),
        area(area),
        regions(divide_box(area, node.box_model, caption, is_field(FieldKind::Button))) {}

  bool is_field(FieldKind kind) const { return node.is<form::Field>() && meta.field_kind == kind; }
  bool is_check_button() const {
    return is_field(FieldKind::CheckButton) || is_field(FieldKind::RadioButton);
  }

  // Around the whole box. Null if the style is that of a shape.
  const BorderStyle* own_border() const {
    const auto* draw = node.as<form::Draw>();
    const bool is_shape = draw != nullptr && !std::holds_alternative<form::Text>(draw->content);
    return is_shape ? nullptr : &style;
  }
  // Around the value. Null also for a check button, which draws it around its mark.
  const BorderStyle* widget_border() const {
    return style.widget_border && !is_check_button() ? &*style.widget_border : nullptr;
  }

  StyledText styled(TextRuns runs) const {
    return {std::vector(runs.begin(), runs.end()), style.v_align.value_or(VerticalAlign::Top),
            style.line_height, style.text_indent.value_or(0)};
  }

  // The value region less the paragraph's margins and, at the sides only, the widget's padding.
  Rect text_area() const {
    const double padding = style.widget_padding();
    return inset(regions.value,
                 {style.space_above.value_or(0), style.margin_right.value_or(0) + padding,
                  style.space_below.value_or(0), style.margin_left.value_or(0) + padding});
  }

  const layout::LayoutNode& placed;
  const form::FormNode& node;
  const form::FormNodeMeta& meta;
  const FormNodeStyle& style;
  StyledText caption;
  Rect area;
  Regions regions;
};

bool Painter::paint(std::span<const layout::LayoutNode> boxes, Point origin) {
  for (const layout::LayoutNode& placed : boxes) {
    // Its children are skipped with it, as they are only reached through their parent.
    if (tree_.metas[placed.form_node].presence == form::Presence::Invisible) continue;
    const Point corner = origin + Point{placed.x, placed.y};
    Rect area{corner.x, corner.y, corner.x + visible_width(placed, tree_),
              corner.y + placed.height};
    if (!area.is_finite()) continue;
    const int quarter_turns = tree_.nodes[placed.form_node].box_model.quarter_turns;
    if (quarter_turns != 0) canvas_.begin_turn(area.center(), quarter_turns);
    // An odd number of quarter turns swaps the sides about the centre, so that the box fills its
    // place once turned. With 100 by 20, longer is -40: the width loses 40 at each side and the
    // height gains as much, which gives 20 by 100.
    if (quarter_turns % 2 != 0) {
      const double longer = (area.height() - area.width()) / 2;
      area = area.inflated(longer, -longer);
    }

    const Box box(placed, tree_, area);
    const BorderStyle* own = box.own_border();
    const BorderStyle* widget = box.widget_border();
    if (own != nullptr) draw_fill(canvas_, area, *own);
    if (widget != nullptr) draw_fill(canvas_, box.regions.value, *widget);
    paint_caption(box);
    paint_content(box);
    // Borders come after the children so that these cannot cover them. An early return leaves an
    // open turn on the canvas, which is of no matter as draw_pages then drops the document.
    if (!paint(placed.children, corner)) return false;
    if (widget != nullptr) draw_border(canvas_, box.regions.value, *widget);
    if (own != nullptr) draw_border(canvas_, area, *own);
    if (quarter_turns != 0) canvas_.end_turn();
    // The minimum keeps the unsigned room from wrapping round below zero. What is taken off stays
    // off for later boxes and pages.
    room_ -= std::min(room_, reading_cost(placed, box.node));
    if (canvas_.content().size() + images_.bytes_spent() > room_) return false;
  }
  return true;
}

void Painter::paint_caption(const Box& box) {
  const auto& caption = box.node.box_model.caption;
  if (!caption) return;
  // Only the side margins are taken off. The same two were added when the caption's size was
  // worked out from its text.
  const Rect area = inset(box.regions.caption, {0, caption->margin_right, 0, caption->margin_left});
  draw_lines(canvas_, fonts_, wrap_to_fit(box.caption, area).lines, box.caption, area,
             Overflow::Condense);
}

void Painter::paint_content(const Box& box) {
  if (const auto* field = box.node.as<form::Field>()) return paint_field(box, field->value);
  const Rect& area = box.regions.value;
  const auto paint_shape = [&](const auto& shape) {
    // The lambda is instantiated for each alternative of the content, and those without a matching
    // draw_shape compile to nothing and leave no mark.
    if constexpr (requires { draw_shape(canvas_, area, box.style, shape); }) {
      draw_shape(canvas_, area, box.style, shape);
    }
  };
  if (const auto* text = std::get_if<layout::WrappedText>(&box.placed.content)) {
    paint_paragraphs(box, *text);
  } else if (const auto* image = std::get_if<layout::ImageContent>(&box.placed.content)) {
    paint_image(images_.add(image->data), area);
  } else {
    std::visit(paint_shape, box.placed.content);
  }
}

void Painter::paint_field(const Box& box, std::string_view value) {
  switch (box.meta.field_kind) {
    case FieldKind::CheckButton:
    case FieldKind::RadioButton:
      // The button is on only if the value equals its on value exactly, which is "1" unless the
      // style names another.
      draw_check_button(canvas_, box.regions.value, box.style, box.is_field(FieldKind::RadioButton),
                        value == box.style.check_on_value.value_or("1"));
      break;
    case FieldKind::ImageEdit: paint_image(images_.add_base64(value), box.regions.value); break;
    case FieldKind::Button:
    case FieldKind::Signature:
    case FieldKind::Barcode: break;
    case FieldKind::PasswordEdit: {
      // One asterisk for each code point and not for each byte, so a two-byte letter shows as one.
      // The run and the line both borrow these characters, so the string has to live until
      // paint_value returns.
      const std::string mask(support::count_code_points(value), '*');
      TextRun run = plain_run(box.node, box.style);
      run.text = mask;
      const TextLine line{.text = mask, .height = run.font.line_height()};
      paint_value(box, {.lines = {&line, 1}, .runs = {&run, 1}});
      break;
    }
    default:
      if (const auto* text = std::get_if<layout::WrappedText>(&box.placed.content)) {
        paint_value(box, *text);
      }
  }
}

void Painter::paint_value(const Box& box, const layout::WrappedText& text) {
  // The clip is the whole value region, while the text is placed in the smaller text area, so long
  // text may run into the margins before it is cut off.
  canvas_.begin_clip(box.regions.value);
  if (box.meta.multi_line) {
    paint_paragraphs(box, text);
  } else {
    // The layout may have wrapped the value, but a field of a single line shows it unbroken: the
    // lines are joined again and take the height of the first.
    const TextLine line{.text = unwrapped(text.lines), .height = text.lines.front().height};
    draw_lines(canvas_, fonts_, {&line, 1}, box.styled(text.runs), box.text_area(), Overflow::Clip);
  }
  canvas_.end_clip();
}

void Painter::paint_paragraphs(const Box& box, const layout::WrappedText& text) {
  const Rect area = box.text_area();
  // What this page has of the text.
  const StyledText shown = box.styled(runs_of(unwrapped(text.lines), text.runs));
  // Stays empty if the layout's own lines fit. Otherwise it owns the new lines, which draw_lines
  // sees through a span, so it must outlive that call.
  std::optional<TextLayout> anew;
  if (!fits(text.lines, shown, area)) anew = wrap_to_fit(shown, area);
  draw_lines(canvas_, fonts_, anew ? Lines(anew->lines) : text.lines, shown, area,
             Overflow::Condense);
}

void Painter::paint_image(const std::optional<ImageResources::Image>& image, const Rect& area) {
  if (!image || area.is_empty()) return;
  // The smaller ratio keeps the proportions and the whole picture in view. A picture of 200 by 100
  // in an area of 100 by 100 gets a scale of 0.5 and covers the upper 50 points.
  const double scale = std::fmin(area.width() / image->width, area.height() / image->height);
  canvas_.draw_image(image->name, {area.x0, area.y0, area.x0 + scale * image->width,
                                   area.y0 + scale * image->height});
}

}  // namespace pdf_xfa::render
