/*
 * Names severities and counts the issues of a report, going through the list anew at each call, so
 * the counts follow later changes to `issues`.
 */
#include "verify/pdf-compliance/report.h"

#include <algorithm>

#include "base/support/enum_table.h"

namespace pdf_compliance {

std::string_view severity_name(Severity severity) {
  static constexpr support::EnumTable<Severity, std::string_view> kNames = {
      {{Severity::Error, "error"}, {Severity::Warning, "warning"}, {Severity::Info, "info"}}};
  return kNames[severity];
}

// `is_compliant` rests on this count alone; warnings and infos do not affect it.
size_t ComplianceReport::error_count() const {
  return std::ranges::count(issues, Severity::Error, &ComplianceIssue::severity);
}

size_t ComplianceReport::warning_count() const {
  return std::ranges::count(issues, Severity::Warning, &ComplianceIssue::severity);
}

}  // namespace pdf_compliance
