// ToUnicode maps that keep their codes but tell no text. The reader here only lists codes, and
// unlike the one that fonts use it refuses whatever it does not understand.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "edit/pdf-redact/error.h"

namespace pdf_redact::tounicode {

struct SourceCode {
  uint32_t value = 0;
  uint8_t length = 0;  // 1 to 4 bytes

  friend bool operator==(const SourceCode&, const SourceCode&) = default;
};

// Both in order of appearance, with any repetitions.
struct TounicodeCodes {
  std::vector<std::pair<SourceCode, SourceCode>> codespaces;
  std::vector<SourceCode> codes;
};

// `font` only names the font in an error.
Result<TounicodeCodes> extract_tounicode_codes(std::string_view cmap, std::string_view font);

// Maps every code to U+FFFD.
std::string build_stub_cmap(const TounicodeCodes& codes);

// Whether the map has codes, and gives U+FFFD for them all.
bool is_safe_stub_cmap(std::string_view cmap);

}  // namespace pdf_redact::tounicode
