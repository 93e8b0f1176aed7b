/*
 * Draws the appearance of each kind of annotation into an AppearanceStreamBuilder.
 * draw_appearance() hands over to a custom drawing if there is one, and otherwise runs a
 * short-lived Drawing, inside a graphics state if opacity or blending calls for it. Coordinates
 * given in page space are moved to the box at the origin, while the other shapes are laid out from
 * the size of the box. The builder also uses graphics_state(), uses_font() and shown_text() to
 * gather resources, so their answers must match what is drawn.
 */
#include "edit/pdf-annot/drawing.h"

#include <algorithm>

namespace pdf_annot {
namespace {

using Kind = AnnotationKind;

constexpr Color kBlack{0, 0, 0};
constexpr Color kWhite{1, 1, 1};
constexpr Color kRed{1, 0, 0};
constexpr Color kYellow{1, 1, 0};
constexpr Color kNotePaper{1, 1, 0.6};

// Keeps underlines and the like visible when the border width is 0.
constexpr double kThinnestMarkup = 0.5;
constexpr double kSquiggleStep = 4;
constexpr double kSquiggleHeight = 2;
// Far wider than any page; a box that needs more gets longer steps.
constexpr double kMaxSquiggleSteps = 100'000;

class Drawing {
 public:
  Drawing(const AnnotationBuilder& annotation, const pdf_manip::TextFont& font,
          AppearanceStreamBuilder& out)
      : annotation_(annotation), font_(font), out_(out) {}

  void draw() {
    switch (annotation_.kind) {
      case Kind::Square: return square();
      case Kind::Circle: return circle();
      case Kind::Line: return line();
      case Kind::Highlight: return out_.filled_rect(annotation_.color.value_or(kYellow));
      case Kind::Underline: return rule(0);
      case Kind::StrikeOut: return rule(out_.height() / 2);
      case Kind::Squiggly: return squiggle();
      case Kind::FreeText: return free_text();
      case Kind::Text:
        return out_.filled_stroked_rect(kNotePaper, color(), annotation_.border_width);
      case Kind::Stamp: return stamp();
      case Kind::Ink: return ink();
      case Kind::Polygon:
      case Kind::PolyLine: return polygon();
      // A link draws nothing, so its appearance stream stays empty.
      case Kind::Link: return;
    }
  }

 private:
  Color color() const { return annotation_.color.value_or(kBlack); }

  // Each of these three opens a graphics state.
  void begin_stroke(double line_width, std::optional<Color> interior = std::nullopt) {
    out_.save_state();
    if (interior) out_.set_fill_color(*interior);
    out_.set_stroke_color(color());
    out_.set_line_width(line_width);
  }
  void begin_dashed_stroke(std::optional<Color> interior = std::nullopt) {
    begin_stroke(annotation_.border_width, interior);
    if (annotation_.dash_pattern) out_.set_dash_pattern(*annotation_.dash_pattern, 0);
  }
  void begin_markup() { begin_stroke(std::max(annotation_.border_width, kThinnestMarkup)); }

  void end_stroke() {
    out_.stroke();
    out_.restore_state();
  }

  // Fills only if begin_stroke() was given the same interior colour; otherwise the fill would take
  // whatever colour is current.
  void paint_closed_path() { annotation_.interior_color ? out_.fill_and_stroke() : out_.stroke(); }

  // False if there is not one point.
  bool path_through(std::span<const double> coordinates) {
    // Takes the numbers in pairs and ignores an odd one at the end: 100, 200, 105, 205, 107 gives
    // two points.
    for (size_t i = 0; i + 1 < coordinates.size(); i += 2) {
      // From page space to the box: with a rectangle from 100, 200, the point 101, 202 becomes 1,
      // 2.
      const double x = coordinates[i] - annotation_.rect.x0;
      const double y = coordinates[i + 1] - annotation_.rect.y0;
      i == 0 ? out_.move_to(x, y) : out_.line_to(x, y);
    }
    return coordinates.size() >= 2;
  }

  void path_across(double y) {
    out_.move_to(0, y);
    out_.line_to(out_.width(), y);
  }

  void square() {
    if (annotation_.interior_color) {
      out_.filled_stroked_rect(*annotation_.interior_color, color(), annotation_.border_width);
    } else {
      out_.stroked_rect(color(), annotation_.border_width);
    }
  }

  void circle() {
    begin_stroke(annotation_.border_width, annotation_.interior_color);
    out_.ellipse();
    paint_closed_path();
    out_.restore_state();
  }

  void line() {
    begin_dashed_stroke();
    if (annotation_.line) {
      path_through(*annotation_.line);
    } else {
      path_across(out_.height() / 2);
    }
    end_stroke();
  }

  void rule(double y) {
    begin_markup();
    path_across(y);
    end_stroke();
  }

