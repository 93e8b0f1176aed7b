// Arithmetic and conversions for numbers that come from a file.
#pragma once

#include <concepts>
#include <cstddef>
#include <limits>
#include <optional>
#include <utility>

namespace support {

// The exact sum of integers of any types, or nothing if T cannot hold a partial result.
template <std::integral T = size_t, std::integral... Terms>
constexpr std::optional<T> checked_add(Terms... terms) {
  T sum = 0;
  if ((__builtin_add_overflow(sum, terms, &sum) || ...)) return std::nullopt;
  return sum;
}

// The exact product, likewise.
template <std::integral T = size_t, std::integral... Factors>
constexpr std::optional<T> checked_mul(Factors... factors) {
  T product = 1;
  if ((__builtin_mul_overflow(product, factors, &product) || ...)) return std::nullopt;
  return product;
}

// Whether a product of sizes is at most `limit`.
template <std::integral... Factors>
constexpr bool product_fits(size_t limit, Factors... factors) {
  const auto product = checked_mul(factors...);
  return product && *product <= limit;
}

template <std::integral To, std::integral From>
constexpr std::optional<To> checked_cast(From value) {
  if (!std::in_range<To>(value)) return std::nullopt;
  return static_cast<To>(value);
}

// Truncates toward zero and clamps to the range of To. NaN gives 0.
template <std::integral To, std::floating_point From>
constexpr To saturate_cast(From value) {
  using Limits = std::numeric_limits<To>;
  if (value >= static_cast<From>(Limits::max())) return Limits::max();
  if (value > static_cast<From>(Limits::min())) return static_cast<To>(value);
  return value < 0 ? Limits::min() : To{0};
}

template <std::integral To, std::integral From>
constexpr To saturate_cast(From value) {
  using Limits = std::numeric_limits<To>;
  if (std::cmp_greater(value, Limits::max())) return Limits::max();
  if (std::cmp_less(value, Limits::min())) return Limits::min();
  return static_cast<To>(value);
}

template <std::integral T>
constexpr T saturating_add(T a, std::type_identity_t<T> b) {
  using Limits = std::numeric_limits<T>;
  return checked_add<T>(a, b).value_or(b > 0 ? Limits::max() : Limits::min());
}

// The quotient rounded up, without overflow. Neither number is negative.
template <std::integral T>
constexpr T ceil_div(T dividend, std::type_identity_t<T> divisor) {
  return dividend / divisor + (dividend % divisor != 0 ? 1 : 0);
}

}  // namespace support
