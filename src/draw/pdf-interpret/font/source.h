#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "base/support/once.h"
#include "draw/pdf-interpret/font/font_data.h"
#include "draw/pdf-interpret/font/resolver.h"
#include "draw/pdf-interpret/font/shared_streams.h"
#include "draw/pdf-interpret/font/warning_log.h"
#include "fonts/pdf-font/cmap/parse.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

class MisnamedGlyphs;

// Glyphs by CID.
using GlyphMap = std::vector<uint16_t>;

struct SharedMaps {
  // The document's own.
  static std::shared_ptr<const SharedMaps> of(Cache& cache);

  SharedStreams<pdf_font::cmap::CMap> cmaps;
  SharedStreams<GlyphMap> glyph_maps;
  SharedResults<MisnamedGlyphs> misnamed_glyphs;  // by map and program
};

// What a font is loaded from. A font keeps it, for the parts that it loads late.
struct FontSource {
  pdf_syntax::Dict dict;
  FontResolver font_resolver;
  pdf_font::cmap::CMapResolver cmap_resolver;
  std::shared_ptr<const SharedMaps> maps;  // may be null if `dict` is empty
  std::shared_ptr<WarningLog> warnings = std::make_shared<WarningLog>();

  // The CMap that an entry of `dict` holds or names, or null.
  pdf_font::cmap::SharedCMap read_cmap(std::string_view key) const;
};

// The file in a descriptor's entry, shared with the other fonts that embed it. Null if the entry is
// no stream.
std::shared_ptr<const FontData> embedded_file(const pdf_syntax::Dict& descriptor,
                                              std::string_view key, Cache& cache);

}  // namespace pdf_interpret::font
