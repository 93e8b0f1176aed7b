#pragma once

#include <fmt/core.h>

#include <cmath>
#include <string>

#include "xfa/formcalc-interpreter/decimals.h"

namespace formcalc_interpreter::builtins {

// Halves go away from zero, as the number is shown: 1.005 has one, if only just in binary.
inline double round_to(double x, size_t places) {
  const double factor = std::pow(10.0, static_cast<double>(places));
  return std::isfinite(x * factor) ? std::round(decimals::shown(x * factor)) / factor : x;
}

// With exactly that many decimals. What rounds to zero has no sign.
inline std::string fixed_text(double x, size_t places) {
  if (std::isnan(x)) return "NaN";
  const double rounded = round_to(x, places);
  return fmt::format("{:.{}f}", rounded == 0 ? 0.0 : rounded, places);
}

inline constexpr size_t kMaxPlaces = 12;

}  // namespace formcalc_interpreter::builtins
