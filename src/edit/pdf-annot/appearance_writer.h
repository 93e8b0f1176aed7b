#pragma once

#include <span>
#include <string_view>

#include "edit/pdf-manip/fonts/text_font.h"
#include "model/morsane/content.h"

namespace pdf_annot {

// Each from 0 to 1.
struct Color {
  double red = 0;
  double green = 0;
  double blue = 0;

  tavorine_morsane::Array components() const { return {red, green, blue}; }
};

// Collects the content of an appearance stream whose box lies at the origin.
class AppearanceStreamBuilder {
 public:
  AppearanceStreamBuilder(double width, double height) : width_(width), height_(height) {}

  double width() const { return width_; }
  double height() const { return height_; }

  void save_state() { add("q"); }
  void restore_state() { add("Q"); }
  void set_graphics_state(std::string_view resource_name);
  void set_fill_color(Color color) { add("rg", color.components()); }
  void set_stroke_color(Color color) { add("RG", color.components()); }
  void set_line_width(double width) { add("w", {width}); }
  void set_dash_pattern(std::span<const double> dashes, double phase);

  void move_to(double x, double y) { add("m", {x, y}); }
  void line_to(double x, double y) { add("l", {x, y}); }
  void curve_to(double x1, double y1, double x2, double y2, double x3, double y3);
  void rect(double x, double y, double width, double height);
  void close_path() { add("h"); }
  // The closed path that touches the four sides of the box.
  void ellipse();

  void stroke() { add("S"); }
  void fill_and_stroke() { add("B"); }

  // These paint the whole box, a border lying inside it, and leave the graphics state as it was.
  void filled_rect(Color color);
  void stroked_rect(Color color, double line_width);
  void filled_stroked_rect(Color fill_color, Color stroke_color, double line_width);

  // Shows UTF-8 text, line by line, in a font that has all its characters.
  void text(std::string_view text, const pdf_manip::TextFont& font, std::string_view font_name,
            Color color, double size, double x, double y);

  support::ByteVector encode() const { return content_.encode(); }

 private:
  void add(std::string_view op, tavorine_morsane::Array operands = {});
  void border(Color color, double line_width);

  tavorine_morsane::Content content_;
  double width_;
  double height_;
};

}  // namespace pdf_annot
