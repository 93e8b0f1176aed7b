#pragma once

#include <cstdlib>
#include <optional>
#include <string_view>

namespace support {

// The value holds until the environment is changed.
inline std::optional<std::string_view> environment_variable(const char* name) {
  if (const char* value = std::getenv(name)) return value;
  return std::nullopt;
}

}  // namespace support
