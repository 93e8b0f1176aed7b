/*
 * Carries the reason why an annotation could not be built: a kind, plus fields that only some
 * kinds fill, with a Result alias that holds no value by default.
 */
#pragma once

#include <cstdint>
#include <string>

#include "base/support/result.h"

namespace pdf_annot {

struct AnnotBuildError {
  enum Kind : uint8_t { PageOutOfRange, AppearanceEncode, InvalidRect, PageMutationFailed };

  // "InvalidRect", "PageOutOfRange(7, 3)"
  std::string debug_text() const;

  Kind kind;
  // Of PageOutOfRange.
  uint64_t page_number = 0;
  size_t page_count = 0;
  // Of AppearanceEncode.
  std::string detail;
};

template <typename T = void>
using Result = support::Result<T, AnnotBuildError>;
using support::fail;

}  // namespace pdf_annot
