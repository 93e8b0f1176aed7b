#pragma once

#include <memory>

#include "base/raster/mask.h"
#include "base/support/hash.h"
#include "base/support/lru_cache.h"
#include "draw/pdf-interpret/font/font.h"

namespace pdf_render {

class GlyphCache;

// What an entry of a cache costs apart from its data.
inline constexpr size_t kCacheEntryBytes = 192;

// What the renderer of a page shares with those of its tiles, soft masks and Type 3 glyphs.
struct PageCaches {
  GlyphCache& glyphs_of(const pdf_interpret::font::GlyphIdentifier& glyph) const {
    return glyph.is_installed() ? installed_glyphs : embedded_glyphs;
  }

  // Those of the fonts that the document embeds.
  GlyphCache& embedded_glyphs;
  // Those of other fonts, which any document may use.
  GlyphCache& installed_glyphs;
  // The size of the page's canvas, which no tile should exceed by much.
  size_t page_pixels;
  support::LruCache<support::Hash128, raster::Pixmap> tiles{64 << 20};
  support::LruCache<support::Hash128, std::shared_ptr<const raster::Mask>> masks{32 << 20};
};

}  // namespace pdf_render
