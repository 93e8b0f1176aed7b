#pragma once

#include <array>
#include <memory>

#include "base/geometry/rect.h"
#include "base/support/bytes.h"
#include "draw/pdf-interpret/color/rgba.h"

namespace pdf_interpret {

struct ShadingPattern;
struct EncodedShadingType;

// A shading pattern made ready to give the colours of device pixels. It keeps its shading alive
// and is immutable: copies are cheap, and several threads may evaluate rows at once.
class EncodedShadingPattern {
 public:
  // `area` is the part of device space that will be asked for, already cut to the canvas. A mesh
  // is rasterised here, at five bytes for each pixel of it; other shadings cost next to nothing.
  EncodedShadingPattern(const ShadingPattern& pattern, const geometry::Rect& area);

  // Writes the pixels (x, y), (x + 1, y), ... as premultiplied R, G, B, A bytes until `out` is
  // full, each sampled at its centre. Background, opacity and transfer function are applied; the
  // pattern's `clip_path` is left to the caller.
  void eval_row(int x, int y, support::MutableBytes out) const;

 private:
  // The red, green, blue and alpha that each byte of an opaque colour finally gets.
  using ToneTable = std::array<Rgba8, 256>;

  std::shared_ptr<const EncodedShadingType> type_;  // null if nothing is painted
  std::shared_ptr<const ToneTable> tones_;          // null if colours stay as they are
};

}  // namespace pdf_interpret
