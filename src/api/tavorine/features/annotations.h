/*
 * Declares the value type that Python sees as an annotation, and the function that adds the
 * annotation methods to the document class.
 */
#pragma once

#include "api/tavorine/classes/document.h"
#include "api/tavorine/classes/page.h"

namespace tavorine {

// Python's `Annotation`.
struct PyAnnotation {
  static void describe(py::Class<PyAnnotation>& c);

  size_t page;
  // A view that owns nothing: the text it points to must outlive this object, so it suits fixed
  // type names, not temporary strings.
  std::string_view annot_type;
  Corners rect;
  std::optional<std::string> contents;
  std::optional<std::string> author;
};

// `get_annotations` and `add_annotation`
void add_annotation_methods(py::Class<PyDocument>& c);

}  // namespace tavorine
