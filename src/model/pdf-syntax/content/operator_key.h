#pragma once

#include <cstdint>
#include <string_view>

namespace pdf_syntax::content {

// An operator's name as a number to switch on; 0 for a name that is too long to be one.
constexpr uint32_t operator_key(std::string_view name) {
  if (name.size() > 3) return 0;
  auto key = static_cast<uint32_t>(name.size());
  for (const uint8_t c : name) key = key << 8 | c;
  return key;
}

}  // namespace pdf_syntax::content
