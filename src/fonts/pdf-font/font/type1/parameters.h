#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/support/bytes.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font::type1 {

// The glyph name of a code in StandardEncoding.
std::optional<std::string_view> standard_glyph_name(uint8_t code);

struct CharStrings {
  // In file order. A name may come twice.
  std::vector<std::string_view> names;
  std::vector<support::Bytes> programs;
  // Each name's last place in those lists.
  std::unordered_map<std::string_view, size_t> indices;
  // False if damage cut the list short.
  bool is_complete = false;

  std::optional<support::Bytes> find(std::string_view name) const;
};

using Subroutines = std::unordered_map<uint32_t, support::Bytes>;
using CustomEncoding = std::unordered_map<uint8_t, std::string>;

// What a Type 1 program defines. Charstrings and subroutines are ready to run.
struct Parameters {
  Parameters() = default;
  Parameters(const Parameters&) = delete;
  Parameters& operator=(const Parameters&) = delete;

  FontMatrix font_matrix = kDefaultFontMatrix;
  // StandardEncoding if absent.
  std::optional<CustomEncoding> encoding;
  // Of a multiple-master instance.
  std::vector<float> weight_vector;

  // These two point into `private_sections`.
  CharStrings charstrings;
  Subroutines subroutines;
  std::vector<support::ByteVector> private_sections;
};

}  // namespace pdf_font::font::type1
