// Small ICC profiles, written without the library that reads them.
#pragma once

#include <array>
#include <string>

namespace pdf_interpret {

// X, Y and Z of red, green and blue.
using Primaries = std::array<std::array<double, 3>, 3>;
inline constexpr Primaries kSrgbPrimaries = {
    {{0.4361, 0.2225, 0.0139}, {0.3851, 0.7169, 0.0971}, {0.1431, 0.0606, 0.7141}}};
std::string rgb_profile(double gamma, const Primaries& primaries = kSrgbPrimaries);
std::string gray_profile(double gamma);
std::string lab_profile();

}  // namespace pdf_interpret
