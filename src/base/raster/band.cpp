/*
 * Replays recorded drawing commands into the rows of one band. The canvas queues pointers to
 * commands; `replay` cuts their bounds to the band and runs them in order against the top of a
 * stack of surfaces, which holds the target and then the layers begun so far. A draw is scanned
 * into spans, which are weighed by clip and mask and then painted, while the end of a layer takes
 * its surface off the stack and composites it onto the one below. Row buffers and recent clip
 * coverages are kept from draw to draw.
 */
#include "base/raster/band.h"

#include <cstring>

#include "base/raster/blend.h"
#include "base/raster/kernels.h"

namespace raster {
namespace {

constexpr size_t kClipsKept = 8;

constexpr uint64_t kWorkPerDraw = 30;
constexpr uint64_t kWorkPerSpan = 15;
constexpr uint64_t kWorkPerLayer = 50;
constexpr uint64_t kWorkPerClip = 300;
constexpr uint64_t kWorkPerPixelShaded = 8;
constexpr uint64_t kWorkPerPixelLayered = 1;
constexpr uint64_t kWorkPerPixelBlended = 25;
// Vector code paints and clips several pixels in a nanosecond.
constexpr size_t kPixelsPaintedPerUnit = 4;
constexpr size_t kPixelsCoveredPerUnit = 2;

}  // namespace

// Relies on the band being as wide as its pixel map, so that its rows form one unbroken run in
// memory.
void Band::clear(Pixel color) {
  const std::span pixels(surfaces_[0].at(area_.x0, area_.y0), area_.size());
  // A colour equals itself turned by a byte just when its four bytes agree, as in 0x00000000 or
  // 0xFFFFFFFF. Then a single byte value fills the whole run.
  if (color == std::rotl(color, 8)) {
    std::memset(pixels.data(), alpha_of(color), pixels.size_bytes());
  } else {
    std::ranges::fill(pixels, color);
  }
}

void Band::put_behind(Pixel color) {
  for (int y = area_.y0; y < area_.y1; ++y) {
    const std::span row = surfaces_[0].row(y, area_.x0, area_.x1);
    const std::span front = room_in(shaded_, row.size());
    std::ranges::copy(row, front.begin());
    std::ranges::fill(row, color);
    composite_row(row, front.data(), nullptr);
  }
}

void Band::replay() {
  for (const Command* command : queue_) {
    const Area area = command->bounds.intersect(area_);
    std::visit([&](const auto& action) { run(action, area); }, command->action);
  }
  // The canvas may free the commands and clips after this call, so no pointer to them is kept.
  // Open layers stay in `surfaces_`.
  queue_.clear();
  clips_.clear();
}

void Band::run(const Draw& draw, const Area& area) {
  work_.add(kWorkPerDraw);
  // The clip may hide part of the whole draw and yet nothing of its part in this band, which then
  // needs no coverage.
  if (draw.clip != nullptr && !draw.clip->clear.contains(area)) {
    const Coverage& clip = clip_coverage(*draw.clip);
    return scan(draw.shape, area, [&](const Span& span) { paint_clipped(draw, span, clip); });
  }
  const auto* stamp = std::get_if<Coverage>(&draw.shape);
  if (stamp != nullptr && draw.shader == nullptr && draw.mask == nullptr) {
    work_.add(area.size() / kPixelsCoveredPerUnit);
    return paint_area(surfaces_.back(), area, draw.color, *stamp);
  }
  scan(draw.shape, area, [&](const Span& span) { paint(draw, span); });
}

void Band::run(const BeginLayer& begin, const Area& area) {
  if (!begin.has_backdrop) {
    surfaces_.emplace_back(area, kTransparent);
    return;
  }
  // Starts as a copy of what lies behind, so that drawing in the layer can blend with it.
  const Pixmap layer(area);
  for (int y = area.y0; y < area.y1; ++y) {
    std::ranges::copy(surfaces_.back().row(y, area.x0, area.x1), layer.at(area.x0, y));
  }
  surfaces_.push_back(layer);
}

void Band::run(const EndLayer& end, const Area& area) {
  const Pixmap layer = std::move(surfaces_.back());
  surfaces_.pop_back();
  const bool is_blended = end.blend_mode != BlendMode::Normal;
  work_.add(kWorkPerLayer +
            area.size() * (is_blended ? kWorkPerPixelBlended : kWorkPerPixelLayered));
  const bool is_weighted = end.mask != nullptr || end.opacity != 255;
  const std::span weights = room_in(covers_, area.width());
  for (int y = area.y0; y < area.y1; ++y) {
    const std::span row = layer.row(y, area.x0, area.x1);
    if (is_weighted) std::ranges::fill(weights, end.opacity);
    if (end.mask != nullptr) end.mask->apply(area.x0, y, weights);
    if (end.has_backdrop) {
      // The layer began as a copy of this backdrop, so it is mixed in by weight. Compositing it
      // over would count the backdrop twice.
      mix_row(surfaces_.back().row(y, area.x0, area.x1), row.data(), weights.data());
    } else if (!is_blended) {
      composite_row(surfaces_.back().row(y, area.x0, area.x1), row.data(),
                    is_weighted ? weights.data() : nullptr);
    } else if (is_weighted) {
      // `blend` takes no weights, so opacity and mask go into the layer's own pixels first.
      scale_row(row, weights.data());
    }
  }
  if (is_blended) blend(layer, surfaces_.back(), end.blend_mode);
}

void Band::paint_clipped(const Draw& draw, const Span& span, const Coverage& clip) {
  const Area& clear = draw.clip->clear;
  if (span.y < clear.y0 || span.y >= clear.y1) return paint(draw, span, &clip);
  // A span from 0 to 20 with a clear area from 5 to 15 is painted as 0 to 5 and 15 to 20 through
  // the clip, and 5 to 15 without it.
  paint(draw, span.between(span.x, clear.x0), &clip);
  paint(draw, span.between(clear.x0, clear.x1));
  paint(draw, span.between(clear.x1, span.x + span.size), &clip);
}

void Band::paint(const Draw& draw, const Span& span, const Coverage* clip) {
  if (span.size == 0) return;
  work_.add(kWorkPerSpan + (draw.shader != nullptr ? kWorkPerPixelShaded * span.size
                                                   : span.size / kPixelsPaintedPerUnit));
  const std::span row = surfaces_.back().row(span.y, span.x, span.x + span.size);
  const uint8_t* covers = span.covers;
  // A level below 255 needs a row of covers only under a shader. A plain colour is scaled by the
  // level instead.
  if (clip != nullptr || draw.mask != nullptr ||
      (draw.shader != nullptr && covers == nullptr && span.level != 255)) {
    const std::span combined = room_in(covers_, row.size());
    span.copy_to(combined.data());
    if (clip != nullptr) multiply_row(combined, clip->at(span.x, span.y));
    if (draw.mask != nullptr) draw.mask->apply(span.x, span.y, combined);
    covers = combined.data();
  }
  if (draw.shader == nullptr) {
    return paint_row(row, covers ? draw.color : scale(draw.color, span.level), covers);
  }
  if (covers == nullptr && draw.shader->is_opaque()) return draw.shader->shade(span.x, span.y, row);

  // Shading is dear, and a clip often hides most of a row.
  size_t from = 0;
  size_t to = row.size();
  while (covers != nullptr && from < to && covers[from] == 0) ++from;
  while (covers != nullptr && from < to && covers[to - 1] == 0) --to;
  // Covers of 0, 0, 128, 255, 0 give `from` 2 and `to` 4, so two pixels are shaded. With nothing
  // left the shader is not called.
  if (from == to) return;
  const std::span shaded = room_in(shaded_, to - from);
  draw.shader->shade(span.x + static_cast<int>(from), span.y, shaded);
  composite_row(row.subspan(from, to - from), shaded.data(), covers ? covers + from : nullptr);
}

// Walks outwards to the nearest clip that is still kept, then builds the missing ones from the
// outside in. The result is valid until the next call.
const Coverage& Band::clip_coverage(const Clip& clip) {
  std::vector<const Clip*> missing;
  const Clip* known = &clip;
  for (; known != nullptr; known = known->outer) {
    const auto kept = std::ranges::find(clips_, known, &ClipCoverage::clip);
    if (kept != clips_.end()) {
      std::rotate(kept, kept + 1, clips_.end());
      break;
    }
    missing.push_back(known);
  }
  for (; !missing.empty(); missing.pop_back()) {
    const Clip& inner = *missing.back();
    const Area area = inner.bounds.intersect(area_);
    work_.add(kWorkPerClip + area.size() / kPixelsCoveredPerUnit);
    Coverage coverage = coverage_of(inner.shape, area);
    for (int y = area.y0; inner.outer != nullptr && y < area.y1; ++y) {
      // The outer coverage is at the back: it was either found and moved there, or pushed in the
      // previous round.
      multiply_row(coverage.row(y, area.x0, area.x1), clips_.back().coverage.at(area.x0, y));
    }
    // The front is the clip that has gone unused the longest.
    if (clips_.size() == kClipsKept) clips_.erase(clips_.begin());
    clips_.push_back({&inner, std::move(coverage)});
  }
  return clips_.back().coverage;
}

}  // namespace raster
