#pragma once

#include <optional>
#include <vector>

#include "base/support/bytes.h"

namespace pdf_font::font::cff {

// Where a font's charset lies and what form it has. Borrows the program.
struct CharsetSource {
  // `offset` is as the Top DICT gives it.
  static std::optional<CharsetSource> parse(support::Bytes program, uint32_t offset,
                                            uint16_t number_of_glyphs);

  bool is_expert() const { return predefined.value_or(0) != 0; }

  std::optional<uint32_t> predefined;
  // Otherwise records from glyph 1 on: a SID, and in `format` bytes how many more follow it.
  uint8_t format = 0;
  support::Bytes records;
  // Whether the last record reaches past the last glyph.
  bool overshoots = false;
};

// Glyphs to SIDs, or in a CID-keyed font to CIDs, and back.
class Charset {
 public:
  explicit Charset(const CharsetSource& source);

  std::optional<uint16_t> gid_to_sid(uint16_t glyph) const;
  // The first glyph that has it.
  std::optional<uint16_t> sid_to_gid(uint16_t sid) const;

 private:
  // A range can run past the last SID there is.
  std::vector<uint32_t> sids_;
  // 0 where no glyph has the SID.
  std::vector<uint16_t> glyphs_;
};

}  // namespace pdf_font::font::cff
