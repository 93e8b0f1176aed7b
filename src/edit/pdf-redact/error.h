/*
 * Defines the one error type of redaction, a kind with a message, and the Result that carries it
 * through the namespace.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/support/failure.h"
#include "base/support/file.h"
#include "edit/pdf-extract/error.h"
#include "model/morsane/error.h"

namespace pdf_redact::error {

enum class RedactErrorKind : uint8_t {
  Pdf,
  Io,
  PageOutOfRange,
  NoAreas,
  UnsupportedImageFilter,
  UnsupportedToUnicode,
  Other,
};

struct RedactError : support::Failure<RedactErrorKind> {
  using enum RedactErrorKind;
  using Failure::Failure;

  // These three are not explicit, so a failure from a lower layer converts by itself where a
  // RedactError is expected. The kind is chosen there, and the cause lives on only in the message.
  RedactError(const tavorine_morsane::Error& cause);
  RedactError(support::IoError cause);
  RedactError(const tavorine_extract::ExtractError& cause);

  static RedactError no_areas();
  static RedactError unsupported_image_filter(std::string_view filter);
  // `font` is a resource name.
  static RedactError unsupported_to_unicode(std::string_view font, std::string_view reason);
  static RedactError other(std::string message) { return {Other, std::move(message)}; }
};

}  // namespace pdf_redact::error

namespace pdf_redact {

using error::RedactError;
template <typename T = void>
using Result = support::Result<T, RedactError>;
using support::fail;

}  // namespace pdf_redact
