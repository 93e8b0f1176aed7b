// Cache keys. They never leave the process, and are no cryptographic digests.
#pragma once

#include <compare>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/support/bytes.h"

namespace support {

struct Hash128 {
  uint64_t low = 0;
  uint64_t high = 0;

  friend auto operator<=>(const Hash128&, const Hash128&) = default;
};

Hash128 hash128(Bytes bytes);

// The key of a sequence of numbers, enumerators and other keys.
template <typename... Parts>
  requires((std::is_arithmetic_v<Parts> || std::is_enum_v<Parts> ||
            std::is_same_v<Parts, Hash128>) &&
           ...)
Hash128 hash_values(const Parts&... parts) {
  uint8_t packed[(sizeof(Parts) + ...)];
  uint8_t* next = packed;
  ((std::memcpy(next, &parts, sizeof parts), next += sizeof parts), ...);
  return hash128(packed);
}

// Lets an unordered container keyed by std::string be searched with a std::string_view:
// `std::unordered_map<std::string, T, StringHash, std::equal_to<>>`.
struct StringHash : std::hash<std::string_view> {
  using is_transparent = void;
};

}  // namespace support

template <>
struct std::hash<support::Hash128> {
  size_t operator()(const support::Hash128& key) const noexcept { return key.low; }
};
