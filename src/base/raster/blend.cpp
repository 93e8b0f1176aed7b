/*
 * Blends one pixel map onto another through pixman. The source is cut into vertical strips narrow
 * enough for the library, and each strip is wrapped, together with the backdrop under it, in
 * images that share the pixel maps' memory. A last pass over the changed rows restores the rule
 * that no channel exceeds alpha.
 */
#include "base/raster/blend.h"

#include <pixman.h>

#include <new>

#include "base/support/enum_table.h"
#include "base/support/handle.h"

namespace raster {
namespace {

using LibraryImage = support::Handle<pixman_image_t, pixman_image_unref>;

constexpr support::EnumTable<BlendMode, pixman_op_t> kOperators = {
    {{BlendMode::Normal, PIXMAN_OP_OVER},
     {BlendMode::Multiply, PIXMAN_OP_MULTIPLY},
     {BlendMode::Screen, PIXMAN_OP_SCREEN},
     {BlendMode::Overlay, PIXMAN_OP_OVERLAY},
     {BlendMode::Darken, PIXMAN_OP_DARKEN},
     {BlendMode::Lighten, PIXMAN_OP_LIGHTEN},
     {BlendMode::ColorDodge, PIXMAN_OP_COLOR_DODGE},
     {BlendMode::ColorBurn, PIXMAN_OP_COLOR_BURN},
     {BlendMode::HardLight, PIXMAN_OP_HARD_LIGHT},
     {BlendMode::SoftLight, PIXMAN_OP_SOFT_LIGHT},
     {BlendMode::Difference, PIXMAN_OP_DIFFERENCE},
     {BlendMode::Exclusion, PIXMAN_OP_EXCLUSION},
     {BlendMode::Hue, PIXMAN_OP_HSL_HUE},
     {BlendMode::Saturation, PIXMAN_OP_HSL_SATURATION},
     {BlendMode::Color, PIXMAN_OP_HSL_COLOR},
     {BlendMode::Luminosity, PIXMAN_OP_HSL_LUMINOSITY}}};

// The library's coordinates have 16 bits.
constexpr int kWidestImage = 16384;

// Copies nothing: the image starts at the corner of `area` and steps by the full row length of
// `pixels`, whose memory must outlive it. The test for the last four modes depends on the order of
// the enumeration.
LibraryImage wrap(const Pixmap& pixels, const Area& area, BlendMode mode) {
  // The other order of channels needs no conversion, and only the last four modes can tell.
  const pixman_format_code_t format = mode >= BlendMode::Hue ? PIXMAN_a8b8g8r8 : PIXMAN_a8r8g8b8;
  LibraryImage image(pixman_image_create_bits(format, area.width(), area.height(),
                                              pixels.at(area.x0, area.y0),
                                              pixels.width() * static_cast<int>(sizeof(Pixel))));
  if (!image) throw std::bad_alloc();
  return image;
}

// Rounding can leave a channel above alpha, which later arithmetic relies on never seeing.
void keep_premultiplied(std::span<Pixel> row) {
  // With alpha 0x80 a channel of 0x81 becomes 0x80, and alpha itself is kept.
  for (Pixel& pixel : row) {
    const uint8_t alpha = alpha_of(pixel);
    pixel = std::min(red_of(pixel), alpha) | std::min(green_of(pixel), alpha) << 8 |
            std::min(blue_of(pixel), alpha) << 16 | (pixel & kBlack);
  }
}

}  // namespace

// A source 40000 pixels wide is done in strips of 16384, 16384 and 7232. The height is not
// divided, so it must fit the library as it is.
void blend(const Pixmap& source, const Pixmap& backdrop, BlendMode mode) {
  const Area& area = source.area();
  for (int x = area.x0; x < area.x1; x += kWidestImage) {
    const Area part{x, area.y0, std::min(x + kWidestImage, area.x1), area.y1};
    // The offsets are zero because both images already begin at the corner of the strip.
    pixman_image_composite32(kOperators[mode], wrap(source, part, mode).get(), nullptr,
                             wrap(backdrop, part, mode).get(), 0, 0, 0, 0, 0, 0, part.width(),
                             part.height());
  }
  for (int y = area.y0; y < area.y1; ++y) keep_premultiplied(backdrop.row(y, area.x0, area.x1));
}

}  // namespace raster
