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

// Whether a switch is on: off for "", "0", "off" and "false", and on for any other value.
bool is_switched_on(const char* name, bool unless_set = false);

}  // namespace support