  void squiggle() {
    begin_markup();
    // Bounds the number of operators by stretching the steps: a box 1,000,000 wide gets steps of
    // 10 instead of 4.
    const double step = std::max(kSquiggleStep, out_.width() / kMaxSquiggleSteps);
    double y = kSquiggleHeight;
    out_.move_to(0, y);
    for (double x = 0; x < out_.width();) {
      x += step;
      // Flips between 2 and 0. The last step is cut off at the edge, so a width of 10 has its
      // points at 0, 4, 8 and 10.
      y = kSquiggleHeight - y;
      out_.line_to(std::min(x, out_.width()), y);
    }
    end_stroke();
  }

  void free_text() {
    constexpr double kSize = 12;
    constexpr double kPadding = 2;
    // Of the font size: from the descenders up to the accents of capitals.
    constexpr double kDescent = 0.22;
    constexpr double kLineBox = 1.15;
    const double border = annotation_.border_width;
    out_.filled_stroked_rect(kWhite, color(), border);
    // The largest size whose line fits between the borders, but at most 12. Height 13.5 with
    // border 1 leaves 11.5, which gives 10; a box too low for its borders still gets 1.
    const double size = std::clamp((out_.height() - 2 * border) / kLineBox, 1.0, kSize);
    const double top = out_.height() - border - kPadding;
    // The baseline lies one font size below the padded top, unless descenders would then run into
    // the lower border. At height 50 and size 12 it is 35; at height 13.5 and size 10 it is raised
    // from 0.5 to 3.2.
    text(color(), size, border + kPadding, std::max(top - size, border + kDescent * size));
  }

  void stamp() {
    constexpr double kSize = 18;
    out_.stroked_rect(kRed, 2);
    // Centres by font size alone: in a box 20 high the baseline is at 1.
    text(kRed, kSize, 4, (out_.height() - kSize) / 2);
  }

  void ink() {
    begin_stroke(annotation_.border_width);
    if (annotation_.ink_list) {
      for (const Coordinates& path : *annotation_.ink_list) {
        // Each path is stroked on its own, and one without a point is passed over, so no stroke
        // operator stands without a path.
        if (path_through(path)) out_.stroke();
      }
    }
    out_.restore_state();
  }

  void polygon() {
    begin_dashed_stroke(annotation_.interior_color);
    // Missing or empty vertices leave just the saved and restored state, with nothing painted.
    if (annotation_.vertices && path_through(*annotation_.vertices)) {
      if (annotation_.kind == Kind::Polygon) {
        out_.close_path();
        paint_closed_path();
      } else {
        out_.stroke();
      }
    }
    out_.restore_state();
  }

  void text(Color color, double size, double x, double y) {
    const std::string text = shown_text(annotation_);
    if (!text.empty()) out_.text(text, font_, kFontName, color, size, x, y);
  }

  // References only, so a Drawing must not outlive its arguments; draw_appearance() uses it within
  // a single expression.
  const AnnotationBuilder& annotation_;
  const pdf_manip::TextFont& font_;
  AppearanceStreamBuilder& out_;
};

}  // namespace

std::optional<tavorine_morsane::Dictionary> graphics_state(const AnnotationBuilder& annotation) {
  // A highlight has a state even without an opacity, since it must multiply with the page to keep
  // the text beneath readable.
  const bool lets_text_through = annotation.kind == Kind::Highlight;
  if (!lets_text_through && !annotation.opacity) return std::nullopt;
  tavorine_morsane::Dictionary state{{"Type", "ExtGState"}};
  if (annotation.opacity) {
    // The lower-case entry applies to fills and the upper-case one to strokes; a drawing may use
    // both.
    state.set("ca", *annotation.opacity);
    state.set("CA", *annotation.opacity);
  }
  if (lets_text_through) state.set("BM", "Multiply");
  return state;
}

bool uses_font(const AnnotationBuilder& annotation) {
  return annotation.kind == Kind::FreeText || annotation.kind == Kind::Stamp;
}

// The font is chosen, filled with characters and used for drawing from this one result, so that
// the three agree. Only free text and stamps have a text.
std::string shown_text(const AnnotationBuilder& annotation) {
  std::optional<std::string> text;
  if (annotation.kind == Kind::FreeText) text = annotation.contents;
  if (annotation.kind == Kind::Stamp) text = annotation.icon_name;
  return pdf_manip::TextFont::drawable(text.value_or(""));
}

void draw_appearance(const AnnotationBuilder& annotation, const pdf_manip::TextFont& font,
                     AppearanceStreamBuilder& out) {
  // Comes before the graphics state, so a custom drawing has to set and restore its own.
  if (annotation.custom_appearance) return annotation.custom_appearance(out);
  if (!graphics_state(annotation)) return Drawing(annotation, font, out).draw();
  out.save_state();
  out.set_graphics_state(kGraphicsStateName);
  Drawing(annotation, font, out).draw();
  out.restore_state();
}

}  // namespace pdf_annot
