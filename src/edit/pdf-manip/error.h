#pragma once

#include <cstdint>
#include <string>

#include "base/support/failure.h"
#include "base/support/file.h"
#include "base/support/result.h"
#include "model/morsane/error.h"

namespace pdf_manip::error {

enum class ManipErrorKind : uint8_t {
  Pdf,
  NeedsPassword,
  Io,
  EmptyPageRange,
  PageOutOfRange,
  DecryptionFailed,
  Other,  // the detail is the whole message
};

struct ManipError : support::Failure<ManipErrorKind> {
  using enum ManipErrorKind;

  ManipError(Kind kind, const std::string& detail = {});
  ManipError(const tavorine_morsane::Error& cause);
  ManipError(support::IoError cause) : ManipError(Io, cause.message()) {}

  std::string file;  // the one at fault, if that is known
};

}  // namespace pdf_manip::error

namespace pdf_manip {

using error::ManipError;
template <typename T = void>
using Result = support::Result<T, ManipError>;
using support::fail;

}  // namespace pdf_manip
