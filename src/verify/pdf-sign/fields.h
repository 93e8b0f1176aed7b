#pragma once

#include <string>
#include <vector>

#include "model/pdf-syntax/pdf.h"
#include "verify/pdf-sign/sig_dict.h"

namespace tavorine_sign {

// It must not outlive its document.
struct SignatureInfo {
  // Fully qualified.
  std::string name;
  SigDict sig_dict;
  pdf_syntax::Dict field_dict;
};

// The signed fields of the form, in its order. If it has /Fields but none of those, these are the
// signature dictionaries among all objects, each under the name "Signature1".
std::vector<SignatureInfo> signature_fields(const pdf_syntax::Pdf& pdf);

}  // namespace tavorine_sign
