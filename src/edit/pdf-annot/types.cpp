#include "edit/pdf-annot/types.h"

#include <algorithm>
#include <iterator>

namespace pdf_annot {
namespace {

constexpr std::string_view kNames[] = {
    "Text",    "Link",      "FreeText",  "Line",      "Square",         "Circle",
    "Polygon", "PolyLine",  "Highlight", "Underline", "Squiggly",       "StrikeOut",
    "Stamp",   "Caret",     "Ink",       "Popup",     "FileAttachment", "Sound",
    "Widget",  "Watermark", "Redact",    "Movie",     "Unknown"};
static_assert(std::size(kNames) == static_cast<size_t>(AnnotationType::Unknown) + 1);

}  // namespace

AnnotationType annotation_type_from_name(std::string_view name) {
  const auto* found = std::ranges::find(kNames, name);
  if (found == std::end(kNames)) return AnnotationType::Unknown;
  return static_cast<AnnotationType>(found - kNames);
}

std::string_view type_name(AnnotationType type) { return kNames[static_cast<size_t>(type)]; }

}  // namespace pdf_annot
