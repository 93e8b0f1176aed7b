#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/geometry/path.h"
#include "fonts/sfnt/face.h"

namespace sfnt {

// The outlines and names of a face's glyphs, through FreeType. It borrows the face's bytes. Safe to
// call from any thread, though calls take turns.
class GlyphReader {
 public:
  explicit GlyphReader(const Face& face);
  GlyphReader(GlyphReader&&) noexcept;
  ~GlyphReader();

  // False if FreeType refuses the face, which then has no glyphs.
  bool is_readable() const;

  // In 1000 units per em, with y upward and every contour closed. Empty for a glyph that is missing
  // or damaged, or has more than a thousand components. Only the few fonts that assemble their
  // glyphs by instructions are hinted.
  geometry::Path outline(uint32_t glyph) const;

  // By glyph, with an empty name where there is none. Empty if the font names no glyph.
  std::vector<std::string> glyph_names() const;

 private:
  struct FreeTypeFace;

  std::unique_ptr<FreeTypeFace> face_;
};

}  // namespace sfnt
