#pragma once

#include <array>
#include <optional>

#include "base/geometry/path.h"
#include "base/raster/outline/shape.h"
#include "base/support/functional.h"
#include "base/support/lru_cache.h"
#include "draw/pdf-interpret/font/glyph.h"

namespace pdf_render {

// Outlines, and the coverage of small glyphs at each size and position within a pixel. Not
// thread-safe.
class GlyphCache {
 public:
  // Gives the coverage of a Type 3 glyph under a transform that puts its origin near (0, 0), or
  // nothing if it reaches farther than `kReach` from there.
  using Rasteriser =
      support::FunctionRef<std::optional<raster::Coverage>(const geometry::Affine& to_device)>;
  static constexpr raster::Area kReach{-512, -512, 512, 512};

  // The reference holds until the next call.
  const geometry::Path& outline(const pdf_interpret::font::Glyph& glyph);

  // The glyph's coverage in its place on the canvas, to within half a pixel across the line and a
  // quarter along it. Nothing for a glyph that has to be drawn as it is. `rasterise` must not use
  // the cache.
  std::optional<raster::Coverage> coverage(const pdf_interpret::font::Glyph& glyph,
                                           const geometry::Affine& to_device, Rasteriser rasterise);

 private:
  struct Key {
    pdf_interpret::font::GlyphIdentifier glyph;
    // The bits of the transform as floats, without its translation.
    std::array<uint32_t, 4> transform;

    friend bool operator==(const Key&, const Key&) = default;
  };
  struct KeyHash {
    size_t operator()(const Key& key) const;
  };

  struct Stamp {
    int position;  // within a pixel, in quarters of one: 4 * y + x
    std::optional<raster::Coverage> coverage;
  };
  // A glyph at one size.
  struct SizedGlyph {
    // With its origin at (0, 0). Nothing for a Type 3 glyph, or if it reaches too far or is
    // damaged.
    std::optional<std::vector<raster::Edge>> outline;
    // Those needed so far.
    std::vector<Stamp> stamps;
  };

  // Text shows few glyphs over and over, so most are found here, without a search.
  struct Recent {
    Key key;
    int position = -1;
    raster::Coverage coverage;
  };

  SizedGlyph& add_size(const Key& key, const pdf_interpret::font::Glyph& glyph,
                       const geometry::Affine& scale);

  std::array<Recent, 512> recent_;
  support::LruCache<pdf_interpret::font::GlyphIdentifier, geometry::Path> outlines_{8 << 20};
  support::LruCache<Key, SizedGlyph, KeyHash> sized_glyphs_{16 << 20};
};

}  // namespace pdf_render
