#pragma once

#include <string>

#include "edit/pdf-manip/error.h"

namespace pdf_manip::text_edit {

class TextEditError {
 public:
  // The comments name the detail that a kind is made with.
  enum Kind : uint8_t {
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

  TextEditError(Kind kind, std::string detail = {}) : kind_(kind), detail_(std::move(detail)) {}
  TextEditError(const ManipError& cause) : TextEditError(Document, cause.message()) {}

  Kind kind() const { return kind_; }
  std::string message() const;

 private:
  Kind kind_;
  std::string detail_;
};

template <typename T = void>
using Result = support::Result<T, TextEditError>;

}  // namespace pdf_manip::text_edit
