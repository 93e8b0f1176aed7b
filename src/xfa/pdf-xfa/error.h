#pragma once

#include <cstdint>
#include <string>

#include "base/support/result.h"

namespace pdf_xfa {

// Why a form could not be extracted, merged, scripted or drawn.
struct XfaError {
  enum class Kind : uint8_t {
    LoadFailed,
    PacketNotFound,
    Encrypted,
    XmlParse,
    FontError,
    LayoutError,
    LayoutFailed,
    ParseFailed,
    FormCalcError,
    Io,
    RenderingPolicyUnsupported,
    ExtractionFailed,
    TemplateParse,
    BindingFailed,
    LayoutFailedAt,
    RenderFailed,
    FlattenFailed,
    UnsupportedFeature,
    UnsupportedHostCapability,
    FieldNotFound,
    FieldReadOnly,
    InvalidFieldValue,
    WritebackFailed,
  };

  Kind kind;
  std::string detail;
  // The stage of LayoutFailedAt or the field of InvalidFieldValue; `detail` is then the reason.
  std::string subject = {};

  std::string message() const;
  // For diagnostics: `PacketNotFound("no XFA content found")`.
  std::string debug_text() const;
};

template <typename T = void>
using Result = support::Result<T, XfaError>;

inline auto fail(XfaError::Kind kind, std::string detail) {
  return support::fail(XfaError{kind, std::move(detail)});
}

}  // namespace pdf_xfa
