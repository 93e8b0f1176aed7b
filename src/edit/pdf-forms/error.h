/*
 * Gives form filling its error type and the `Result` that carries it. The factories keep kind and
 * message in step, and of them only invalid_option fills `options`.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/support/failure.h"
#include "base/support/result.h"

namespace tavorine_forms {

enum class WritebackErrorKind : uint8_t {
  NotFound,
  ReadOnly,
  TypeMismatch,
  InvalidOption,
  Malformed
};

struct WritebackError : support::Failure<WritebackErrorKind> {
  using enum WritebackErrorKind;
  using Failure::Failure;

  // The views are needed only while the message is formatted, so they may end with the call.
  static WritebackError not_found(std::string_view field);
  static WritebackError read_only(std::string_view field);
  static WritebackError type_mismatch(std::string_view field, std::string_view field_kind,
                                      std::string_view value_kind);
  static WritebackError invalid_option(std::string_view field, std::string_view value,
                                       std::vector<std::string> options);
  static WritebackError malformed(std::string_view detail);

  std::vector<std::string> options;  // the values that an InvalidOption could have been
};

// Without an argument it is for steps that yield nothing on success.
template <typename T = void>
using Result = support::Result<T, WritebackError>;
using support::fail;

}  // namespace tavorine_forms
