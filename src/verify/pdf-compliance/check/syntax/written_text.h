// How objects are spelled, which the parser forgives and forgets.
#pragma once

#include "model/pdf-syntax/reader.h"

namespace pdf_compliance::check {

enum class HexFault : uint8_t { None, OddDigitCount, ForeignCharacter };

// Judges a hexadecimal string, with or without its angle brackets.
HexFault hex_string_fault(std::string_view text);

struct Spelling {
  HexFault first_hex_fault = HexFault::None;
  size_t longest_name = 0;  // with its escapes decoded
};

// Passes over tokens, up to the keyword "stream" or "endobj" or the end of the data.
Spelling read_spelling(pdf_syntax::Reader& reader);

}  // namespace pdf_compliance::check
