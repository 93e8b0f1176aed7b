// How a node looks. Lengths are in points; what the template does not set is absent.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "xfa/xfa-layout-engine/text.h"
#include "xfa/xfa-layout-engine/types.h"

namespace xfa_layout_engine::form {

using types::Rgb;
using types::VerticalAlign;

// Top, right, bottom, left.
template <typename T>
using Edges = std::array<T, 4>;

// A stretch of rich text. What it does not set is as in the font of its node.
struct RichTextSpan {
  std::string text;
  std::optional<double> font_size;
  std::optional<std::string> font_family;
  std::optional<std::string> font_weight;
  std::optional<std::string> font_style;
  std::optional<Rgb> color;
  bool underline = false;
  bool line_through = false;
  // Of its paragraph.
  std::optional<types::TextAlign> text_align;
  double margin_left = 0;

  friend bool operator==(const RichTextSpan&, const RichTextSpan&) = default;
};

using RichTextSpans = std::vector<RichTextSpan>;

// `text` in the styles of its spans, or all like `plain` if they do not spell it out: then a script
// or the data have put it in their place.
std::vector<text::TextRun> styled_runs(std::string_view text, text::TextRun plain,
                                       const RichTextSpans& spans);

// Of a box, of a field's widget or of a shape.
struct BorderStyle {
  // Of the first edge that is drawn. The edges have their own only when they differ.
  std::optional<double> border_thickness;
  std::optional<Rgb> border_color;
  std::optional<std::string> border_stroke;
  std::optional<Edges<double>> edge_thicknesses;
  std::optional<Edges<Rgb>> edge_colors;
  std::optional<Edges<std::string>> edge_strokes;
  Edges<bool> edge_visible = {true, true, true, true};
  std::optional<double> corner_radius;
  std::optional<Rgb> fill_color;
};

struct FormNodeStyle : BorderStyle {
  // The font as it is written. Text is measured and drawn in the node's FontMetrics.
  std::optional<double> font_size;
  std::optional<std::string> typeface;
  std::optional<std::string> generic_family;
  std::optional<std::string> font_weight;
  std::optional<std::string> font_posture;
  std::optional<Rgb> font_color;
  std::optional<double> font_horizontal_scale;  // a ratio
  std::optional<double> letter_spacing;
  bool underline = false;
  bool line_through = false;
  RichTextSpans rich_text_spans;  // none if all the text is in that font
  RichTextSpans caption_spans;    // the same of the caption

  // The paragraph.
  std::optional<double> space_above;
  std::optional<double> space_below;
  std::optional<double> margin_left;
  std::optional<double> margin_right;
  std::optional<double> line_height;
  std::optional<double> text_indent;
  std::optional<VerticalAlign> v_align;
  // Of the box in a flowing parent. The alignment of its text is in the node's FontMetrics.
  std::optional<types::TextAlign> h_align;

  // Around a field's value, inside the border of the whole box.
  std::optional<BorderStyle> widget_border;
  // What the value leaves free at either side.
  double widget_padding() const { return widget_border && widget_border->border_thickness ? 2 : 0; }

  // Between a field's box and its value.
  std::optional<double> field_inset_top;
  std::optional<double> field_inset_right;
  std::optional<double> field_inset_bottom;
  std::optional<double> field_inset_left;

  // A check or radio button.
  double check_size = 10;
  bool check_at_right = false;
  std::optional<std::string> check_mark;  // check, circle, cross, diamond, square or star
  std::optional<std::string> check_on_value;
  std::optional<std::string> check_off_value;
  std::optional<std::string> check_neutral_value;
};

// The instances of one template element share their style.
using SharedStyle = std::shared_ptr<const FormNodeStyle>;

// A style that sets nothing.
SharedStyle default_style();

}  // namespace xfa_layout_engine::form
