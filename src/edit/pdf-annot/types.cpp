/*
 * Translates between annotation types and their /Subtype names, in both directions through one
 * table.
 */
#include "edit/pdf-annot/types.h"

#include "base/support/enum_table.h"

namespace pdf_annot {
namespace {

using enum AnnotationType;
// Has a row for each enumerator, Unknown included, in the order of declaration. A new enumerator
// needs its row here, since both lookups rely on it.
constexpr support::EnumTable<AnnotationType, std::string_view> kNames = {
    {{Text, "Text"},
     {Link, "Link"},
     {FreeText, "FreeText"},
     {Line, "Line"},
     {Square, "Square"},
     {Circle, "Circle"},
     {Polygon, "Polygon"},
     {PolyLine, "PolyLine"},
     {Highlight, "Highlight"},
     {Underline, "Underline"},
     {Squiggly, "Squiggly"},
     {StrikeOut, "StrikeOut"},
     {Stamp, "Stamp"},
     {Caret, "Caret"},
     {Ink, "Ink"},
     {Popup, "Popup"},
     {FileAttachment, "FileAttachment"},
     {Sound, "Sound"},
     {Widget, "Widget"},
     {Watermark, "Watermark"},
     {Redact, "Redact"},
     {Movie, "Movie"},
     {Unknown, "Unknown"}}};

}  // namespace

AnnotationType annotation_type_from_name(std::string_view name) {
  // A name without a row, such as "text" in lower case, is no error but becomes Unknown.
  return kNames.find(name).value_or(AnnotationType::Unknown);
}

std::string_view type_name(AnnotationType type) { return kNames[type]; }

}  // namespace pdf_annot
