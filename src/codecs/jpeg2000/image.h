// The JPEG 2000 decoder (ITU-T T.800): JP2 files and bare codestreams to 8-bit samples.
#pragma once

#include "codecs/jpeg2000/color_space.h"
#include "codecs/jpeg2000/j2c/header.h"
#include "codecs/jpeg2000/output.h"

namespace tavorine_jpeg2000 {

// An image whose headers have been read. It borrows the bytes that it was made from, never
// changes, and may be used from any thread. Decoding can throw support::WorkLimitExceeded.
class Image {
 public:
  static Result<Image> create(Bytes data, DecodeSettings settings = {});

  // Of the output, so at the resolution that the target has chosen.
  uint32_t width() const { return header_.output_rect().width(); }
  uint32_t height() const { return header_.output_rect().height(); }

  const ColorSpace& color_space() const { return format_.color_space; }
  bool has_alpha() const { return format_.alpha != Alpha::None; }
  // A caller that knows the colour space to have one channel more may take the alpha as a colour.
  bool alpha_is_guessed() const { return format_.alpha == Alpha::Guessed; }
  // Bytes in a pixel of the output.
  size_t channels() const { return format_.channels(); }
  // The precision in which the first channel is stored: that of the palette, if one is applied.
  uint8_t bit_depth() const;

  // Rows from top to bottom; in each pixel a byte for each colour, then one for alpha. Unless the
  // settings are strict, a damaged codestream gives what it holds before the damage.
  Result<ByteVector> decode() const;

 private:
  Image() = default;

  bool applies_palette() const { return boxes_.palette && settings_.resolve_palette_indices; }
  Result<> assemble(std::span<ComponentData> components, const PixelArea& target) const;

  j2c::Header header_;
  ImageBoxes boxes_;
  PixelFormat format_;
  DecodeSettings settings_;
  Bytes codestream_;  // from the first tile-part on
};

}  // namespace tavorine_jpeg2000
