#pragma once

#include <bitset>
#include <optional>
#include <string>
#include <unordered_map>

#include "edit/pdf-manip/fonts/font.h"

namespace tavorine_extract::text {

// The characters to search for each code of one font. The font itself decodes; this adds what only
// a search needs: ligatures spelt out, and a last guess for a code that has no text.
class FontInfo {
 public:
  // With `has_lost_map`, the font had a ToUnicode map that cannot be read any more. It needed one,
  // so a guess is likely to be wrong and none is made.
  FontInfo(const pdf_manip::Lookup& font, bool has_lost_map);

  // Nothing if the text went with the map. `code` belongs to this font.
  const std::optional<std::u32string>& characters(const pdf_manip::text_run::Code& code);

 private:
  void read_differences(const pdf_manip::Lookup& differences);
  std::optional<std::u32string> decode(const pdf_manip::text_run::Code& code) const;

  bool has_lost_map_;
  bool has_map_;
  // By one-byte code: the glyph's name spells a ligature that the glyph list lacks.
  std::unordered_map<uint32_t, std::u32string_view> named_ligatures_;
  // Likewise: the encoding tells nothing about the glyph.
  std::bitset<256> is_unexplained_;
  std::unordered_map<const pdf_manip::text_run::Code*, std::optional<std::u32string>> decoded_;
};

}  // namespace tavorine_extract::text
