// What goes into a filter besides its bytes and parameters, and what comes out.
#pragma once

#include <optional>

#include "base/support/bytes.h"
#include "base/support/result.h"

namespace pdf_syntax {

// For the stream of an image: what its dictionary and its place on the page say of it. All filters
// of the stream are told the same.
struct ImageDecodeParams {
  struct Dimension {
    uint32_t width = 0;
    uint32_t height = 0;
  };

  // The size at which the image will be drawn. A filter may return less than the full resolution,
  // but no less than this.
  std::optional<Dimension> target_dimension;
  // From the image dictionary; 0 when not given.
  uint32_t width = 0;
  uint32_t height = 0;
  std::optional<uint8_t> bits_per_component;
  // Of the declared colour space.
  std::optional<uint8_t> num_components;
  // The samples are palette indices, which must be neither averaged nor looked up.
  bool is_indexed = false;
};

enum class ImageColorSpace : uint8_t {
  Gray,
  Rgb,           // three components, to be read in the declared colour space
  RgbFromYcbcr,  // three components that the decoder has converted to RGB
  Cmyk,
  Unknown,  // see ImageData::num_components
};

// What an image filter learned about its output. Rows start on byte boundaries.
struct ImageData {
  // The image's own opacity, one byte per pixel.
  std::optional<support::ByteVector> alpha;
  // These may differ from the image dictionary's.
  uint32_t width = 0;
  uint32_t height = 0;
  std::optional<ImageColorSpace> color_space;
  uint8_t bits_per_component = 8;
  uint8_t num_components = 1;
};

struct FilterResult {
  support::ByteVector data;
  std::optional<ImageData> image_data;
};

struct DecodeFailure {
  enum class Kind : uint8_t { ImageDecode, Decode, StreamTooLarge };
  using enum Kind;

  Kind kind = Decode;
  // For StreamTooLarge. Decoding stops on crossing the limit, so `observed` is a lower bound.
  uint64_t observed = 0;
  uint64_t limit = 0;

  friend bool operator==(const DecodeFailure&, const DecodeFailure&) = default;
};

template <typename T>
using DecodeResult = support::Result<T, DecodeFailure>;

// Tested before memory is taken. The filters' own ceilings hold as well.
struct DecodeLimits {
  uint64_t max_bytes = UINT64_MAX;
  uint64_t max_pixels = UINT64_MAX;
};

namespace filter {

inline constexpr size_t kMaxImageSize = size_t{512} << 20;

// Whether an image of the size that its data declare may be allocated.
DecodeResult<void> check_image_size(uint32_t width, uint32_t height, uint32_t bits_per_pixel,
                                    const DecodeLimits& limits);

}  // namespace filter
}  // namespace pdf_syntax
