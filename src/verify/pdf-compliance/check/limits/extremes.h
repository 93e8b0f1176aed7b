// The implementation limits of PDF/A-1 to PDF/A-3, and how near to them a body of values comes.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace pdf_compliance::check {

inline constexpr size_t kMaxNameBytes = 127;
inline constexpr int64_t kMaxSaveDepth = 28;
// These two hold in PDF/A-1 only.
inline constexpr size_t kMaxArrayElements = 8191;
inline constexpr size_t kMaxDictEntries = 4095;
// This one from PDF/A-2 on.
inline constexpr double kMinRealMagnitude = 1.175e-38;

constexpr double max_real_magnitude(int part) { return part == 1 ? 32767 : 3.403e38; }
constexpr size_t max_string_bytes(int part) { return part == 1 ? 65535 : 32767; }
constexpr size_t max_colorants(int part) { return part == 1 ? 8 : 32; }

struct Extremes {
  void add_integer(double value) { has_wide_integer |= value < INT32_MIN || value > INT32_MAX; }
  void add_real(double value) {
    largest_real = std::max(largest_real, std::abs(value));
    has_tiny_real |= value != 0 && std::abs(value) < kMinRealMagnitude;
  }
  void add_name(size_t bytes) { longest_name = std::max(longest_name, bytes); }
  void add_string(size_t bytes) { longest_string = std::max(longest_string, bytes); }

  bool has_wide_integer = false;  // beyond 32 bits
  bool has_tiny_real = false;
  double largest_real = 0;  // by magnitude
  size_t longest_name = 0;
  size_t longest_string = 0;
};

}  // namespace pdf_compliance::check
