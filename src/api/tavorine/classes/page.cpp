/*
 * Implements Python's `Page` and `PageGeometry`. A page is just an engine pointer and an index;
 * what it reports beyond the index is asked of the engine afresh, and an engine error becomes a
 * Python exception through `or_raise`. Width, height and rotation come by way of `page_geometry`,
 * whose result carries the boxes and the quarter turns from which the effective size is worked
 * out. Rendering draws into a `PixelStore`, which then hands the pixels over to the returned
 * image.
 */
#include "api/tavorine/classes/page.h"

#include <fmt/core.h>

#include <cmath>

#include "api/tavorine/classes/rendered_image.h"
#include "api/tavorine/classes/text.h"
#include "api/tavorine/engine_errors.h"
#include "base/support/checked.h"

namespace tavorine {
namespace {

// Nothing is cached here, so reading width and then height asks the engine twice, and either can
// raise if the geometry can't be had. The page's repr goes the same way and can raise too.
PyPageGeometry page_geometry(const PyPage& self) {
  return {or_raise(self.engine->page_geometry(self.index))};
}

double page_width(const PyPage& self) { return page_geometry(self).width(); }
double page_height(const PyPage& self) { return page_geometry(self).height(); }
int page_rotation(const PyPage& self) { return page_geometry(self).degrees(); }

PyRenderedImage render(const PyPage& self, double dpi, std::optional<uint16_t> width,
                       std::optional<uint16_t> height,
                       std::optional<std::array<float, 4>> background) {
  // Declared before the page is drawn, because the page's memory belongs to this store. `image_of`
  // then moves that memory into the result without copying the pixels.
  PixelStore store;
  pdf_engine::RenderOptions options{
      .dpi = dpi, .width = width, .height = height, .allocate = store.allocator()};
  // Set only when given, so that the default in `RenderOptions` holds otherwise.
  if (background) options.background = *background;
  return store.image_of(or_raise(self.engine->render_page(self.index, options)));
}

PyRenderedImage thumbnail(const PyPage& self, uint32_t max_dimension) {
  PixelStore store;
  return store.image_of(
      or_raise(self.engine->thumbnail(self.index, max_dimension, store.allocator())));
}

std::string extract_text(const PyPage& self) {
  return or_raise(self.engine->extract_text(self.index));
}

std::vector<PyTextBlock> extract_text_blocks(const PyPage& self) {
  return py::wrap_each<PyTextBlock>(or_raise(self.engine->extract_text_blocks(self.index)));
}

std::string page_repr(const PyPage& self) {
  return fmt::format("Page(index={}, width={:.1f}, height={:.1f})", self.index, page_width(self),
                     page_height(self));
}

Corners corners(const geometry::Rect& box) { return {box.x0, box.y0, box.x1, box.y1}; }
Corners media_box_corners(const PyPageGeometry& self) { return corners(self.media_box); }
Corners crop_box_corners(const PyPageGeometry& self) { return corners(self.crop_box); }

// Gives the size after rotation in whole pixels. A PDF point is 1/72 inch, so at 144 dpi the scale
// is 2, and 595.3 points become 1190.6 and then 1191 pixels.
std::tuple<uint32_t, uint32_t> pixel_dimensions(const PyPageGeometry& self, double dpi) {
  const auto pixels = [scale = dpi / 72](double points) {
    // A plain cast of a double that doesn't fit `uint32_t` would be undefined behavior, which a
    // very large dpi could bring about.
    return support::saturate_cast<uint32_t>(std::ceil(scale * points));
  };
  return {pixels(self.width()), pixels(self.height())};
}

std::string geometry_repr(const PyPageGeometry& self) {
  return fmt::format("PageGeometry(width={:.1f}, height={:.1f}, rotation={})", self.width(),
                     self.height(), self.degrees());
}

}  // namespace

void PyPage::describe(py::Class<PyPage>& c) {
  c.name("Page", R"(A single page in a PDF document.

Access via indexing: ``doc[0]`` or iteration: ``for page in doc``.)");
  c.getter<&PyPage::index>("index", "Page index (0-based).");
  c.getter<page_width>("width", "Page width in points.");
  c.getter<page_height>("height", "Page height in points.");
  c.getter<page_rotation>("rotation", "Page rotation in degrees.");
  c.getter<page_geometry>("geometry", "Full page geometry.");
  c.method<"render($self, dpi=150.0, width=None, height=None, background=None)", render>(
      R"(Render this page to a ``RenderedImage``.

Parameters
----------
dpi : float, optional
    Resolution (default 150).
width : int, optional
    Force output width in pixels. The page is cropped or padded, not scaled.
height : int, optional
    Force output height in pixels, likewise.
background : tuple[float, float, float, float], optional
    RGBA background color (0.0-1.0). Default: opaque white.

Returns
-------
RenderedImage)");
  c.method<"thumbnail($self, max_dimension=256)", thumbnail>(R"(Generate a thumbnail for this page.

Parameters
----------
max_dimension : int, optional
    Maximum pixel size on the longest side (default 256).)");
  c.method<"extract_text($self)", extract_text>("Extract all text from this page as a string.");
  c.method<"extract_text_blocks($self)", extract_text_blocks>(
      R"(Extract structured text blocks from this page.

Returns
-------
list[TextBlock]
    A block for each line, in reading order. A label of several lines is in one with
    its figures.)");
  c.repr<page_repr>();
}

// `rotation` counts quarter turns, so an odd value lays the page on its side and swaps the sides
// of the box. A visible box of 612 by 792 has width 792 at rotation 1 or 3, and 612 at 0 or 2.
double PyPageGeometry::width() const {
  return rotation % 2 == 0 ? visible_box.width() : visible_box.height();
}

// Must mirror `width`: for that same box this gives 612 at rotation 1 and 792 at 0. If just one of
// the two swapped, both would report the same side.
double PyPageGeometry::height() const {
  return rotation % 2 == 0 ? visible_box.height() : visible_box.width();
}

void PyPageGeometry::describe(py::Class<PyPageGeometry>& c) {
  c.name("PageGeometry", "Full page geometry (boxes, rotation).");
  c.getter<media_box_corners>("media_box", "MediaBox as (x0, y0, x1, y1).");
  c.getter<crop_box_corners>("crop_box", "CropBox as (x0, y0, x1, y1).");
  c.getter<&PyPageGeometry::degrees>("rotation", "Rotation in degrees.");
  c.getter<&PyPageGeometry::width>("width", "Effective width in points (accounting for rotation).");
  c.getter<&PyPageGeometry::height>("height",
                                    "Effective height in points (accounting for rotation).");
  c.method<"pixel_dimensions($self, dpi)", pixel_dimensions>(R"(Pixel dimensions at the given DPI.

They are rounded up, so ``Page.render`` may give a pixel less.)");
  c.repr<geometry_repr>();
}

}  // namespace tavorine
