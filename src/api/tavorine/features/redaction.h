/*
 * Declares the report of a redaction as Python sees it, and the function that adds redact_text to
 * the document class.
 */
#pragma once

#include "api/tavorine/classes/document.h"

namespace tavorine {

// Python's `RedactReport`.
struct PyRedactReport {
  static void describe(py::Class<PyRedactReport>& c);

  // The declaration order matters: redact_text fills these three by position.
  size_t matches_found = 0;
  size_t areas_redacted = 0;
  size_t pages_affected = 0;
};

void add_redact_text(py::Class<PyDocument>& c);

}  // namespace tavorine
