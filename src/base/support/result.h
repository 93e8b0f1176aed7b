// Failure as a returned value.
//
// Each component names its own error type once:
//
//   template <typename T = void>
//   using Result = support::Result<T, Error>;
//   using support::fail;
//
// An error passes upward unchanged, or through an implicit constructor of the caller's error type.
#pragma once

// Before the definition, which lacks the attribute: no component's Result may be dropped.
namespace tl {
template <class T, class E>
class [[nodiscard]] expected;
}  // namespace tl

#include <tl/expected.hpp>
#include <type_traits>
#include <utility>

namespace support {

template <typename T, typename E>
using Result = tl::expected<T, E>;

// `return fail(error);` from a function that returns a Result.
template <typename E>
[[nodiscard]] constexpr tl::unexpected<std::decay_t<E>> fail(E&& error) {
  return tl::unexpected<std::decay_t<E>>(std::forward<E>(error));
}

}  // namespace support

// Returns the error of a failed Result from the enclosing function.
#define TRY(...)                                         \
  do {                                                   \
    if (auto tried = (__VA_ARGS__); !tried) [[unlikely]] \
      return ::support::fail(std::move(tried).error());  \
  } while (false)

// As TRY, and otherwise moves the value into `target`, a variable or a declaration. Expands to
// several statements, so the body of an `if` needs braces.
#define TRY_ASSIGN(target, ...) \
  SUPPORT_TRY_ASSIGN(SUPPORT_NUMBERED(__COUNTER__), target, __VA_ARGS__)

#define SUPPORT_TRY_ASSIGN(tried, target, ...)        \
  auto tried = (__VA_ARGS__);                         \
  if (!tried) [[unlikely]]                            \
    return ::support::fail(std::move(tried).error()); \
  target = *std::move(tried)
#define SUPPORT_NUMBERED(number) SUPPORT_NUMBERED_EXPANDED(number)
#define SUPPORT_NUMBERED_EXPANDED(number) tried_##number
