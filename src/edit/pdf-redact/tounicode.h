// ToUnicode maps that tell no more text than they must. The reader here only lists codes, and
// unlike the one that fonts use it refuses whatever it does not understand.
#pragma once

#include <compare>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "edit/pdf-redact/error.h"

namespace pdf_redact::tounicode {

struct SourceCode {
  uint32_t value = 0;
  uint8_t length = 0;  // 1 to 4 bytes

  friend auto operator<=>(const SourceCode&, const SourceCode&) = default;
};

struct TounicodeCodes {
  std::vector<std::pair<SourceCode, SourceCode>> codespaces;  // in order of appearance
  // In ascending order, each once. Producers list them as the text first used them.
  std::vector<SourceCode> codes;
};

// In UTF-8.
using CodeTexts = std::map<SourceCode, std::string>;

enum class FontKind : uint8_t { Simple, Composite };

// In a simple font a code has one byte, whatever code space its map declares. Typesetters give
// fonts of symbols a map without any codes. `font` only names the font in an error.
Result<TounicodeCodes> extract_tounicode_codes(std::string_view cmap, FontKind kind,
                                               std::string_view font);

// Maps every code to U+FFFD.
std::string build_stub_cmap(const TounicodeCodes& codes);
// Tells these texts and nothing else.
std::string build_cmap(const CodeTexts& texts);

// Whether the map has codes, and gives U+FFFD for them all.
bool is_safe_stub_cmap(std::string_view cmap);

}  // namespace pdf_redact::tounicode
