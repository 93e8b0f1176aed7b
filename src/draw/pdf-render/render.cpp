/*
 * Draws one page into a pixmap: it sizes the canvas, refuses one that is too large, collects the
 * glyph caches and lets the interpreter drive a renderer over the canvas. Two glyph caches take
 * part, one lent by the caller's document cache and one kept per thread for installed fonts. Both
 * are taken out before drawing and put back only after it succeeds, so an exception drops them.
 */
#include "draw/pdf-render/render.h"

#include <fmt/core.h>

#include <chrono>
#include <cstdio>
#include <new>

#include "base/support/thread_data.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "draw/pdf-render/environment.h"
#include "draw/pdf-render/glyph_cache.h"
#include "draw/pdf-render/renderer.h"
#include "model/pdf-syntax/page/page.h"

namespace pdf_render {
namespace {

// Does not look at the clock unless tracing is on.
class Stopwatch {
 public:
  // The milliseconds since the last call.
  double lap() {
    if (!is_tracing()) return 0;
    // The first lap measures from the clock's epoch, so its result means nothing; draw_page
    // discards it.
    const auto before = std::exchange(last_, std::chrono::steady_clock::now());
    return std::chrono::duration<double, std::milli>(last_ - before).count();
  }

 private:
  std::chrono::steady_clock::time_point last_;
};

// A forced side ignores the scale. Otherwise 612 points at 150/72 pixels per point give 1275; a
// negative product saturates to 0, and the last step raises 0 to 1.
uint16_t canvas_side(std::optional<uint16_t> forced, float points, float scale) {
  const uint16_t side =
      forced.value_or(support::saturate_cast<uint16_t>(std::round(points * scale)));
  return std::max<uint16_t>(side, 1);
}

raster::Pixmap draw_page(const pdf_syntax::Page& page,
                         const pdf_interpret::InterpreterSettings& settings,
                         const RenderSettings& request, const raster::Area& area,
                         GlyphCache& embedded, GlyphCache& installed) {
  Stopwatch watch;
  watch.lap();
  // The right-hand factor applies first: the page is brought into its initial position, then
  // scaled to pixels.
  const geometry::Affine transform = geometry::Affine::scale(request.x_scale, request.y_scale) *
                                     pdf_interpret::initial_transform(page, true);
  pdf_interpret::Context context(transform, area.rect(), page.xref(), settings);
  const auto [red, green, blue, alpha] = request.background;
  const raster::Pixel background =
      to_pixel(pdf_interpret::Rgba{red, green, blue, alpha}.to_bytes());
  raster::Canvas canvas(area, {background, thread_count(), request.allocate});
  // Tiles and masks start empty for each page, as this object lives no longer than the call; only
  // the glyphs outlast it.
  PageCaches caches{embedded, installed, area.size()};
  Renderer renderer(canvas, caches);
  const double setup_ms = watch.lap();

  pdf_interpret::interpret_page(page, context, renderer);
  const double interpret_ms = watch.lap();

  raster::Pixmap pixels = canvas.finish();
  if (is_tracing()) {
    const std::string line = fmt::format(
        "PDF_RENDER_TRACE setup_ms={:.3f} interpret_ms={:.2f} raster_ms={:.2f} w={} h={} "
        "threads={}\n",
        setup_ms, interpret_ms, watch.lap(), area.width(), area.height(), thread_count());
    std::fputs(line.c_str(), stderr);
  }
  return pixels;
}

}  // namespace

std::shared_ptr<GlyphCache> RenderCache::borrow_glyphs() {
  const std::scoped_lock lock(mutex_);
  // Moving out leaves the member null, so a second borrower gets a new cache instead of sharing
  // one that is not thread-safe.
  return glyphs_ ? std::move(glyphs_) : std::make_shared<GlyphCache>();
}

void RenderCache::return_glyphs(std::shared_ptr<GlyphCache> glyphs) {
  const std::scoped_lock lock(mutex_);
  // Of several caches returned, the last stays. The one it replaces is destroyed with the
  // parameter, after the lock is released.
  glyphs_.swap(glyphs);
}

raster::Area canvas_area(const pdf_syntax::Page& page, const RenderSettings& request) {
  const pdf_syntax::PageSize size = page.render_dimensions();
  return {0, 0, canvas_side(request.width, size.width, request.x_scale),
          canvas_side(request.height, size.height, request.y_scale)};
}

Result<raster::Pixmap> render(const pdf_syntax::Page& page,
                              const pdf_interpret::InterpreterSettings& settings,
                              const RenderSettings& request, RenderCache& cache) {
  const raster::Area area = canvas_area(page, request);
  const auto width = static_cast<uint16_t>(area.width());
  const auto height = static_cast<uint16_t>(area.height());
  // Checked before any cache is taken or pixel allocated. The limit equals 16384 x 16384, which
  // still passes.
  if (area.size() > kMaxCanvasPixels) {
    return support::fail(CanvasTooLarge{width, height});
  }
  // Glyphs of installed fonts serve one document after another. Caches that a failure has left half
  // changed are not used again.
  static const support::PerThread<std::unique_ptr<GlyphCache>> thread_caches;
  // Emptying the slot is what discards a cache after a failure: if drawing throws, the slot stays
  // null and the thread's next render makes a new one.
  auto installed = std::exchange(thread_caches.get(), nullptr);
  if (!installed) installed = std::make_unique<GlyphCache>();
  auto embedded = cache.borrow_glyphs();
  raster::Pixmap pixels = draw_page(page, settings, request, area, *embedded, *installed);
  cache.return_glyphs(std::move(embedded));
  thread_caches.get() = std::move(installed);
  return pixels;
}

}  // namespace pdf_render
