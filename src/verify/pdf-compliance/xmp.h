// The PDF/A identification in a document's XMP packet.
#pragma once

#include <optional>

#include "base/support/bytes.h"
#include "verify/pdf-compliance/level.h"

namespace pdf_compliance {

struct Identification {
  // Nothing if it declares none, and then the packet is at fault unless it `is_wide`.
  std::optional<PdfALevel> level;
  // In UTF-16 or UTF-32, which XMP permits but which are not read.
  bool is_wide = false;
};

Identification read_identification(support::Bytes packet);

}  // namespace pdf_compliance
