#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/support/bytes.h"
#include "fonts/sfnt/cmap.h"

namespace sfnt {

// Lengths are in font units. What a missing table would tell has its default.
struct FaceMetrics {
  int16_t ascender = 0;
  int16_t descender = 0;  // negative
  std::optional<int16_t> cap_height;
  std::optional<int16_t> x_height;
  uint16_t weight = 400;
  bool is_italic = false;  // or oblique
  bool is_monospace = false;
};

// The tables of a TrueType or OpenType font, read in place and as they are. It borrows its bytes.
// Safe to call from any thread. Any call that reads a table can throw support::WorkLimitExceeded.
class Face {
 public:
  // Needs only a table directory, so any table may be missing. `index` chooses within a collection.
  static std::optional<Face> parse(support::Bytes data, uint32_t index = 0);

  support::Bytes data() const { return data_; }
  uint32_t index() const { return index_; }

  // Empty if the font has none. A table that the end of the data cuts off is given as far as it
  // goes.
  support::Bytes table(std::string_view tag) const;

  // These two are 0 without 'head' and 'maxp'.
  uint16_t units_per_em() const { return units_per_em_; }
  uint16_t number_of_glyphs() const { return number_of_glyphs_; }

  // In font units. Nothing for a glyph that the font or its 'hmtx' lacks.
  std::optional<uint16_t> glyph_advance(uint32_t glyph) const;
  FaceMetrics metrics() const;

  // Whether the data came to harm on their way: 'post' has a version other than 1, 2, 2.5 or 3, and
  // a glyph lies outside of 'glyf' or has an impossible box. Some sound fonts have just the former.
  bool is_garbled() const;

  // Whether 'post' lists a name for each glyph, as only version 2 does.
  bool lists_glyph_names() const;

  std::span<const CmapSubtable> cmap_subtables() const { return cmap_subtables_; }
  // Through the first Unicode subtable that has the character. Never glyph 0.
  std::optional<uint16_t> glyph_index(char32_t character) const;

 private:
  Face(support::Bytes data, uint32_t index, support::Bytes records);

  support::Bytes data_;
  uint32_t index_;
  support::Bytes records_;
  uint16_t units_per_em_;
  uint16_t number_of_glyphs_;
  support::Bytes long_metrics_;
  std::vector<CmapSubtable> cmap_subtables_;
};

}  // namespace sfnt
