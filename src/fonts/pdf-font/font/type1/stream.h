#pragma once

#include <optional>
#include <string_view>

#include "base/support/bytes.h"

namespace pdf_font::font::type1 {

// An integer in decimal or in radix form, such as 8#101.
std::optional<int64_t> parse_int(std::string_view text);

// Splits the text of a Type 1 program into tokens, which borrow from it. Unlike a PostScript
// scanner it never fails, since it also runs over ciphertext: strings are not read as a whole.
class Stream {
 public:
  explicit Stream(std::string_view text) : rest_(text) {}

  std::string_view rest() const { return rest_; }

  // Empty at the end. A name keeps its slash.
  std::string_view next_token();
  std::string_view peek_token() const { return Stream(*this).next_token(); }
  // Consumes the next token if it is this one.
  bool accept(std::string_view token);

  std::optional<int64_t> next_int() { return parse_int(next_token()); }
  // The `length` bytes that follow the separator after an RD token.
  std::optional<std::string_view> next_binary(int64_t length);

 private:
  std::string_view rest_;
};

}  // namespace pdf_font::font::type1
