#pragma once

#include <memory>
#include <vector>

#include "api/pdf-engine/metadata.h"
#include "api/tavorine/binding/class.h"

namespace tavorine {

// Python's `DocumentInfo`.
struct PyDocumentInfo : pdf_engine::DocumentMetadata {
  static void describe(py::Class<PyDocumentInfo>& c);
};

// Python's `Bookmark`. It shares ownership of the whole outline.
struct PyBookmark {
  static void describe(py::Class<PyBookmark>& c);
  static std::vector<PyBookmark> list(std::vector<pdf_engine::BookmarkItem> outline);

  std::shared_ptr<const pdf_engine::BookmarkItem> item;
};

}  // namespace tavorine
