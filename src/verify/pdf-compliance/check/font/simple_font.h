#pragma once

#include <map>

#include "fonts/font-data/encoding.h"
#include "verify/pdf-compliance/check/font/program.h"

namespace pdf_compliance::check {

// The Encoding entry of a font.
struct SimpleEncoding {
  font_data::Encoding base = font_data::Encoding::BuiltIn;
  std::map<uint8_t, Name> differences;
};

const SimpleEncoding& encoding_of(Context& ctx, const Dict& font);

// Takes the codes of a simple font to its glyphs (ISO 32000-1, 9.6.6). Lives within one check.
class SimpleFont {
 public:
  SimpleFont(Context& ctx, const Dict& font);

  const SimpleEncoding& encoding() const { return encoding_; }
  // Null if none is embedded, or it cannot be read.
  const FontProgram* program() const { return program_.get(); }
  // Whether the program can tell which codes have a glyph.
  bool can_find_glyphs() const;

  // By Differences, the base encoding, or else the program's own. Nothing stands for .notdef too.
  std::optional<std::string_view> name(uint8_t code) const;
  // What that name stands for.
  std::optional<char32_t> character(uint8_t code) const;
  // Nothing if the code falls back to .notdef.
  std::optional<GlyphId> glyph(uint8_t code) const;

 private:
  std::optional<GlyphId> truetype_glyph_by_name(uint8_t code) const;
  std::optional<GlyphId> symbolic_truetype_glyph(uint8_t code) const;
  std::optional<GlyphId> look_up(uint16_t platform, uint16_t encoding, uint32_t code) const;

  const SimpleEncoding& encoding_;
  std::shared_ptr<const FontProgram> program_;
  bool is_symbolic_;
};

}  // namespace pdf_compliance::check
