/*
 * Builds paths in layout coordinates for borders, shapes and check marks, and hands them to the
 * canvas. Arcs, marks and diagonal lines are laid out around a unit circle with y upward, then
 * mapped into their rectangle. An outline can give a box whole or edge by edge, and a pen is
 * worked out from the style for each edge. Fills come before strokes, so that the lines stay on
 * top.
 */
#include "xfa/pdf-xfa/render/figures.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace pdf_xfa::render {
namespace {

using geometry::Affine;
using geometry::Path;
using geometry::Point;
using geometry::Rect;
namespace form = xfa_layout_engine::form;

constexpr double kRadiansPerDegree = std::numbers::pi / 180;

// Maps the unit circle, with y upward, to the ellipse inscribed in `area`.
Affine inscribed(const Rect& area) {
  return {area.width() / 2, 0, 0, -area.height() / 2, area.center().x, area.center().y};
}

// Goes on from the path's end. Angles are in degrees, counter-clockwise from three o'clock.
void add_arc(Path& path, const Rect& area, double start, double sweep) {
  const Affine to_page = inscribed(area);
  // A piece spans at most about a quarter turn, beyond which one curve fits a circle badly. The
  // odd divisor keeps rounding from adding a piece: 90 degrees gives one and 360 gives four.
  const int pieces = 1 + static_cast<int>(std::abs(sweep) / 90.001);
  const double step = sweep / pieces * kRadiansPerDegree;
  // The usual length of a curve's handles on a unit circle, about 0.552 for a quarter turn. It
  // takes the sign of the step, so clockwise arcs work as well.
  const double handle = 4 * std::tan(step / 4) / 3;
  const auto turned = [&](int i) {
    return to_page * Affine::rotate(start * kRadiansPerDegree + i * step);
  };
  // On a path already begun, this line becomes the straight side between two rounded corners.
  path.empty() ? path.move_to(turned(0) * Point{1, 0}) : path.line_to(turned(0) * Point{1, 0});
  for (int i = 0; i < pieces; ++i) {
    path.curve_to(turned(i) * Point{1, handle}, turned(i + 1) * Point{1, -handle},
                  turned(i + 1) * Point{1, 0});
  }
}

Path ellipse(const Rect& area) {
  Path path;
  add_arc(path, area, 0, 360);
  path.close();
  return path;
}

Path polyline(std::initializer_list<Point> points, const Affine& transform = {}) {
  Path path;
  for (const Point p : points) {
    path.empty() ? path.move_to(transform * p) : path.line_to(transform * p);
  }
  return path;
}

// The edges of a box, numbered clockwise from the top. Each takes half of both its corners.
class Outline {
 public:
  Outline(const Rect& area, double radius)
      : area_(area), diameter_(std::fmin(2 * radius, std::fmin(area.width(), area.height()))) {}

  void add_edge(Path& path, int edge) const {
    // The top edge runs from 135 to 90 degrees in the top left corner and from 90 to 45 in the top
    // right one. The right edge goes on from 45, so consecutive edges meet without a gap.
    add_corner(path, edge, 135 - 90 * edge);
    add_corner(path, (edge + 1) % 4, 90 - 90 * edge);
  }

  Path whole() const {
    if (!(diameter_ > 0)) return Path::from_rect(area_);
    Path path;
    for (int edge = 0; edge < 4; ++edge) add_edge(path, edge);
    path.close();
    return path;
  }

 private:
  // Corner 0 is the top left one.
  void add_corner(Path& path, int corner, double start) const {
    const bool right = corner == 1 || corner == 2;
    const bool bottom = corner >= 2;
    const Point tip{right ? area_.x1 : area_.x0, bottom ? area_.y1 : area_.y0};
    // Without rounding a corner is just its tip, and an edge becomes one straight line.
    if (!(diameter_ > 0)) return path.empty() ? path.move_to(tip) : path.line_to(tip);
    // The corner's circle lies in a square that reaches from the tip into the box, to the left for
    // a right corner and upward for a bottom one.
    const Point inward{right ? -diameter_ : diameter_, bottom ? -diameter_ : diameter_};
    add_arc(path, Rect::spanning(tip, tip + inward), start, -45);
  }

