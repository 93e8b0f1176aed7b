#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/support/result.h"

namespace tavorine_extract::error {

class ExtractError {
 public:
  enum Kind : uint8_t { PageOutOfRange, Unreadable };

  static ExtractError page_out_of_range(uint64_t page, size_t page_count);
  static ExtractError unreadable(uint64_t page, std::string_view reason);

  Kind kind() const { return kind_; }
  const std::string& message() const { return message_; }

 private:
  ExtractError(Kind kind, std::string message) : kind_(kind), message_(std::move(message)) {}

  Kind kind_;
  std::string message_;
};

}  // namespace tavorine_extract::error

namespace tavorine_extract {

using error::ExtractError;
template <typename T = void>
using Result = support::Result<T, ExtractError>;
using support::fail;

}  // namespace tavorine_extract
