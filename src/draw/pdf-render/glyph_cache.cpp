#include "draw/pdf-render/glyph_cache.h"

#include <bit>

#include "draw/pdf-render/page_caches.h"

namespace pdf_render {
namespace {

using geometry::Affine;

// Sizes of the em, in pixels.
constexpr double kTinyText = 8;
constexpr double kLargeText = 40;
constexpr double kLargestCached = 200;

struct Snapped {
  int pixel;
  float fraction;
};

// To the nearest quarter, half or whole pixel: 2 to the power `bits` positions in each.
Snapped snap(double position, int bits) {
  constexpr int kBias = 1 << 24;  // so that truncating rounds down
  const int per_pixel = 1 << bits;
  const int steps = static_cast<int>(position * per_pixel + (kBias + 0.5)) - kBias;
  return {steps >> bits,
          static_cast<float>(steps & (per_pixel - 1)) / static_cast<float>(per_pixel)};
}

}  // namespace

size_t GlyphCache::KeyHash::operator()(const Key& key) const {
  uint64_t hash = std::hash<pdf_interpret::font::GlyphIdentifier>()(key.glyph);
  for (const uint64_t pair : std::bit_cast<std::array<uint64_t, 3>>(key.transform)) {
    hash = (std::rotl(hash, 23) ^ pair) * 0x9E3779B97F4A7C15;
  }
  return hash ^ (hash >> 32);
}

const geometry::Path& GlyphCache::outline(const pdf_interpret::font::Glyph& glyph) {
  if (const geometry::Path* known = outlines_.find(glyph.identifier())) return *known;
  geometry::Path path = glyph.outline();
  const size_t cost = kCacheEntryBytes + path.points().size_bytes() + path.verbs().size_bytes();
  return outlines_.insert(glyph.identifier(), std::move(path), cost);
}

std::optional<raster::Coverage> GlyphCache::coverage(const pdf_interpret::font::Glyph& glyph,
                                                     const Affine& to_device,
                                                     Rasteriser rasterise) {
  constexpr geometry::Rect kPlaceable{-1e6, -1e6, 1e6, 1e6};
  const Affine& m = to_device;
  const double em = 1000 * m.max_scale() * glyph.font().em_size();
  if (!(em <= kLargestCached) || !kPlaceable.contains(m.translation())) return std::nullopt;

  // Fine steps along the line keep the spacing even. Across it a whole pixel keeps the baseline
  // sharp, and lets all lines share their glyphs.
  const int along = em < kLargeText ? 2 : 1;
  const int across = em < kTinyText ? 2 : 0;
  const Snapped x = snap(m.e, m.a == 0 ? across : along);
  const Snapped y = snap(m.f, m.b == 0 ? across : along);
  const std::array local{static_cast<float>(m.a),
                         static_cast<float>(m.b),
                         static_cast<float>(m.c),
                         static_cast<float>(m.d),
                         x.fraction,
                         y.fraction};
  const Key key{glyph.identifier(), std::bit_cast<decltype(Key::transform)>(local)};

  const std::optional<raster::Coverage>* entry = coverages_.find(key);
  if (entry == nullptr) {
    auto made = rasterise({local[0], local[1], local[2], local[3], local[4], local[5]});
    const size_t cost = kCacheEntryBytes + (made ? made->area().size() : 0);
    entry = &coverages_.insert(key, std::move(made), cost);
  }
  if (!*entry) return std::nullopt;
  return (*entry)->moved(x.pixel, y.pixel);
}

}  // namespace pdf_render
