#pragma once

#include <memory>

#include "api/editing-facade/document.h"
#include "api/tavorine/binding/class.h"

namespace tavorine {

// Python's `TextEditor`. Unlike the other classes it raises only built-in exceptions.
struct PyTextEditor {
  static void describe(py::Class<PyTextEditor>& c);
  size_t file_size() const { return document->file_size(); }

  std::unique_ptr<document::PdfDocument> document;
};

}  // namespace tavorine
