/*
 * Decodes JPEG 2000 to interleaved bytes, then takes out the alpha channel and repacks the colours
 * at the wanted bit depth. The header is examined first, so that channel count, depth and size are
 * settled before any samples are decoded. Alpha stays at one byte per pixel whatever the depth of
 * the colours.
 */
#include "model/pdf-syntax/filter/jpx.h"

#include <array>
#include <cmath>

#include "base/support/checked.h"
#include "codecs/jpeg2000/image.h"
#include "model/pdf-syntax/filter/bit_writer.h"

namespace pdf_syntax::filter::jpx {
namespace {

using support::ByteVector;
using tavorine_jpeg2000::Image;

// `scale` shifts a 32-bit one by this much; a shift of 32 would be undefined.
constexpr uint8_t kMaxBits = 31;

auto failure() { return support::fail(DecodeFailure{DecodeFailure::ImageDecode}); }

tavorine_jpeg2000::DecodeSettings settings_for(const ImageDecodeParams& params) {
  if (params.is_indexed) return {};
  tavorine_jpeg2000::DecodeSettings settings{.resolve_palette_indices = true};
  if (const auto& target = params.target_dimension) {
    settings.target_resolution = {target->width, target->height};
  }
  return settings;
}

ImageColorSpace space_of_count(size_t components) {
  switch (components) {
    case 1: return ImageColorSpace::Gray;
    case 3: return ImageColorSpace::Rgb;
    case 4: return ImageColorSpace::Cmyk;
    default: return ImageColorSpace::Unknown;
  }
}

// Takes the last byte out of each pixel.
ByteVector split_off_alpha(ByteVector& pixels, size_t colors) {
  ByteVector alpha(pixels.size() / (colors + 1));
  // Works in place: the write position never passes the read position, so no unread sample is
  // overwritten. The pixel 1 2 3 4 leaves 1 2 3 and an alpha of 4.
  const uint8_t* source = pixels.data();
  uint8_t* target = pixels.data();
  for (uint8_t& opacity : alpha) {
    for (size_t i = 0; i < colors; ++i) *target++ = *source++;
    opacity = *source++;
  }
  pixels.resize(alpha.size() * colors);
  return alpha;
}

// From bytes to samples of `bits` bits, in rows that start on byte boundaries.
ByteVector scale(support::Bytes samples, uint8_t bits, size_t row_samples) {
  const uint32_t max = (uint32_t{1} << bits) - 1;
  std::array<uint32_t, 256> scaled;
  for (size_t i = 0; i < scaled.size(); ++i) {
    // For 4 bits 128 becomes 7.53, rounded to 8; for 16 bits 1 becomes 257, the bytes 01 01.
    const float value = std::round(static_cast<float>(i) / 255 * static_cast<float>(max));
    // At high depths the float of `max` rounds up: for 31 bits it is 2^31, one too many for 255
    // without the cap.
    scaled[i] = std::min(support::saturate_cast<uint32_t>(value), max);
  }
  // Three samples of 4 bits need a row of 2 bytes. `row_samples` must not be 0.
  ByteVector packed(support::ceil_div(row_samples * bits, 8) * (samples.size() / row_samples));
  BitWriter writer(packed);
  for (size_t start = 0; start < samples.size(); start += row_samples) {
    for (const uint8_t sample : samples.subspan(start, row_samples)) {
      writer.write(scaled[sample], bits);
    }
    writer.align();
  }
  return packed;
}

}  // namespace

DecodeResult<FilterResult> decode(support::Bytes input, const ImageDecodeParams& params,
                                  const DecodeLimits& limits) {
  const auto image = Image::create(input, settings_for(params));
  if (!image) return failure();
  const size_t channels = image->channels();
  // A guessed alpha channel gives way to the declared colour space: four channels are CMYK if four
  // components are declared, and otherwise RGB with alpha.
  const bool has_alpha =
      image->has_alpha() && !(image->alpha_is_guessed() && params.num_components == channels);
  const size_t colors = channels - (has_alpha ? 1 : 0);
  const uint8_t bits = params.bits_per_component.value_or(image->bit_depth());
  if (colors == 0 || channels > UINT8_MAX || bits == 0 || bits > kMaxBits) return failure();
  // The decoder delivers a byte per sample, alpha included, so shallower depths still count as 8
  // bits.
  TRY(check_image_size(image->width(), image->height(), channels * std::max<size_t>(bits, 8),
                       limits));

  auto pixels = image->decode();
  if (!pixels) return failure();
  ImageData data{.width = image->width(),
                 .height = image->height(),
                 .color_space = space_of_count(colors),
                 .bits_per_component = bits,
                 .num_components = static_cast<uint8_t>(colors)};
  // Has to precede `scale`, whose row length counts colour samples only.
  if (has_alpha) data.alpha = split_off_alpha(*pixels, colors);
  if (bits != 8) *pixels = scale(*pixels, bits, colors * data.width);
  return FilterResult{*std::move(pixels), std::move(data)};
}

}  // namespace pdf_syntax::filter::jpx
