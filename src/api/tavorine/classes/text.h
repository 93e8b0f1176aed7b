#pragma once

#include <memory>

#include "api/pdf-engine/text/span.h"
#include "api/tavorine/binding/class.h"

namespace tavorine {

// Python's `TextBlock`.
struct PyTextBlock {
  explicit PyTextBlock(pdf_engine::text::TextBlock value)
      : block(std::make_shared<pdf_engine::text::TextBlock>(std::move(value))) {}

  static void describe(py::Class<PyTextBlock>& c);

  std::shared_ptr<const pdf_engine::text::TextBlock> block;
};

// Python's `TextSpan`. It shares ownership of its block.
struct PyTextSpan {
  static void describe(py::Class<PyTextSpan>& c);

  std::shared_ptr<const pdf_engine::text::TextSpan> span;
};

}  // namespace tavorine
