#include "verify/pdf-compliance/level.h"

#include <fmt/core.h>

namespace pdf_compliance {

std::string level_name(PdfALevel level) {
  return fmt::format("PDF/A-{}{}", part_of(level), conformance_of(level));
}

}  // namespace pdf_compliance
