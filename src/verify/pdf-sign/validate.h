#pragma once

#include <optional>
#include <string>
#include <vector>

#include "model/pdf-syntax/pdf.h"
#include "verify/pdf-sign/sig_dict.h"

namespace tavorine_sign {

enum class ValidationStatus : uint8_t {
  // The whole file is as it was signed, by the key of the signer's certificate. Nothing is known of
  // that certificate: no chain, trust, validity period or revocation is checked.
  Valid,
  Invalid,
  // It cannot be told, or the file has grown since.
  Unknown,
};

struct ValidationResult {
  ValidationStatus status = ValidationStatus::Unknown;
  // Unless it is valid.
  std::optional<std::string> reason;
  std::string field_name;
  // The common name in the signer's certificate.
  std::optional<std::string> signer;
  // The dictionary's /M, which is only the signer's claim.
  std::optional<std::string> signing_time;
  std::optional<SubFilter> sub_filter;
};

// One result for each of `signature_fields`, in that order. Both can throw
// support::WorkLimitExceeded.
std::vector<ValidationResult> validate_signatures(const pdf_syntax::Pdf& pdf);

}  // namespace tavorine_sign
