// The common shape of a component's error: a kind for code to test, and a message for people.
//
//   enum class ReadErrorKind : uint8_t { Truncated, BadMagic };
//
//   struct ReadError : support::Failure<ReadErrorKind> {
//     using enum ReadErrorKind;
//     using Failure::Failure;
//     static ReadError truncated(size_t offset);
//   };
#pragma once

#include <string>
#include <utility>

namespace support {

template <typename KindEnum>
class Failure {
 public:
  using Kind = KindEnum;

  Failure(Kind kind, std::string message) : kind_(kind), message_(std::move(message)) {}

  Kind kind() const { return kind_; }
  const std::string& message() const { return message_; }

  bool operator==(Kind kind) const { return kind_ == kind; }

 private:
  Kind kind_;
  std::string message_;
};

}  // namespace support
