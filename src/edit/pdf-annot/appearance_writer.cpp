/*
 * Turns drawing calls into PDF content operators, which gather in content_ in call order until
 * encode() writes them out. Each call ends in add(), which appends one operator and checks
 * nothing, so the caller must set colours and widths before it starts a path, paint the path
 * afterwards, and pair each save with a restore.
 */
#include "edit/pdf-annot/appearance_writer.h"

#include "base/support/split.h"

namespace pdf_annot {
namespace {

using tavorine_morsane::Array;
using tavorine_morsane::Name;
using tavorine_morsane::String;

// How far the control points of a quarter circle of radius 1 lie from its ends.
constexpr double kQuarterCircle = 0.5523;
constexpr double kLeading = 1.2;

}  // namespace

void AppearanceStreamBuilder::add(std::string_view op, Array operands) {
  content_.operations.push_back({std::string(op), std::move(operands)});
}

void AppearanceStreamBuilder::set_graphics_state(std::string_view resource_name) {
  add("gs", {Name(resource_name)});
}

void AppearanceStreamBuilder::set_dash_pattern(std::span<const double> dashes, double phase) {
  add("d", {Array(dashes.begin(), dashes.end()), phase});
}

void AppearanceStreamBuilder::curve_to(double x1, double y1, double x2, double y2, double x3,
                                       double y3) {
  add("c", {x1, y1, x2, y2, x3, y3});
}

void AppearanceStreamBuilder::rect(double x, double y, double width, double height) {
  add("re", {x, y, width, height});
}

// Starts at the middle of the right side and goes round counter-clockwise in four curves, one for
// each quarter. In a 2 by 2 box the radii are 1, so the first control point is (2, 1.5523).
void AppearanceStreamBuilder::ellipse() {
  const double rx = width_ / 2;
  const double ry = height_ / 2;
  const double dx = kQuarterCircle * rx;
  const double dy = kQuarterCircle * ry;
  move_to(width_, ry);
  curve_to(width_, ry + dy, rx + dx, height_, rx, height_);
  curve_to(rx - dx, height_, 0, ry + dy, 0, ry);
  curve_to(0, ry - dy, rx - dx, 0, rx, 0);
  curve_to(rx + dx, 0, width_, ry - dy, width_, ry);
  close_path();
}

// Only builds the path; the caller paints it. A stroke is centred on its path, so the rectangle is
// set in by half the line width: width 2 in a 10 by 20 box gives 1 1 8 18.
void AppearanceStreamBuilder::border(Color color, double line_width) {
  set_stroke_color(color);
  set_line_width(line_width);
  rect(line_width / 2, line_width / 2, width_ - line_width, height_ - line_width);
}

void AppearanceStreamBuilder::filled_rect(Color color) {
  save_state();
  set_fill_color(color);
  rect(0, 0, width_, height_);
  add("f");
  restore_state();
}

void AppearanceStreamBuilder::stroked_rect(Color color, double line_width) {
  save_state();
  border(color, line_width);
  stroke();
  restore_state();
}

void AppearanceStreamBuilder::filled_stroked_rect(Color fill_color, Color stroke_color,
                                                  double line_width) {
  save_state();
  set_fill_color(fill_color);
  border(stroke_color, line_width);
  fill_and_stroke();
  restore_state();
}

void AppearanceStreamBuilder::text(std::string_view text, const pdf_manip::TextFont& font,
                                   std::string_view font_name, Color color, double size, double x,
                                   double y) {
  save_state();
  set_fill_color(color);
  add("BT");
  add("Tf", {Name(font_name), size});
  geometry::Point offset{x, y};
  for (const std::string_view line : support::split_lines(text)) {
    add("Td", {offset.x, offset.y});
    add("Tj", {String(font.encode(line))});
    // Td moves relative to the start of the previous line, so only the first offset is a position.
    // At size 10 each later line goes 12 down.
    offset = {0, -kLeading * size};
  }
  add("ET");
  restore_state();
}

}  // namespace pdf_annot
