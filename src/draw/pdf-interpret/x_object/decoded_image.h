// The pixels of an image, in the most compact form that holds them.
#pragma once

#include <array>
#include <memory>

#include "base/raster/image/plane.h"
#include "base/support/bytes.h"
#include "base/support/checked.h"

namespace pdf_interpret {

// Rows run from the top and follow each other without a gap.
struct ImagePlane {
  // Each row of Bit1 begins a byte. An alpha plane with more than two levels is Gray8.
  using Format = raster::SampleFormat;

  support::ByteVector data;
  Format format = Format::Gray8;
  // The RGB of the bits 0 and 1. In an alpha plane, 0 is always transparent and 1 opaque.
  std::array<std::array<uint8_t, 3>, 2> bit_colors{{{0, 0, 0}, {255, 255, 255}}};
  // Both at least 1. A filter may have reduced them, and short data the height.
  uint32_t width = 0;
  uint32_t height = 0;
  // The size of a pixel in samples of the image whose data this is.
  float scale_x = 1;
  float scale_y = 1;
  // Whether it is to be interpolated however far it is enlarged: the file says so, or it is an
  // alpha plane with shades.
  bool is_smooth = false;

  size_t stride() const {
    if (format == Format::Bit1) return (size_t{width} + 7) / 8;
    return size_t{width} * (format == Format::Rgb8 ? 3 : 1);
  }
  support::Bytes row(uint32_t y) const { return {data.data() + y * stride(), stride()}; }
  raster::Plane borrow() const {
    return {data.data(),
            stride(),
            support::saturate_cast<int>(width),
            support::saturate_cast<int>(height),
            format,
            is_smooth};
  }
};

// A colour image has `rgb_data`, a stencil only `alpha_data`. The alpha of a colour image covers
// the same area as the colours, but may have another size. Alpha is not premultiplied.
struct DecodedImageXObject {
  std::shared_ptr<const ImagePlane> rgb_data;
  std::shared_ptr<const ImagePlane> alpha_data;

  size_t memory_size() const {
    return (rgb_data ? rgb_data->data.capacity() : 0) +
           (alpha_data ? alpha_data->data.capacity() : 0);
  }
};

}  // namespace pdf_interpret