  Rect area_;
  double diameter_;
};

// Nothing for an edge that is not drawn.
std::optional<Pen> pen_of(const BorderStyle& style, int edge = 0) {
  // The common thickness must be present even when each edge has its own.
  if (!style.border_thickness || !style.edge_visible[edge]) return std::nullopt;
  // Values given per edge take precedence over the common ones, here and below.
  const auto stroke = style.edge_strokes ? (*style.edge_strokes)[edge] : style.border_stroke;
  const Pen pen{style.edge_thicknesses ? (*style.edge_thicknesses)[edge] : *style.border_thickness,
                style.edge_colors ? (*style.edge_colors)[edge] : style.border_color.value_or(Rgb()),
                stroke == "dashed"   ? Pen::Pattern::Dashed
                : stroke == "dotted" ? Pen::Pattern::Dotted
                                     : Pen::Pattern::Solid};
  // PDF draws a line of width 0 as thin as the device can, so such an edge must be left out
  // altogether.
  return pen.width > 0 ? std::optional(pen) : std::nullopt;
}

void stroke_edges(Canvas& canvas, const Outline& outline, const BorderStyle& style) {
  const std::array pens{pen_of(style, 0), pen_of(style, 1), pen_of(style, 2), pen_of(style, 3)};
  // Four equal pens draw one closed path, which joins the corners properly and carries a dash
  // pattern around them. Otherwise each visible edge is stroked by itself.
  if (pens[0] && std::ranges::count(pens, pens[0]) == 4) {
    return canvas.stroke(outline.whole(), *pens[0]);
  }
  for (int edge = 0; edge < 4; ++edge) {
    if (!pens[edge]) continue;
    Path path;
    outline.add_edge(path, edge);
    canvas.stroke(path, *pens[edge]);
  }
}

void fill_and_stroke(Canvas& canvas, const Path& path, const BorderStyle& style) {
  if (style.fill_color) canvas.fill(path, *style.fill_color);
  // A path that isn't split into edges takes the pen of edge 0.
  if (const auto pen = pen_of(style)) canvas.stroke(path, *pen);
}

template <typename Shape>
Rect area_of(const Shape& shape, const Rect& area) {
  // Width and height both zero mean that the shape has no place of its own. Otherwise its position
  // counts from the area's corner: x = 5 in an area that starts at 100 gives 105.
  if (shape.width == 0 && shape.height == 0) return area;
  const Point corner{area.x0 + shape.x, area.y0 + shape.y};
  return Rect::spanning(corner, corner + Point{shape.width, shape.height});
}

Path star(const Affine& to_page) {
  Path path = polyline({{0, 1}}, to_page);
  // Steps of 144 degrees visit every second of five points, which gives a star whose lines cross.
  // The fill closes it and, by the nonzero rule, covers the middle too.
  for (int i = 1; i < 5; ++i) {
    path.line_to(to_page * Affine::rotate(144 * i * kRadiansPerDegree) * Point{0, 1});
  }
  return path;
}

void draw_mark(Canvas& canvas, const Rect& area, std::string_view mark, Rgb color) {
  const Affine to_page = inscribed(area);
  const Pen pen{1, color};
  // The circle is drawn slightly smaller than the area and the star slightly larger; the other
  // marks use it as it is.
  if (mark == "circle") return canvas.fill(ellipse(area.inflated(-0.5, -0.5)), color);
  if (mark == "square") return canvas.fill(Path::from_rect(area), color);
  if (mark == "star") return canvas.fill(star(inscribed(area.inflated(1, 1))), color);
  if (mark == "diamond") {
    return canvas.fill(polyline({{0, 1}, {1, 0}, {0, -1}, {-1, 0}}, to_page), color);
  }
  if (mark == "check") return canvas.stroke(polyline({{-1, 0}, {-0.3, -1}, {1, 1}}, to_page), pen);
  // "cross" and any unknown mark end up here as two diagonals.
  canvas.stroke(polyline({{-1, -1}, {1, 1}}, to_page), pen);
  canvas.stroke(polyline({{-1, 1}, {1, -1}}, to_page), pen);
}

}  // namespace

