#pragma once

#include <map>

#include "edit/pdf-manip/fonts/font.h"
#include "edit/pdf-manip/fonts/subset.h"
#include "edit/pdf-manip/unicode_font.h"
#include "fonts/sfnt/glyph_reader.h"

namespace pdf_manip {

// A caller's font on its way into a document, as a Type 0 font that holds just the characters
// used. Each character gets a CID of its own, so two that share a glyph keep their text.
class EmbeddedFont {
 public:
  explicit EmbeddedFont(unicode_font::UnicodeFont font)
      : font_(std::move(font)), outlines_(font_.face()) {}

  bool is_made_of(const unicode_font::UnicodeFont& font) const;

  bool has(char32_t character) const;
  // Adds a character that the font has. The code lives as long as this.
  const text_run::Code& use(char32_t character);
  bool is_used() const { return !codes_.empty(); }

  // To be called once, after the last `use`. Only this step can fail.
  Result<> make_subset();
  // Gives the font's dictionary.
  ObjectId add_to(Document& document) &&;

 private:
  Dictionary descriptor() const;

  unicode_font::UnicodeFont font_;
  sfnt::GlyphReader outlines_;
  std::map<char32_t, text_run::Code> codes_;
  std::vector<char32_t> characters_;  // by CID, from 1
  FontSubset subset_;
};

}  // namespace pdf_manip
