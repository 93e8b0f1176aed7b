// From the packed samples of an image to planes of pixels, with one row of working memory.
#pragma once

#include <optional>
#include <span>

#include "draw/pdf-interpret/color/color_space.h"
#include "draw/pdf-interpret/transfer_function.h"
#include "draw/pdf-interpret/x_object/decoded_image.h"

namespace pdf_interpret {

// `data` holds exactly `height` rows, each beginning a byte.
struct Samples {
  size_t stride() const { return (size_t{width} * components * bits + 7) / 8; }
  uint32_t max_value() const { return (uint32_t{1} << bits) - 1; }

  support::ByteVector data;
  uint32_t width = 0;
  uint32_t height = 0;
  uint8_t components = 1;
  uint8_t bits = 8;  // 1 to 16
};

// The first two reuse the memory of the samples where the pixels fit into it.

// `decode` has an interval for each component of `space`, and the samples at least as many.
ImagePlane to_color_plane(Samples samples, const ColorSpace& space, const Intervals& decode,
                          const std::optional<ActiveTransferFunction>& transfer_function);

// Takes back that the colours were blended with `matte`, as far as `alpha` hides them (ISO 32000-2,
// 11.6.5.2). The samples become bytes, and those of a palette become RGB; `space` and `decode`
// follow.
void remove_matte(Samples& samples, ColorSpace& space, Intervals& decode,
                  std::span<const float> matte, const ImagePlane& alpha);

// From the first component.
ImagePlane to_alpha_plane(Samples samples, Interval decode);

// Transparent where each component lies within its pair of `ranges`, as far as those go.
ImagePlane color_key_plane(const Samples& samples, std::span<const uint16_t> ranges);

}  // namespace pdf_interpret
