#pragma once

#include <string>

#include "base/support/file.h"
#include "base/support/result.h"
#include "model/morsane/error.h"

namespace pdf_manip::error {

class ManipError {
 public:
  enum Kind : uint8_t {
    Pdf,
    Io,
    EmptyPageRange,
    PageOutOfRange,
    DecryptionFailed,
    Other,  // the detail is the whole message
  };

  ManipError(Kind kind, std::string detail = {}) : kind_(kind), detail_(std::move(detail)) {}
  ManipError(const tavorine_morsane::Error& cause) : ManipError(Pdf, cause.message()) {}
  ManipError(support::IoError cause) : ManipError(Io, cause.message()) {}

  Kind kind() const { return kind_; }
  std::string message() const;

 private:
  Kind kind_;
  std::string detail_;
};

}  // namespace pdf_manip::error

namespace pdf_manip {

using error::ManipError;
template <typename T = void>
using Result = support::Result<T, ManipError>;
using support::fail;

}  // namespace pdf_manip
