/*
 * Appends PDF operators to the content of one page and turns y around against the page height,
 * because PDF measures it upward. Numbers go through the `write` overloads, which put operands
 * before their operator. A clip or a turn opens a saved graphics state that its end call restores,
 * so these pairs must be closed and properly nested.
 */
#include "xfa/pdf-xfa/render/canvas.h"

#include <algorithm>

#include "base/support/binary_text.h"
#include "base/support/number_text.h"

namespace pdf_xfa::render {

using geometry::Point;
using geometry::Verb;

void Canvas::fill(const geometry::Path& path, Rgb color) {
  write(color, "rg");
  write(path);
  content_ += "f\n";
}

void Canvas::stroke(const geometry::Path& path, const Pen& pen) {
  content_ += "q\n";
  write(pen.color, "RG");
  write({pen.width}, "w");
  if (pen.pattern != Pen::Pattern::Solid) {
    // Thin lines get a pattern as if 0.5 wide, so that the gaps don't vanish. At width 1, dashed
    // gives "[4 2 ] 0 d" and dotted "[1 2 ] 0 d".
    const double unit = std::max(pen.width, 0.5);
    content_ += '[';
    write({pen.pattern == Pen::Pattern::Dashed ? 4 * unit : unit, 2 * unit}, "] 0 d");
  }
  write(path);
  content_ += "S Q\n";
}

void Canvas::draw_image(std::string_view resource, const geometry::Rect& area) {
  content_ += "q\n";
  // PDF draws an image in the unit square, so the matrix scales that to the area and moves its
  // origin to the area's lower left corner.
  write({area.width(), 0, 0, area.height(), area.x0, page_height_ - area.y1}, "cm");
  content_.append("/").append(resource).append(" Do Q\n");
}

void Canvas::begin_text(Point baseline_start, Rgb color, double condensing) {
  write(color, "rg BT");
  write({condensing, 0, 0, 1, baseline_start.x, page_height_ - baseline_start.y}, "Tm");
}

void Canvas::show(std::string_view font_resource, double size, std::string_view codes) {
  content_.append("/").append(font_resource).append(" ");
  write({size}, "Tf");
  // Hexadecimal needs no escapes, whatever bytes the codes hold.
  content_.append("<").append(support::to_hex(support::as_bytes(codes))).append("> Tj\n");
}

void Canvas::begin_clip(const geometry::Rect& area) {
  content_ += "q\n";
  // "W" takes the rectangle as the clip and "n" drops it without painting.
  write({area.x0, page_height_ - area.y1, area.width(), area.height()}, "re W n");
}

void Canvas::begin_turn(Point center, int quarters) {
  // The sine is the cosine of a quarter less: one quarter gives cosine 0 and sine 1, exactly.
  // `quarters` must not be negative, or the index would be.
  constexpr int kCosines[] = {1, 0, -1, 0};
  const double cosine = kCosines[quarters % 4];
  const double sine = kCosines[(quarters + 3) % 4];
  const double x = center.x;
  const double y = page_height_ - center.y;
  content_ += "q\n";
  // The last two operands keep the centre in place. For one quarter they are x + y and y - x,
  // which take (x, y) back to itself.
  write({cosine, sine, -sine, cosine, x - cosine * x + sine * y, y - sine * x - cosine * y}, "cm");
}

void Canvas::write(std::initializer_list<double> operands, std::string_view op) {
  // Far beyond any page, and still an integer to every reader.
  constexpr double kFarthest = 1e9;
  for (const double operand : operands) {
    support::append_decimal(content_, std::clamp(operand, -kFarthest, kFarthest));
    content_ += ' ';
  }
  content_.append(op) += '\n';
}

void Canvas::write(Rgb color, std::string_view op) {
  write({color.red / 255.0, color.green / 255.0, color.blue / 255.0}, op);
}

void Canvas::write(const geometry::Path& path) {
  const double h = page_height_;
  path.for_each([&](Verb verb, std::span<const Point> p) {
    if (verb == Verb::Close) return write({}, "h");
    if (verb != Verb::CurveTo) return write({p[0].x, h - p[0].y}, verb == Verb::MoveTo ? "m" : "l");
    write({p[0].x, h - p[0].y, p[1].x, h - p[1].y, p[2].x, h - p[2].y}, "c");
  });
}

}  // namespace pdf_xfa::render
