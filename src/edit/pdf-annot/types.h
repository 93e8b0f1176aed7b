#pragma once

#include <cstdint>
#include <string_view>

namespace pdf_annot {

// The /Subtype of an annotation that is read (ISO 32000-2, 12.5.6).
enum class AnnotationType : uint8_t {
  Text,
  Link,
  FreeText,
  Line,
  Square,
  Circle,
  Polygon,
  PolyLine,
  Highlight,
  Underline,
  Squiggly,
  StrikeOut,
  Stamp,
  Caret,
  Ink,
  Popup,
  FileAttachment,
  Sound,
  Widget,
  Watermark,
  Redact,
  Movie,
  Unknown,
};

// The name must be spelled exactly.
AnnotationType annotation_type_from_name(std::string_view name);
std::string_view type_name(AnnotationType type);

}  // namespace pdf_annot
