#pragma once

#include <memory>

#include "api/pdf-engine/document.h"
#include "api/tavorine/binding/class.h"
#include "api/tavorine/editable_model.h"

namespace tavorine {

// Python's `Document`.
struct PyDocument {
  static void describe(py::Class<PyDocument>& c);
  size_t file_size() const { return engine->data().bytes().size(); }

  // The document as it was opened, which every reading method sees. Its pages share it.
  std::shared_ptr<const pdf_engine::PdfDocument> engine;
  // What the changing methods work on, and `save` writes.
  std::unique_ptr<EditableModel> editable = std::make_unique<EditableModel>();
};

void add_open_pdf(const py::Object& module);

}  // namespace tavorine
