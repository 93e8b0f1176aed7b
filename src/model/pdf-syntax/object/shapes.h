// Arrays of a known shape, read as plain values: `dict.get<std::array<float, 3>>("WhitePoint")`.
// Elements may be references.
#pragma once

#include <array>
#include <tuple>
#include <utility>

#include "base/geometry/affine.h"
#include "base/geometry/rect.h"
#include "base/support/small_vector.h"
#include "model/pdf-syntax/object/array.h"
#include "model/pdf-syntax/object/number.h"

namespace pdf_syntax {

using Rect = geometry::Rect;

template <typename T>
using SmallInlineVec = support::SmallVector<T, 4>;

// The first four numbers, in single precision, as a normalised rectangle.
std::optional<Rect> rect_from_array(const Array& array);

template <>
struct Readable<Rect> {
  static std::optional<Rect> read(Reader& reader, const ReaderContext& context);
};

// Exactly six numbers.
template <>
struct Readable<geometry::Affine> {
  static std::optional<geometry::Affine> read(Reader& reader, const ReaderContext& context);
};

namespace detail {
void log_excess_elements();
}  // namespace detail

// Exactly N elements, though one that is no T may follow them.
template <typename T, size_t N>
struct Readable<std::array<T, N>> {
  static std::optional<std::array<T, N>> read(Reader& reader, const ReaderContext& context) {
    const auto array = Array::read(reader, context);
    if (!array) return std::nullopt;
    auto elements = array->iter<T>();
    std::array<T, N> values;
    for (T& value : values) {
      auto element = elements.next();
      if (!element) return std::nullopt;
      value = *std::move(element);
    }
    if (!elements.next()) return values;
    detail::log_excess_elements();
    return std::nullopt;
  }
};

// The elements up to the first that is no T.
template <typename List>
struct ReadableList {
  static std::optional<List> read(Reader& reader, const ReaderContext& context) {
    const auto array = Array::read(reader, context);
    if (!array) return std::nullopt;
    return array->iter<typename List::value_type>().template collect<List>();
  }
};
template <typename T, size_t N>
struct Readable<support::SmallVector<T, N>> : ReadableList<support::SmallVector<T, N>> {};
template <typename T>
struct Readable<std::vector<T>> : ReadableList<std::vector<T>> {};

// Consecutive values without brackets, for walking a flat array in groups.
template <typename Tuple>
struct ReadableTuple {
  static std::optional<Tuple> read(Reader& reader, const ReaderContext& context) {
    const auto read_part = [&]<typename T>(T& part) {
      reader.skip_to_value();
      auto value = read_element<T>(reader, context);
      if (!value) return false;
      part = *std::move(value);
      return true;
    };
    Tuple tuple;
    if (std::apply([&](auto&... parts) { return (read_part(parts) && ...); }, tuple)) return tuple;
    return std::nullopt;
  }
};
template <typename A, typename B>
struct Readable<std::pair<A, B>> : ReadableTuple<std::pair<A, B>> {};
template <typename... Parts>
struct Readable<std::tuple<Parts...>> : ReadableTuple<std::tuple<Parts...>> {};

// A reference at the start of a group stands for its first value, not for the whole group.
template <typename A, typename B>
inline constexpr bool kResolvesItself<std::pair<A, B>> = true;
template <typename... Parts>
inline constexpr bool kResolvesItself<std::tuple<Parts...>> = true;

}  // namespace pdf_syntax
