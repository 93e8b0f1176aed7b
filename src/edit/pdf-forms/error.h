#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/support/result.h"

namespace tavorine_forms {

class WritebackError {
 public:
  enum Kind : uint8_t { NotFound, ReadOnly, TypeMismatch, InvalidOption, Malformed };

  static WritebackError not_found(std::string_view field);
  static WritebackError read_only(std::string_view field);
  static WritebackError type_mismatch(std::string_view field, std::string_view field_kind,
                                      std::string_view value_kind);
  static WritebackError invalid_option(std::string_view field, std::string_view value);
  static WritebackError malformed(std::string_view detail);

  const std::string& message() const { return message_; }

  bool operator==(Kind kind) const { return kind_ == kind; }

 private:
  WritebackError(Kind kind, std::string message) : kind_(kind), message_(std::move(message)) {}

  Kind kind_;
  std::string message_;
};

template <typename T = void>
using Result = support::Result<T, WritebackError>;
using support::fail;

}  // namespace tavorine_forms
