#pragma once

#include "api/tavorine/classes/document.h"
#include "verify/pdf-sign/validate.h"

namespace tavorine {

// Python's `SignatureResult`.
struct PySignatureResult : tavorine_sign::ValidationResult {
  static void describe(py::Class<PySignatureResult>& c);
};

// `validate_signatures`, `verify_signatures` and `signatures`
void add_signature_methods(py::Class<PyDocument>& c);

}  // namespace tavorine
