#pragma once

#include "fonts/pdf-font/postscript/object.h"

namespace pdf_font::postscript {

// Reads objects from borrowed text and interprets nothing. Dictionary brackets are skipped, and
// procedures refused. A read that fails does not go back to where it started, but always moves on.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : rest_(text) {}

  // Whether only white space and comments are left.
  bool at_end();

  std::optional<PsObject> parse_object();

  // These consume the next object even if it is of another kind.
  std::optional<PsNumber> parse_number() { return parse_as<PsNumber>(); }
  std::optional<Name> parse_name() { return parse_as<Name>(); }
  std::optional<String> parse_string() { return parse_as<String>(); }

 private:
  template <typename Kind>
  std::optional<Kind> parse_as() {
    const auto object = parse_object();
    if (!object || !std::holds_alternative<Kind>(*object)) return std::nullopt;
    return std::get<Kind>(*object);
  }

  std::string_view rest_;
};

}  // namespace pdf_font::postscript
