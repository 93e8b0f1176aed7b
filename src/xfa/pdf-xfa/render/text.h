#pragma once

#include <span>
#include <string>

#include "xfa/pdf-xfa/render/canvas.h"
#include "xfa/pdf-xfa/render/fonts.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::render {

// How the lines of a node, or of its caption, are set.
struct TextStyle {
  static TextStyle of_node(const xfa_layout_engine::form::FormNode& node,
                           const xfa_layout_engine::form::FormNodeStyle& style);
  // What the caption does not set is as in `field`, but one that names a typeface has a whole font
  // of its own.
  static TextStyle of_caption(const xfa_layout_engine::types::Caption& caption, TextStyle field);

  font_data::StandardFont face() const;
  // Of one line, uncondensed.
  double drawn_width(std::string_view line) const;

  xfa_layout_engine::text::FontMetrics font;  // size, typeface and horizontal alignment
  xfa_layout_engine::types::VerticalAlign v_align = xfa_layout_engine::types::VerticalAlign::Top;
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool line_through = false;
  Rgb color;
  double line_height = 0;
  double first_line_indent = 0;
};

struct Lines {
  std::span<const std::string_view> texts;  // parts of one text
  std::span<const uint8_t> starts_paragraph;
};

enum class Overflow {
  Clip,
  Condense,  // to three quarters of a line's width at most; what is still too wide sticks out
};

// Whether the lines, as the layout measures them, stay inside `area`.
bool fits(Lines lines, const TextStyle& style, const geometry::Rect& area);

// The standard faces are wider than many that forms are made for. So where text would run out at
// the foot of `area`, this makes fewer and longer lines, as far as condensing can take them back. A
// text that misses a single line by a hair gets one in any case.
xfa_layout_engine::text::TextLayout wrap_to_fit(std::string_view text, const TextStyle& style,
                                                const geometry::Rect& area);

void draw_lines(Canvas& canvas, FontResources& fonts, Lines lines, const TextStyle& style,
                const geometry::Rect& area, Overflow overflow);

}  // namespace pdf_xfa::render
