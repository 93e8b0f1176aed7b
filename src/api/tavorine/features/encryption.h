#pragma once

#include "api/tavorine/classes/document.h"

namespace tavorine {

// `encrypt` and `decrypt`
void add_encryption_methods(py::Class<PyDocument>& c);
void add_decrypt_pdf(const py::Object& module);

}  // namespace tavorine