void draw_fill(Canvas& canvas, const Rect& area, const BorderStyle& style) {
  if (!style.fill_color) return;
  canvas.fill(Outline(area, style.corner_radius.value_or(0)).whole(), *style.fill_color);
}

void draw_border(Canvas& canvas, const Rect& area, const BorderStyle& style) {
  stroke_edges(canvas, Outline(area, style.corner_radius.value_or(0)), style);
}

void draw_shape(Canvas& canvas, const Rect& area, const BorderStyle& style,
                const form::Line& line) {
  const auto pen = pen_of(style);
  if (!pen) return;
  // Coordinates that are all zero stand for none, and the line then runs from corner to corner of
  // the area.
  if (line.x1 != 0 || line.y1 != 0 || line.x2 != 0 || line.y2 != 0) {
    return canvas.stroke(
        polyline({{line.x1, line.y1}, {line.x2, line.y2}}, Affine::translate(area.x0, area.y0)),
        *pen);
  }
  // With y upward, a rising line goes from (-1, -1), the bottom left, to (1, 1), the top right.
  const double left_end = line.rising ? -1 : 1;
  canvas.stroke(polyline({{-1, left_end}, {1, -left_end}}, inscribed(area)), *pen);
}

void draw_shape(Canvas& canvas, const Rect& area, const BorderStyle& style,
                const form::Rectangle& rectangle) {
  // A radius in the style overrides the rectangle's own.
  const Outline outline(area_of(rectangle, area), style.corner_radius.value_or(rectangle.radius));
  if (style.fill_color) canvas.fill(outline.whole(), *style.fill_color);
  stroke_edges(canvas, outline, style);
}

void draw_shape(Canvas& canvas, const Rect& area, const BorderStyle& style, const form::Arc& arc) {
  // A full turn or more is drawn as one closed ellipse, which also bounds the number of curve
  // pieces. Put this way, the test catches a sweep that is not a number, too.
  if (!(std::abs(arc.sweep_angle) < 360)) {
    return fill_and_stroke(canvas, ellipse(area_of(arc, area)), style);
  }
  Path path;
  // Whole turns are taken off the start, which leaves its direction unchanged.
  add_arc(path, area_of(arc, area), std::fmod(arc.start_angle, 360), arc.sweep_angle);
  // The arc stays open: a fill closes it along its chord, but the stroke doesn't draw that chord.
  fill_and_stroke(canvas, path, style);
}

void draw_check_button(Canvas& canvas, const Rect& area, const FormNodeStyle& style, bool is_round,
                       bool is_on) {
  // The button touches the left or right side of the area and is centred in its height.
  const double left = style.check_at_right ? area.x1 - style.check_size : area.x0;
  const double top = area.center().y - style.check_size / 2;
  const Rect button{left, top, left + style.check_size, top + style.check_size};
  const Path outline = is_round ? ellipse(button) : Path::from_rect(button);
  if (style.widget_border) {
    fill_and_stroke(canvas, outline, *style.widget_border);
  } else {
    canvas.stroke(outline, Pen());
  }
  if (!is_on) return;
  // The mark keeps a fifth of the button's size free on each side, so a button of 10 has a mark of
  // 6.
  draw_mark(canvas, button.inflated(-style.check_size / 5, -style.check_size / 5),
            style.check_mark.value_or(is_round ? "circle" : "cross"),
            style.font_color.value_or(Rgb()));
}

}  // namespace pdf_xfa::render
