// New annotations for the editable model.
//
//   auto builder = AnnotationBuilder::highlight(rect);
//   builder.contents = "Check this";
//   TRY_ASSIGN(const ObjectId id, builder.build(document));
//   TRY(add_annotation_to_page(document, 1, id));
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "edit/pdf-annot/appearance_writer.h"
#include "edit/pdf-annot/error.h"
#include "model/morsane/document.h"

namespace pdf_annot {

// The subtypes that can be built.
enum class AnnotationKind : uint8_t {
  Square,
  Circle,
  Line,
  Highlight,
  Underline,
  StrikeOut,
  Squiggly,
  FreeText,
  Text,
  Stamp,
  Ink,
  Polygon,
  PolyLine,
  Link,
};

enum class LineEnding : uint8_t {
  None,
  Square,
  Circle,
  Diamond,
  OpenArrow,
  ClosedArrow,
  Butt,
  ROpenArrow,
  RClosedArrow,
  Slash,
};

// x, y, x, y and so on, in the page's space.
using Coordinates = std::vector<double>;

// What an annotation is to be. A member that is not set is not written.
struct AnnotationBuilder {
  static constexpr uint32_t kPrintFlag = 4;

  // Translucent yellow.
  static AnnotationBuilder highlight(const geometry::Rect& rect);
  // `font_size` goes into /DA, for viewers that edit the text. It is drawn at 12 points, or smaller
  // in a box that is too low for a line of that size.
  static AnnotationBuilder free_text(const geometry::Rect& rect, std::string_view text,
                                     double font_size);

  void quad_points_from_rect(const geometry::Rect& area);

  // Adds the annotation, its appearance and the resources of that, but to no page. Text that the
  // standard faces lack gets no appearance, so that the viewer draws it. Fails with InvalidRect,
  // and adds nothing, if `rect` has no area or does not fit PDF's real numbers.
  Result<tavorine_morsane::ObjectId> build(tavorine_morsane::Document& document) const;

  AnnotationKind kind = AnnotationKind::Square;
  geometry::Rect rect;
  std::optional<Color> color;
  std::optional<Color> interior_color;
  std::optional<double> opacity;
  double border_width = 1;
  // How far free text is turned, counter-clockwise, so that it is upright on a page shown turned.
  uint8_t quarter_turns = 0;
  std::optional<std::vector<double>> dash_pattern;
  uint32_t flags = kPrintFlag;
  std::optional<std::string> contents;
  std::optional<Coordinates> quad_points;
  std::optional<std::array<double, 4>> line;
  std::optional<std::array<LineEnding, 2>> line_endings;
  std::optional<std::vector<Coordinates>> ink_list;
  std::optional<Coordinates> vertices;
  std::optional<std::string> default_appearance;
  std::optional<int64_t> quadding;
  // Also the label of a stamp.
  std::optional<std::string> icon_name;
  std::optional<std::string> uri;
  std::optional<std::string> destination;
  // Draws in place of the kind's own appearance.
  std::function<void(AppearanceStreamBuilder&)> custom_appearance;
};

}  // namespace pdf_annot
