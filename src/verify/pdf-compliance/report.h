#pragma once

#include <optional>
#include <string>
#include <vector>

#include "verify/pdf-compliance/level.h"

namespace pdf_compliance {

enum class Severity : uint8_t { Error, Warning, Info };

// "error", "warning" or "info".
std::string_view severity_name(Severity severity);

// One finding. Its texts are valid UTF-8.
struct ComplianceIssue {
  std::string rule;  // a clause of ISO 19005
  std::string message;
  std::optional<std::string> location;
  Severity severity = Severity::Error;
};

// The outcome of one validation. It borrows nothing from the document.
struct ComplianceReport {
  bool is_compliant() const { return error_count() == 0; }
  size_t error_count() const;
  size_t warning_count() const;

  std::vector<ComplianceIssue> issues;
  bool compliant = true;  // `is_compliant` as the validation left it
  std::optional<PdfALevel> level;
};

}  // namespace pdf_compliance
