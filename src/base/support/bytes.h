// Byte strings, borrowed and owned.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace support {

using Bytes = std::span<const uint8_t>;
using MutableBytes = std::span<uint8_t>;
using ByteVector = std::vector<uint8_t>;

// The same memory, seen as the other type.
inline Bytes as_bytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
inline std::string_view as_text(Bytes bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

inline ByteVector to_vector(Bytes bytes) { return {bytes.begin(), bytes.end()}; }
inline ByteVector to_vector(std::string_view text) { return to_vector(as_bytes(text)); }

inline void append(ByteVector& out, Bytes bytes) {
  out.insert(out.end(), bytes.begin(), bytes.end());
}
inline void append(ByteVector& out, std::string_view text) { append(out, as_bytes(text)); }

// `size` bytes from `offset` on, or nothing if they do not all lie inside `bytes`.
constexpr std::optional<Bytes> slice(Bytes bytes, uint64_t offset, uint64_t size) {
  if (offset > bytes.size() || size > bytes.size() - offset) return std::nullopt;
  return bytes.subspan(offset, size);
}

// The offset of the first `needle` at or after `from`. Linear in the worst case.
inline std::optional<size_t> find(Bytes haystack, std::string_view needle, size_t from = 0) {
  if (from >= haystack.size()) return std::nullopt;
  const void* found =
      memmem(haystack.data() + from, haystack.size() - from, needle.data(), needle.size());
  if (found == nullptr) return std::nullopt;
  return static_cast<const uint8_t*>(found) - haystack.data();
}

// The caller vouches for sizeof(T) bytes at `bytes`.
template <std::integral T>
constexpr T load_big_endian(const uint8_t* bytes) {
  std::make_unsigned_t<T> value = 0;
#pragma GCC unroll 8
  for (size_t i = 0; i < sizeof(T); ++i) value = (value << 8) | bytes[i];
  return static_cast<T>(value);
}

// For a field of any width. Of one wider than T only the low bytes count.
template <std::unsigned_integral T>
constexpr T big_endian_value(Bytes field) {
  T value = 0;
  for (const uint8_t byte : field) value = value << 8 | byte;
  return value;
}

template <std::integral T>
void append_big_endian(ByteVector& out, T value) {
  for (size_t i = sizeof(T); i-- > 0;) out.push_back(static_cast<uint8_t>(value >> (8 * i)));
}

}  // namespace support
