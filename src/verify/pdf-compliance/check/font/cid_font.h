// The glyphs and widths of a descendant CIDFont.
#pragma once

#include "fonts/pdf-font/cmap/range_map.h"
#include "verify/pdf-compliance/check/font/program.h"

namespace pdf_compliance::check {

inline constexpr uint32_t kMaxCid = 65535;

// The W array.
struct CidWidths {
  pdf_font::cmap::RangeMap<int32_t> by_cid;
  // The CIDs up to kMaxCid that have a width of their own, other than 0, in the order given.
  std::vector<uint16_t> listed;
  // The first CID written that exceeds kMaxCid.
  std::optional<int64_t> oversized_cid;
};

const CidWidths& cid_widths(Context& ctx, const Dict& cid_font);

// Lives within one check.
class CidFont {
 public:
  CidFont(Context& ctx, const Dict& cid_font);

  // Null unless both the program and the way from CIDs to its glyphs can be read.
  const FontProgram* program() const { return program_.get(); }
  // Nothing if the CID falls back to .notdef. Needs a program.
  std::optional<GlyphId> glyph(uint32_t cid) const;

 private:
  std::shared_ptr<const FontProgram> program_;
  std::shared_ptr<const ByteVector> cid_to_gid_;
};

}  // namespace pdf_compliance::check
