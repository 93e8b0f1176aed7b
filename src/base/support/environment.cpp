/*
 * Reads switches from the environment, where " OFF " counts as "off" and a variable set to blanks
 * is off even if unless_set is true.
 */
#include "base/support/environment.h"

#include <string>

#include "base/support/ascii.h"
#include "base/support/unicode.h"

namespace support {

bool is_switched_on(const char* name, bool unless_set) {
  const auto setting = environment_variable(name);
  if (!setting) return unless_set;
  const std::string value = to_ascii_lower(trim(*setting));
  return !(value.empty() || value == "0" || value == "off" || value == "false");
}

}  // namespace support
