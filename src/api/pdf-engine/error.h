#pragma once

#include <string>
#include <variant>

#include "api/pdf-engine/limits.h"
#include "base/support/file.h"
#include "base/support/result.h"
#include "model/pdf-syntax/load_error.h"

namespace pdf_engine {

struct InvalidPdf {
  std::string text;
};
struct PageOutOfRange {
  size_t index;
  size_t count;
};
struct RenderError {
  std::string text;
};
struct Encrypted {
  std::string text;
  bool needs_password;  // as LoadPdfError says
};
struct InvalidPageGeometry {
  float width;
  float height;
  std::string reason;
};
struct XfaFlattenFailed {
  std::string text;
};
struct LimitExceeded {
  limits::LimitError limit;
};

// It has no message: each caller words its own.
using EngineError = std::variant<InvalidPdf, PageOutOfRange, RenderError, support::IoError,
                                 Encrypted, InvalidPageGeometry, XfaFlattenFailed, LimitExceeded>;

EngineError from_load_error(const pdf_syntax::LoadPdfError& error);

// For developers: the kind and its details, as in `PageOutOfRange { index: 5, count: 2 }`.
std::string debug_text(const EngineError& error);

template <typename T = void>
using Result = support::Result<T, EngineError>;
using support::fail;

}  // namespace pdf_engine
