#include "verify/pdf-compliance/report.h"

#include <algorithm>

namespace pdf_compliance {

std::string_view severity_name(Severity severity) {
  constexpr std::string_view kNames[] = {"error", "warning", "info"};
  return kNames[static_cast<int>(severity)];
}

size_t ComplianceReport::error_count() const {
  return std::ranges::count(issues, Severity::Error, &ComplianceIssue::severity);
}

size_t ComplianceReport::warning_count() const {
  return std::ranges::count(issues, Severity::Warning, &ComplianceIssue::severity);
}

}  // namespace pdf_compliance
