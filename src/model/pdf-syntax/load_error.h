#pragma once

#include <cstddef>
#include <string>

#include "base/support/result.h"
#include "model/pdf-syntax/crypto/decryptor.h"

namespace pdf_syntax {

// Why a document did not open.
struct LoadPdfError {
  enum class Kind { Decryption, Invalid, TooLarge };

  static LoadPdfError invalid() { return {.kind = Kind::Invalid}; }
  static LoadPdfError from(DecryptionError error) {
    return {.kind = Kind::Decryption, .decryption = error};
  }
  static LoadPdfError too_large(size_t entries, size_t pages) {
    return {.kind = Kind::TooLarge, .entries = entries, .pages = pages};
  }

  // "Decryption(PasswordProtected)", "Invalid" or "TooLarge(500001, 0)".
  std::string message() const;

  // Whether no password was given, or a wrong one.
  bool needs_password() const { return *this == from(DecryptionError::PasswordProtected); }

  friend bool operator==(const LoadPdfError&, const LoadPdfError&) = default;

  Kind kind = Kind::Invalid;
  // For Decryption.
  DecryptionError decryption = {};
  // For TooLarge: the cross-reference entries and the pages counted before loading stopped.
  size_t entries = 0;
  size_t pages = 0;
};

template <typename T = void>
using LoadResult = support::Result<T, LoadPdfError>;

}  // namespace pdf_syntax
