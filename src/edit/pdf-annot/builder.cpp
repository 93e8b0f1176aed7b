/*
 * Turns an AnnotationBuilder into objects of the document. build() checks the rectangle first,
 * then fills the annotation dictionary from the members that are set, and last adds the
 * appearance: the drawing code fills a content stream, and add_resources() supplies the graphics
 * state and font which that stream names. Both sides ask the same functions of the drawing code
 * what is needed, so they have to be changed together.
 */
#include "edit/pdf-annot/builder.h"

#include <cmath>
#include <limits>
#include <utility>

#include "base/geometry/quarter_turns.h"
#include "base/support/enum_table.h"
#include "base/support/number_text.h"
#include "base/support/utf.h"
#include "edit/pdf-annot/drawing.h"
#include "model/morsane/text_string.h"

namespace pdf_annot {
namespace {

using pdf_manip::TextFont;
using tavorine_morsane::Array;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Document;
using tavorine_morsane::Name;
using tavorine_morsane::Object;
using tavorine_morsane::ObjectId;
using tavorine_morsane::Stream;
using tavorine_morsane::String;

// Serves both as the least side of a usable rectangle and as the tolerance for a border width of
// 1.
constexpr double kEpsilon = std::numeric_limits<double>::epsilon();

Name name_of(AnnotationKind kind) {
  using enum AnnotationKind;
  static constexpr support::EnumTable<AnnotationKind, std::string_view> kNames = {
      {{Square, "Square"},
       {Circle, "Circle"},
       {Line, "Line"},
       {Highlight, "Highlight"},
       {Underline, "Underline"},
       {StrikeOut, "StrikeOut"},
       {Squiggly, "Squiggly"},
       {FreeText, "FreeText"},
       {Text, "Text"},
       {Stamp, "Stamp"},
       {Ink, "Ink"},
       {Polygon, "Polygon"},
       {PolyLine, "PolyLine"},
       {Link, "Link"}}};
  return Name(kNames[kind]);
}

Name name_of(LineEnding ending) {
  using enum LineEnding;
  static constexpr support::EnumTable<LineEnding, std::string_view> kNames = {
      {{None, "None"},
       {Square, "Square"},
       {Circle, "Circle"},
       {Diamond, "Diamond"},
       {OpenArrow, "OpenArrow"},
       {ClosedArrow, "ClosedArrow"},
       {Butt, "Butt"},
       {ROpenArrow, "ROpenArrow"},
       {RClosedArrow, "RClosedArrow"},
       {Slash, "Slash"}}};
  return Name(kNames[ending]);
}

Array reals(std::span<const double> values) { return Array(values.begin(), values.end()); }

// The sides are checked as well as the corners, because two corners in range can lie too far
// apart: -3e38 and 3e38 are 6e38 apart, more than a float holds. The sign is ignored, so a
// rectangle with swapped corners passes.
bool is_usable(const geometry::Rect& rect) {
  for (const double value : {rect.x0, rect.y0, rect.x1, rect.y1, rect.width(), rect.height()}) {
    // Written as a negated comparison so that NaN, for which every comparison is false, is refused
    // too.
    if (!(std::abs(value) <= std::numeric_limits<float>::max())) return false;
  }
  return std::abs(rect.width()) >= kEpsilon && std::abs(rect.height()) >= kEpsilon;
}

// Adds the objects that the content stream refers to by name. The font is given just the
// characters of the shown text, so that text must be the same one that is drawn.
Dictionary add_resources(const AnnotationBuilder& annotation, const TextFont& text_font,
                         Document& document) {
  Dictionary resources;
  if (auto state = graphics_state(annotation)) {
    resources.set("ExtGState",
                  Dictionary{{kGraphicsStateName, document.add_object(*std::move(state))}});
  }
  if (uses_font(annotation)) {
    const std::u32string characters = support::to_utf32(shown_text(annotation));
    Object font = text_font.add_to(document, {characters.begin(), characters.end()});
    // The font can come back as a direct object; it is then added here, so that the resources hold
    // a reference in either case.
    if (!font.is<ObjectId>()) font = document.add_object(std::move(font));
    resources.set("Font", Dictionary{{kFontName, std::move(font)}});
  }
  return resources;
}

// The form is drawn upright in a box at the origin, and its matrix turns it to fit the rectangle.
// With one quarter turn, a rectangle 100 wide and 20 high is drawn in a box 20 wide and 100 high.
ObjectId add_appearance(const AnnotationBuilder& annotation, const TextFont& font,
                        Document& document) {
  geometry::Rect box{0, 0, std::abs(annotation.rect.width()), std::abs(annotation.rect.height())};
  const auto turned = geometry::quarter_turns(annotation.quarter_turns, box.width(), box.height());
  // Must follow the call above, which needs the sides as they are on the page. Swapping the far
  // corner is enough because the near one is at 0, 0.
  if (annotation.quarter_turns % 2 == 1) std::swap(box.x1, box.y1);
  AppearanceStreamBuilder content(box.width(), box.height());
  draw_appearance(annotation, font, content);

  Dictionary form{{"Type", "XObject"}, {"Subtype", "Form"}, {"BBox", box}};
  if (annotation.quarter_turns != 0) form.set("Matrix", turned);
  if (Dictionary resources = add_resources(annotation, font, document); !resources.empty()) {
    form.set("Resources", std::move(resources));
  }
  return document.add_object(Stream(std::move(form), content.encode()));
}

void set_shape_entries(const AnnotationBuilder& annotation, Dictionary& dict) {
  if (annotation.quad_points) dict.set("QuadPoints", reals(*annotation.quad_points));
  if (annotation.line) dict.set("L", reals(*annotation.line));
  if (annotation.line_endings) {
    const auto [start, end] = *annotation.line_endings;
    dict.set("LE", Array{name_of(start), name_of(end)});
  }
  if (annotation.ink_list) {
    Array paths;
    for (const Coordinates& path : *annotation.ink_list) paths.emplace_back(reals(path));
    dict.set("InkList", std::move(paths));
  }
  if (annotation.vertices) dict.set("Vertices", reals(*annotation.vertices));
  // A dashed border always states its width. A solid one is written only if its width is not 1,
  // which is what PDF assumes without /BS: width 1 writes nothing, width 2 writes /W 2 /S /S.
  if (annotation.dash_pattern) {
    dict.set("BS", Dictionary{{"W", annotation.border_width},
                              {"S", "D"},
                              {"D", reals(*annotation.dash_pattern)}});
  } else if (std::abs(annotation.border_width - 1) > kEpsilon) {
    dict.set("BS", Dictionary{{"W", annotation.border_width}, {"S", "S"}});
  }
}

}  // namespace

AnnotationBuilder AnnotationBuilder::highlight(const geometry::Rect& rect) {
  return {.kind = AnnotationKind::Highlight, .rect = rect, .color = Color{1, 1, 0}, .opacity = 0.4};
}

AnnotationBuilder AnnotationBuilder::free_text(const geometry::Rect& rect, std::string_view text,
                                               double font_size) {
  return {.kind = AnnotationKind::FreeText,
          .rect = rect,
          .contents = std::string(text),
          .default_appearance = "/Helv " + support::format_shortest(font_size) + " Tf 0 g"};
}

void AnnotationBuilder::quad_points_from_rect(const geometry::Rect& area) {
  // The corners go in rows, upper left, upper right, lower left, lower right, and not round the
  // outline. The area 100, 200, 110, 220 gives 100 220 110 220 100 200 110 200.
  quad_points = {area.x0, area.y1, area.x1, area.y1, area.x0, area.y0, area.x1, area.y0};
}

// Objects are added along the way, the annotation itself last. A caller that wants none of them
// left after an exception has to wrap the call in a Transaction.
Result<ObjectId> AnnotationBuilder::build(Document& document) const {
  if (!is_usable(rect)) return fail(AnnotBuildError{AnnotBuildError::InvalidRect});

  Dictionary dict{{"Type", "Annot"}, {"Subtype", name_of(kind)}, {"Rect", rect}, {"F", flags}};
  if (color) dict.set("C", color->components());
  if (interior_color) dict.set("IC", interior_color->components());
  if (opacity) dict.set("CA", *opacity);
  if (contents) dict.set("Contents", tavorine_morsane::text_string(*contents));
  set_shape_entries(*this, dict);
  if (default_appearance) dict.set("DA", String(*default_appearance));
  if (quadding) dict.set("Q", *quadding);
  if (icon_name) dict.set("Name", Name(*icon_name));
  if (uri) dict.set("A", Dictionary{{"S", "URI"}, {"URI", String(*uri)}});
  if (destination) dict.set("Dest", String(*destination));
  // Text that the built-in faces lack is left to the viewer to draw.
  if (const auto font = TextFont::for_text(shown_text(*this), font_data::StandardFont::Helvetica)) {
    // Kinds that show no text come through here as well and get their appearance.
    dict.set("AP", Dictionary{{"N", add_appearance(*this, *font, document)}});
  }
  return document.add_object(std::move(dict));
}

}  // namespace pdf_annot
