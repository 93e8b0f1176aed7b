// The PostScript objects that CMaps are written in. They borrow their text, undecoded.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace pdf_font::postscript {

struct PsNumber {
  // A real is truncated toward zero, and saturates.
  int32_t to_integer() const;

  std::variant<int32_t, float> value;
};

struct Name {
  // With its #xx escapes resolved. Nothing if one is invalid.
  std::optional<std::string> decode() const;

  std::string_view raw;  // without the slash
  bool is_literal = false;
};

enum class StringForm : uint8_t { Literal, Hex, Ascii85 };

struct String {
  // Replaces the content of `buffer`. False if the string is malformed.
  bool decode_into(std::string& buffer) const;
  std::optional<std::string> decode() const;

  std::string_view raw;  // without the delimiters
  StringForm form = StringForm::Literal;
};

struct Array {
  std::string_view raw;  // without the brackets
};

using PsObject = std::variant<PsNumber, Name, String, Array>;

}  // namespace pdf_font::postscript
