#include "draw/pdf-render/tiling.h"

#include "base/raster/image/sampler.h"
#include "base/raster/kernels.h"
#include "draw/pdf-render/renderer.h"

namespace pdf_render {
namespace {

using geometry::Affine;
using geometry::Rect;
using pdf_interpret::TilingPattern;

// In pixels.
constexpr double kLongestCell = 3000;
constexpr double kSmallTile = 256 * 256;
// Up to this many cells are drawn one by one where a tile would be larger than what it paints.
constexpr double kMaxDirectCells = 16;

// How one axis of pattern space is laid onto the pixels of a tile.
struct TileAxis {
  // `wanted` is in pixels per unit. No length may pass `longest` pixels.
  TileAxis(double extent, double step, double wanted, double longest) {
    const double finest = std::min(kLongestCell / extent, longest / std::max(extent, step));
    scale = std::min(finest, std::max(1 / extent, wanted));
    // A step must be whole pixels, or the tiles would not meet.
    tile = whole_pixels(step * scale);
    // If the steps are too fine for that, the cells lie as close as a pixel allows.
    scale = std::min(tile / step, 2 * finest);
    cell = whole_pixels(extent * scale);
  }

  static int whole_pixels(double length) {
    return std::max<int>(1, support::saturate_cast<uint16_t>(std::ceil(length - 1e-3)));
  }

  double scale;
  int tile;
  int cell;
};

// The cell with its corner at the origin, and what reaches past the tile folded back into it.
raster::Pixmap draw_tile(const TilingPattern& pattern, const Affine& to_tile, const TileAxis& x,
                         const TileAxis& y, PageCaches& caches) {
  raster::Canvas canvas({0, 0, std::max(x.cell, x.tile), std::max(y.cell, y.tile)});
  Renderer renderer(canvas, caches, Renderer::Content::PatternCell);
  pattern.interpret(renderer, to_tile);
  raster::Pixmap cell = canvas.finish();
  if (cell.width() == x.tile && cell.height() == y.tile) return cell;

  raster::Pixmap tile({0, 0, x.tile, y.tile}, raster::kTransparent);
  for (int row = cell.height() - 1; row >= 0; --row) {
    for (int left = (cell.width() - 1) / x.tile * x.tile; left >= 0; left -= x.tile) {
      const int width = std::min(x.tile, cell.width() - left);
      raster::composite_row(tile.row(row % y.tile, 0, width), cell.at(left, row), nullptr);
    }
  }
  return tile;
}

raster::Paint repeated_tile(const TilingPattern& pattern, PageCaches& caches) {
  const Rect& box = pattern.bbox();
  const double longest = std::max(1024.0, 2 * std::sqrt(caches.page_pixels));
  const TileAxis x(box.width(), std::abs(pattern.x_step()), pattern.matrix().x_scale(), longest);
  const TileAxis y(box.height(), std::abs(pattern.y_step()), pattern.matrix().y_scale(), longest);
  const Affine to_tile = Affine::scale(x.scale, y.scale) * Affine::translate(-box.x0, -box.y0);
  const auto from_tile = to_tile.inverse();
  if (!from_tile) return raster::kTransparent;

  const auto key = support::hash_values(pattern.cache_key(), x.scale, y.scale);
  const raster::Pixmap* tile = caches.tiles.find(key);
  if (tile == nullptr) {
    const raster::Pixmap drawn = draw_tile(pattern, to_tile, x, y, caches);
    tile = &caches.tiles.insert(key, drawn, kCacheEntryBytes + drawn.bytes().size());
  }
  return raster::sample(*tile, pattern.matrix() * *from_tile, raster::Extend::Repeat,
                        raster::quantize(pattern.opacity()));
}

// The cells along one axis that reach into a stretch of pattern space.
struct CellRange {
  CellRange(double low, double high, double box_low, double box_high, double signed_step)
      : step(std::abs(signed_step)),
        first(std::floor((low - box_high) / step) + 1),
        count(std::ceil((high - box_low) / step) - first) {}

  double offset(int index) const { return (first + index) * step; }

  double step;
  double first;
  double count;
};

raster::Paint single_cells(const TilingPattern& pattern, const CellRange& columns,
                           const CellRange& rows, const raster::Area& area, PageCaches& caches) {
  raster::Canvas canvas(area);
  for (int row = 0; row < rows.count; ++row) {
    for (int column = 0; column < columns.count; ++column) {
      Renderer renderer(canvas, caches, Renderer::Content::PatternCell);
      pattern.interpret(
          renderer, pattern.matrix() * Affine::translate(columns.offset(column), rows.offset(row)));
      canvas.set_mask(nullptr);
    }
  }
  return raster::sample(canvas.finish(), {}, raster::Extend::Pad,
                        raster::quantize(pattern.opacity()));
}

}  // namespace

raster::Paint tiling_paint(const TilingPattern& pattern, const raster::Area& area,
                           PageCaches& caches) {
  const auto to_pattern = pattern.matrix().inverse();
  const Rect& box = pattern.bbox();
  if (!to_pattern || !box.is_finite()) return raster::kTransparent;
  const Rect seen = to_pattern->map_bounds(area.rect());
  const CellRange columns(seen.x0, seen.x1, box.x0, box.x1, pattern.x_step());
  const CellRange rows(seen.y0, seen.y1, box.y0, box.y1, pattern.y_step());
  if (columns.count <= 0 || rows.count <= 0) return raster::kTransparent;

  const double tile_pixels = std::max(box.width(), columns.step) * pattern.matrix().x_scale() *
                             std::max(box.height(), rows.step) * pattern.matrix().y_scale();
  // A quarter, so that a single cell that fits its area is drawn sharp, not resampled.
  if (columns.count * rows.count <= kMaxDirectCells &&
      tile_pixels > std::max(kSmallTile, area.size() / 4.0)) {
    return single_cells(pattern, columns, rows, area, caches);
  }
  return repeated_tile(pattern, caches);
}

}  // namespace pdf_render
