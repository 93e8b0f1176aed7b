// Rasterising one page.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "base/raster/pixmap.h"
#include "base/support/result.h"

namespace pdf_syntax {
class Page;
}
namespace pdf_interpret {
struct InterpreterSettings;
}

namespace pdf_render {

inline constexpr uint64_t kMaxCanvasPixels = uint64_t{1} << 28;

// A canvas of more than kMaxCanvasPixels was asked for.
struct CanvasTooLarge {
  uint16_t width;
  uint16_t height;
};

template <typename T = void>
using Result = support::Result<T, CanvasTooLarge>;

struct RenderSettings {
  // A forced size crops or pads the page; it does not scale it.
  std::optional<uint16_t> width;
  std::optional<uint16_t> height;
  // Pixels per point.
  float x_scale = 1;
  float y_scale = 1;
  // Red, green, blue and straight alpha in 0..1.
  std::array<float, 4> background{1, 1, 1, 1};
  // Allows an 8-bit pipeline, which is the only one there is.
  bool low_precision = false;
  // Where the result's pixels go, if not on the heap. Called once, on the calling thread.
  raster::PixelAllocator allocate;
};

class GlyphCache;

// The glyphs that the pages of one document share, within a fixed budget. It never changes a
// result. Safe to use from several threads.
class RenderCache {
 public:
  // A render has the glyphs to itself; one that runs meanwhile starts without any.
  std::shared_ptr<GlyphCache> borrow_glyphs();
  void return_glyphs(std::shared_ptr<GlyphCache> glyphs);

 private:
  std::mutex mutex_;
  std::shared_ptr<GlyphCache> glyphs_;
};

// The pixels that `render` draws.
raster::Area canvas_area(const pdf_syntax::Page& page, const RenderSettings& request);

// The page as premultiplied RGBA, between 1 and 65535 pixels a side. Trouble inside the page goes
// to the settings' warning sink and is no error, but a page that takes far too long throws
// support::WorkLimitExceeded. Pages may be rendered on several threads at once.
//
// Two environment variables are read on first use: PDF_RENDER_THREADS is the number of worker
// threads, and PDF_RENDER_TRACE=1 writes a line of timings per page to standard error.
Result<raster::Pixmap> render(const pdf_syntax::Page& page,
                              const pdf_interpret::InterpreterSettings& settings,
                              const RenderSettings& request, RenderCache& cache);

}  // namespace pdf_render
