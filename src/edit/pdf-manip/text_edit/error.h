#pragma once

#include <cstdint>
#include <string>

#include "base/support/failure.h"
#include "edit/pdf-manip/error.h"

namespace pdf_manip::text_edit {

// The comments name the detail that a kind is made with.
enum class TextEditErrorKind : uint8_t {
  PermissionDenied,
  EmptyQuery,
  StaleMatch,      // the two revisions
  InvalidMatchId,  // the reason
  AlreadyStaged,
  Overlap,
  ActualText,
  UnsupportedFit,  // the policy
  Signed,
  EditFailed,  // the reason
  Document,    // the ManipError's text
};

struct TextEditError : support::Failure<TextEditErrorKind> {
  using enum TextEditErrorKind;

  TextEditError(Kind kind, const std::string& detail = {});
  TextEditError(const ManipError& cause) : TextEditError(Document, cause.message()) {}
};

template <typename T = void>
using Result = support::Result<T, TextEditError>;

}  // namespace pdf_manip::text_edit
