// Borders, shapes and check marks.
#pragma once

#include "xfa/pdf-xfa/render/canvas.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::render {

using xfa_layout_engine::form::BorderStyle;
using xfa_layout_engine::form::FormNodeStyle;

// Each does nothing unless the style has a fill, or a thickness.
void draw_fill(Canvas& canvas, const geometry::Rect& area, const BorderStyle& style);
void draw_border(Canvas& canvas, const geometry::Rect& area, const BorderStyle& style);

// A shape fills `area`, unless it has coordinates of its own within it.
void draw_shape(Canvas& canvas, const geometry::Rect& area, const BorderStyle& style,
                const xfa_layout_engine::form::Line& line);
void draw_shape(Canvas& canvas, const geometry::Rect& area, const BorderStyle& style,
                const xfa_layout_engine::form::Rectangle& rectangle);
void draw_shape(Canvas& canvas, const geometry::Rect& area, const BorderStyle& style,
                const xfa_layout_engine::form::Arc& arc);

// A square or round button at one side of `area`.
void draw_check_button(Canvas& canvas, const geometry::Rect& area, const FormNodeStyle& style,
                       bool is_round, bool is_on);

}  // namespace pdf_xfa::render
