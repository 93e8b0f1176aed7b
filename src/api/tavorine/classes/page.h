#pragma once

#include <memory>

#include "api/pdf-engine/document.h"
#include "api/tavorine/binding/class.h"

namespace tavorine {

// Python's `Page`. It keeps its document open.
struct PyPage {
  static void describe(py::Class<PyPage>& c);
  size_t file_size() const { return engine->data().bytes().size(); }

  std::shared_ptr<const pdf_engine::PdfDocument> engine;
  size_t index;
};

// Python's `PageGeometry`.
struct PyPageGeometry : pdf_engine::PageBoxes {
  static void describe(py::Class<PyPageGeometry>& c);

  int degrees() const { return 90 * rotation; }
  // Of the visible box, after rotation.
  double width() const;
  double height() const;
};

// A rectangle as Python sees it: (x0, y0, x1, y1).
using Corners = std::tuple<double, double, double, double>;

}  // namespace tavorine
