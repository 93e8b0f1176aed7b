/*
 * Defines how text extraction fails: with a kind for code to branch on and a message for people,
 * carried by a Result whose error type is fixed. The factories word the messages, so callers pass
 * only the facts.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/support/failure.h"
#include "base/support/result.h"

namespace tavorine_extract::error {

enum class ExtractErrorKind : uint8_t { PageOutOfRange, Unreadable };

struct ExtractError : support::Failure<ExtractErrorKind> {
  using enum ExtractErrorKind;
  using Failure::Failure;

  static ExtractError page_out_of_range(uint64_t page, size_t page_count);
  static ExtractError unreadable(uint64_t page, std::string_view reason);
};

}  // namespace tavorine_extract::error

namespace tavorine_extract {

using error::ExtractError;
template <typename T = void>
using Result = support::Result<T, ExtractError>;
using support::fail;

}  // namespace tavorine_extract
