#pragma once

#include <cstdint>
#include <vector>

#include "base/support/bytes.h"

namespace sfnt {

// The brackets, stops and dashes that a font turns or moves for vertical writing: the single
// substitutions of its first 'vert' feature. Borrows the font's bytes. Safe to call from any
// thread.
class VerticalForms {
 public:
  VerticalForms() = default;
  // `table` is the font's 'GSUB'.
  explicit VerticalForms(support::Bytes table);

  // The glyph itself if it has no other form.
  uint16_t form_of(uint16_t glyph) const;

 private:
  void add_lookup(support::Bytes lookup);

  std::vector<support::Bytes> subtables_;
};

}  // namespace sfnt
