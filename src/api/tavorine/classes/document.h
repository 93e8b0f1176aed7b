#pragma once

#include <memory>

#include "api/pdf-engine/document.h"
#include "api/tavorine/binding/class.h"

namespace tavorine {

// Python's `Document`.
struct PyDocument {
  static void describe(py::Class<PyDocument>& c);

  // The document as it was opened, which every reading method sees. Its pages share it.
  std::shared_ptr<const pdf_engine::PdfDocument> engine;
};

void add_open_pdf(const py::Object& module);

}  // namespace tavorine
