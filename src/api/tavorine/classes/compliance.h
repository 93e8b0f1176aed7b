/*
 * Declares the Python faces of the PDF compliance types: both structs add just a `describe` for
 * the binding to the engine type they derive from.
 */
#pragma once

#include "api/tavorine/binding/class.h"
#include "verify/pdf-compliance/report.h"

namespace tavorine {

// Python's `ComplianceIssue`.
struct PyComplianceIssue : pdf_compliance::ComplianceIssue {
  static void describe(py::Class<PyComplianceIssue>& c);
};

// Python's `ComplianceReport`.
struct PyComplianceReport : pdf_compliance::ComplianceReport {
  static void describe(py::Class<PyComplianceReport>& c);
};

void add_validate_pdfa(const py::Object& module);

}  // namespace tavorine
