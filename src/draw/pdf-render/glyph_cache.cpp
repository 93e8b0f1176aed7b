#include "draw/pdf-render/glyph_cache.h"

#include <bit>

#include "base/raster/canvas.h"
#include "draw/pdf-render/page_caches.h"

namespace pdf_render {
namespace {

using geometry::Affine;

// Sizes of the em, in pixels.
constexpr double kSmallText = 8;
constexpr double kLargeText = 40;
constexpr double kLargestCached = 200;
// In pixels. What is kept as recent may have left the budget, so it has to be small. A larger glyph
// takes far longer to paint than to find.
constexpr size_t kLargestRecent = 4096;

struct Snapped {
  int pixel;
  int quarter;
};

// To the nearest quarter, half or whole pixel: 2 to the power `bits` positions in each.
Snapped snap(double position, int bits) {
  constexpr int kBias = 1 << 24;  // so that truncating rounds down
  const int steps = static_cast<int>(position * (1 << bits) + (kBias + 0.5)) - kBias;
  return {steps >> bits, (steps << (2 - bits)) & 3};
}

}  // namespace

size_t GlyphCache::KeyHash::operator()(const Key& key) const {
  uint64_t hash = std::hash<pdf_interpret::font::GlyphIdentifier>()(key.glyph);
  for (const uint64_t pair : std::bit_cast<std::array<uint64_t, 2>>(key.transform)) {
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
  const int along = em >= kLargeText ? 1 : 2;
  const int across = em < kSmallText ? 1 : 0;
  const Snapped x = snap(m.e, m.a == 0 ? across : along);
  const Snapped y = snap(m.f, m.b == 0 ? across : along);
  const std::array scale{static_cast<float>(m.a), static_cast<float>(m.b), static_cast<float>(m.c),
                         static_cast<float>(m.d)};
  const Key key{glyph.identifier(), std::bit_cast<decltype(Key::transform)>(scale)};

  const int position = 4 * y.quarter + x.quarter;
  Recent& recent = recent_[(KeyHash()(key) + position) % recent_.size()];
  if (recent.position == position && recent.key == key) {
    return recent.coverage.moved(x.pixel, y.pixel);
  }

  SizedGlyph* sized = sized_glyphs_.find(key);
  if (sized == nullptr) {
    sized = &add_size(key, glyph, {scale[0], scale[1], scale[2], scale[3], 0, 0});
  }
  auto stamp = std::ranges::find(sized->stamps, position, &Stamp::position);
  if (stamp == sized->stamps.end()) {
    std::optional<raster::Coverage> made;
    if (glyph.is_type3()) {
      made =
          rasterise({scale[0], scale[1], scale[2], scale[3], 0.25 * x.quarter, 0.25 * y.quarter});
    } else if (sized->outline) {
      constexpr int kQuarter = raster::kSubpixels / 4;
      made = raster::rasterise(*sized->outline, kQuarter * x.quarter, kQuarter * y.quarter);
    }
    sized_glyphs_.add_cost(sizeof(Stamp) + (made ? made->area().size() : 0));
    stamp = sized->stamps.insert(stamp, {position, std::move(made)});
  }
  if (!stamp->coverage) return std::nullopt;
  if (stamp->coverage->area().size() <= kLargestRecent) recent = {key, position, *stamp->coverage};
  return stamp->coverage->moved(x.pixel, y.pixel);
}

GlyphCache::SizedGlyph& GlyphCache::add_size(const Key& key,
                                             const pdf_interpret::font::Glyph& glyph,
                                             const Affine& scale) {
  SizedGlyph sized;
  size_t cost = kCacheEntryBytes + sizeof sized;
  if (!glyph.is_type3()) {
    const geometry::Path& path = outline(glyph);
    const bool is_sound = !path.empty() || !glyph.is_damaged();
    if (is_sound && kReach.rect().contains(path.control_bounds(scale))) {
      sized.outline = raster::trace(path, scale, kReach);
      cost += std::span(*sized.outline).size_bytes();
    }
  }
  return sized_glyphs_.insert(key, std::move(sized), cost);
}

}  // namespace pdf_render
