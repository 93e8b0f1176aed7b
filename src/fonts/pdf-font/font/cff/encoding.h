#pragma once

#include "fonts/pdf-font/font/cff/charset.h"

namespace pdf_font::font::cff {

// Character codes to the glyphs of a name-keyed font. Borrows the program.
class Encoding {
 public:
  // StandardEncoding.
  Encoding() = default;

  // `offset` is as the Top DICT gives it.
  static std::optional<Encoding> parse(support::Bytes program, uint32_t offset);

  std::optional<uint16_t> code_to_gid(const Charset& charset, uint8_t code) const;

 private:
  enum class Kind : uint8_t { Standard, Expert, Codes, Ranges };

  Kind kind_ = Kind::Standard;
  // From glyph 1 on: a code, and in a range how many more follow it.
  support::Bytes records_;
  // A code and a SID each.
  support::Bytes supplements_;
};

}  // namespace pdf_font::font::cff
