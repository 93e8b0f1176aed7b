#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "base/geometry/path.h"
#include "xfa/xfa-layout-engine/style.h"

namespace pdf_xfa::render {

using xfa_layout_engine::form::Rgb;

struct Pen {
  enum class Pattern { Solid, Dashed, Dotted };

  double width = 0.5;
  Rgb color;
  Pattern pattern = Pattern::Solid;

  friend bool operator==(const Pen&, const Pen&) = default;
};

// The content stream of one page. It takes the layout's coordinates, in which y grows downward.
class Canvas {
 public:
  explicit Canvas(double page_height) : page_height_(page_height) {}

  void fill(const geometry::Path& path, Rgb color);
  void stroke(const geometry::Path& path, const Pen& pen);
  void draw_image(std::string_view resource, const geometry::Rect& area);

  // `show` is for between these two. `condensing` scales the glyphs' widths.
  void begin_text(geometry::Point baseline_start, Rgb color, double condensing);
  void show(std::string_view font_resource, double size, std::string_view codes);
  void end_text() { content_ += "ET\n"; }

  void begin_clip(const geometry::Rect& area);
  void end_clip() { content_ += "Q\n"; }

  // Turns what follows counter-clockwise.
  void begin_turn(geometry::Point center, int quarters);
  void end_turn() { content_ += "Q\n"; }

  const std::string& content() const { return content_; }

 private:
  void write(std::initializer_list<double> operands, std::string_view op);
  void write(Rgb color, std::string_view op);
  void write(const geometry::Path& path);

  double page_height_;
  std::string content_;
};

}  // namespace pdf_xfa::render
