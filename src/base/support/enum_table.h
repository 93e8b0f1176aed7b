#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string_view>
#include <utility>

namespace support {

namespace detail {

// The compiler spells a value that no enumerator has as a cast, "(Color)7".
template <auto kValue>
consteval bool is_enumerator() {
  const std::string_view name = __PRETTY_FUNCTION__;
  return name.substr(name.find("kValue = ") + 9).front() != '(';
}

template <typename Enum, size_t kCount = 0>
consteval size_t enumerator_count() {
  if constexpr (is_enumerator<static_cast<Enum>(kCount)>()) {
    return enumerator_count<Enum, kCount + 1>();
  } else {
    return kCount;
  }
}

}  // namespace detail

// A value for each enumerator, which count from 0. The table compiles only if it has all of them,
// in their order:
//
//   constexpr support::EnumTable<Color, std::string_view> kNames = {{
//       {Color::Red, "red"}, {Color::Green, "green"}}};
template <typename Enum, typename T>
class EnumTable {
 public:
  static constexpr size_t kSize = detail::enumerator_count<Enum>();

  consteval EnumTable(const std::pair<Enum, T> (&rows)[kSize]) {
    for (size_t i = 0; i < kSize; ++i) {
      if (static_cast<size_t>(rows[i].first) != i) throw "a row is out of place";
      values_[i] = rows[i].second;
    }
  }

  constexpr const T& operator[](Enum key) const { return values_[static_cast<size_t>(key)]; }

  // The first enumerator that has the value.
  constexpr std::optional<Enum> find(const T& value) const {
    return find_if([&](const T& other) { return other == value; });
  }
  template <typename Predicate>
  constexpr std::optional<Enum> find_if(Predicate accepts) const {
    for (size_t i = 0; i < kSize; ++i) {
      if (accepts(values_[i])) return static_cast<Enum>(i);
    }
    return std::nullopt;
  }

 private:
  std::array<T, kSize> values_{};
};

}  // namespace support
