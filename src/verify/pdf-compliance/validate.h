// PDF/A validation. Safe to call from any thread.
#pragma once

#include "verify/pdf-compliance/report.h"

namespace pdf_syntax {
class Pdf;
}

namespace pdf_compliance {

// The level that the catalog's XMP packet declares. Nothing without a well-formed UTF-8 packet that
// names a part from 1 to 4. Can throw support::WorkLimitExceeded.
std::optional<PdfALevel> detect_pdfa_level(const pdf_syntax::Pdf& pdf);

// Runs every check that applies at `level`. Damaged cross-references and lost content are errors;
// anything else that cannot be read is passed over. The content of the XMP packet is not validated,
// and the checks have ceilings (see check/context.h), so a report without errors is no certificate.
//
// After `max_work` units (see support::WorkLimit), or at its caller's limit, it stops, and ends the
// report with an error that says so. By default that is some seconds' worth, and more for a larger
// file.
ComplianceReport validate_pdfa(const pdf_syntax::Pdf& pdf, PdfALevel level,
                               std::optional<uint64_t> max_work = {});

}  // namespace pdf_compliance
