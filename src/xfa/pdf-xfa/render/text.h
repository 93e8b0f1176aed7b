#pragma once

#include <optional>
#include <span>
#include <vector>

#include "xfa/pdf-xfa/render/canvas.h"
#include "xfa/pdf-xfa/render/fonts.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::render {

using Lines = std::span<const xfa_layout_engine::text::TextLine>;
using xfa_layout_engine::text::TextRun;
using xfa_layout_engine::text::TextRuns;

// A text with all that says how its lines are set. It borrows the characters.
struct StyledText {
  // Without any run if the node has no caption. What a caption does not set for its font is as in
  // that of its field, but one that names a typeface has a whole font of its own.
  static StyledText of_caption(const xfa_layout_engine::form::FormNode& node,
                               const xfa_layout_engine::form::FormNodeStyle& style);

  xfa_layout_engine::text::TextLayout wrap(double width) const;

  std::vector<TextRun> runs;
  xfa_layout_engine::types::VerticalAlign v_align = xfa_layout_engine::types::VerticalAlign::Top;
  std::optional<double> line_height = std::nullopt;
  double first_line_indent = 0;
};

// Uncondensed.
double drawn_width(TextRuns line);

enum class Overflow {
  Clip,
  Condense,  // to three quarters of a line's width at most; what is still too wide sticks out
};

// Whether the lines, as the layout measures them, stay inside `area`.
bool fits(Lines lines, const StyledText& text, const geometry::Rect& area);

// The standard faces are wider than many that forms are made for. So where text would run out at
// the foot of `area`, this makes fewer and longer lines, as far as condensing can take them back. A
// text that misses a single line by a hair gets one in any case.
xfa_layout_engine::text::TextLayout wrap_to_fit(const StyledText& text, const geometry::Rect& area);

// `lines` are those of `text`.
void draw_lines(Canvas& canvas, FontResources& fonts, Lines lines, const StyledText& text,
                const geometry::Rect& area, Overflow overflow);

}  // namespace pdf_xfa::render
