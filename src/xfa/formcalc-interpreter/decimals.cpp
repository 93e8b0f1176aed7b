#include "xfa/formcalc-interpreter/decimals.h"

#include <cmath>
#include <limits>

namespace formcalc_interpreter::decimals {
namespace {

constexpr int kDigits = std::numeric_limits<double>::digits10;
// Powers of ten up to this one are exact.
constexpr int kMaxPlaces = 22;

// `number` rounded to the place where `scale` has its last digit.
double round_like(double scale, double number) {
  const double places = kDigits - 1 - std::floor(std::log10(scale));
  if (!(places >= 0 && places <= kMaxPlaces)) return number;
  const double factor = std::pow(10, places);
  return std::round(number * factor) / factor;
}

// Removes from a result what rounding has left in it. No number that led to it exceeds `scale`.
double without_noise(double result, double scale) {
  constexpr double kNoise = 2 * std::numeric_limits<double>::epsilon();
  if (result == std::trunc(result)) return result;
  const double rounded = round_like(scale, result);
  return rounded == 0 || std::abs(rounded - result) <= kNoise * scale ? rounded : result;
}

}  // namespace

double shown(double number) {
  return number == std::trunc(number) ? number : round_like(std::abs(number), number);
}

double add(double a, double b) { return without_noise(a + b, std::fmax(std::abs(a), std::abs(b))); }

double multiply(double a, double b) { return without_noise(a * b, std::abs(a * b)); }

double divide(double a, double b) { return without_noise(a / b, std::abs(a / b)); }

double remainder(double a, double b) {
  const double rest = without_noise(std::fmod(a, b), std::abs(a));
  return std::abs(rest) == std::abs(b) ? 0 : rest;
}

}  // namespace formcalc_interpreter::decimals
