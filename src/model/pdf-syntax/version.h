#pragma once

#include <optional>

#include "base/support/bytes.h"

namespace pdf_syntax {

// Each value is ten times the version number.
enum class PdfVersion : uint8_t {
  Pdf10 = 10,
  Pdf11,
  Pdf12,
  Pdf13,
  Pdf14,
  Pdf15,
  Pdf16,
  Pdf17,
  Pdf20 = 20
};

// The version in the file's header: the first "%PDF-" of its first 2000 bytes.
std::optional<PdfVersion> find_version(support::Bytes file);

}  // namespace pdf_syntax
