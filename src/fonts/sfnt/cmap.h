// The character maps of a font, exactly as its 'cmap' table lists them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/support/bytes.h"
#include "base/support/functional.h"

namespace sfnt {

// Borrows the font's bytes. Safe to call from any thread.
struct CmapSubtable {
  uint16_t platform_id = 0;
  uint16_t encoding_id = 0;
  uint16_t format = 0;
  // To the end of the table, because many fonts state a wrong length.
  support::Bytes data;

  bool is(uint16_t platform, uint16_t encoding) const {
    return platform_id == platform && encoding_id == encoding;
  }
  bool is_unicode() const;

  // Never glyph 0. Formats 8 and 14 map nothing.
  std::optional<uint16_t> glyph_index(uint32_t code) const;

  // Visits codes up to U+10FFFF in ascending order, each at most once.
  void for_each_mapping(support::FunctionRef<void(uint32_t code, uint16_t glyph)> visit) const;
};

// The first 64 in table order, without the records that point outside the table.
std::vector<CmapSubtable> read_cmap(support::Bytes table);

// The character of each glyph, or 0; glyphs past the end have none. The subtable of the widest
// repertoire decides, and within it the lowest character.
std::vector<char32_t> build_truetype_cmap_inverse(std::span<const CmapSubtable> subtables);

}  // namespace sfnt
