#pragma once

#include "base/support/bytes.h"

namespace pdf_font::font::cff {

// Which font DICT each glyph of a CID-keyed font uses. Borrows the program.
class FdSelect {
 public:
  FdSelect() = default;

  static std::optional<FdSelect> parse(support::Bytes program, uint32_t offset,
                                       uint16_t number_of_glyphs);

  std::optional<uint8_t> font_dict_index(uint16_t glyph) const;

 private:
  // A range ends where the next one starts; after the last comes a closing glyph number.
  uint16_t range_start(size_t range) const;
  uint8_t range_value(size_t range) const;

  support::Bytes per_glyph_;
  support::Bytes ranges_;
  size_t range_count_ = 0;
  bool ranges_ascend_ = true;
};

}  // namespace pdf_font::font::cff
