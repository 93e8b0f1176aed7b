#pragma once

#include <chrono>

#include "xfa/formcalc-interpreter/error.h"

namespace formcalc_interpreter::builtins {

// In UTC. No built-in knows a time zone or a locale.
inline Result<std::chrono::nanoseconds> time_since_1970() {
  const auto elapsed = std::chrono::system_clock::now().time_since_epoch();
  if (elapsed.count() < 0) return runtime_error("system clock error: the time is before 1970");
  return elapsed;
}

}  // namespace formcalc_interpreter::builtins
