#include "xfa/pdf-xfa/merger/read/bmp.h"

#include <png.h>
#include <stb/stb_image.h>

#include <algorithm>
#include <cstdlib>

#include "base/support/checked.h"
#include "base/support/handle.h"

namespace pdf_xfa::merger {
namespace {

using support::Bytes;
using support::ByteVector;

// Zero where the file has ended.
uint32_t little_endian(Bytes file, size_t offset, size_t size) {
  uint32_t value = 0;
  for (size_t i = size; i-- > 0;) {
    value = value << 8 | (offset + i < file.size() ? file[offset + i] : 0);
  }
  return value;
}

// A copy with 256 colours, black where the file has none, and the pixels right after them. The
// decoder takes missing colours from memory that it never wrote, and many files give the pixels'
// offset as 0.
ByteVector with_full_palette(Bytes bmp) {
  constexpr size_t kOffsetField = 10;
  constexpr size_t kFileHeaderSize = 14;
  constexpr size_t kOldHeaderSize = 12;
  constexpr size_t kFullPalette = 256;

  const size_t header_size = little_endian(bmp, kFileHeaderSize, 4);
  const bool is_old = header_size == kOldHeaderSize;
  const size_t bits = little_endian(bmp, is_old ? 24 : 28, 2);
  const bool has_masks = header_size == 40 && little_endian(bmp, 30, 4) == 3;
  const size_t header_end =
      std::min(kFileHeaderSize + header_size + (has_masks ? 12 : 0), bmp.size());

  const size_t color_size = is_old ? 3 : 4;
  size_t colors = is_old ? 0 : little_endian(bmp, 46, 4);
  if (bits <= 8 && (colors == 0 || colors > size_t{1} << bits)) colors = size_t{1} << bits;
  size_t pixels = little_endian(bmp, kOffsetField, 4);
  if (pixels < header_end) pixels = header_end + colors * color_size;
  pixels = std::min(pixels, bmp.size());

  ByteVector copy(bmp.begin(), bmp.begin() + header_end);
  if (bits <= 8) {
    const size_t palette_size = std::min(pixels - header_end, kFullPalette * color_size);
    support::append(copy, bmp.subspan(header_end, palette_size));
    // For the old header the decoder expects the pixels twelve bytes too late.
    copy.resize(header_end + kFullPalette * color_size + (is_old ? 12 : 0));
  }
  for (size_t i = 0; i < 4; ++i) {
    copy[kOffsetField + i] = static_cast<uint8_t>(copy.size() >> 8 * i);
  }
  support::append(copy, bmp.subspan(pixels));
  return copy;
}

}  // namespace

bool is_bmp(Bytes file) { return support::as_text(file).starts_with("BM"); }

std::optional<size_t> bmp_pixel_count(Bytes bmp) {
  const auto size = support::checked_cast<int>(bmp.size());
  int width = 0, height = 0;
  if (!is_bmp(bmp) || !size ||
      !stbi_info_from_memory(bmp.data(), *size, &width, &height, nullptr)) {
    return std::nullopt;
  }
  // A negative height means that the top row comes first.
  const auto pixels = support::checked_mul(width, std::abs(int64_t{height}));
  return pixels && *pixels / 8 <= bmp.size() ? pixels : std::nullopt;
}

std::optional<ByteVector> bmp_to_png(Bytes bmp) {
  const ByteVector sound = with_full_palette(bmp);
  int width = 0, height = 0, channels = 0;
  const support::Handle<stbi_uc, stbi_image_free> pixels(stbi_load_from_memory(
      sound.data(), support::saturate_cast<int>(sound.size()), &width, &height, &channels, 0));
  if (!pixels || channels < 3) return std::nullopt;

  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = channels == 4 ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
  image.flags = PNG_IMAGE_FLAG_FAST;
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  ByteVector png(size);
  if (!png_image_write_to_memory(&image, png.data(), &size, 0, pixels.get(), 0, nullptr)) {
    return std::nullopt;
  }
  png.resize(size);
  png.shrink_to_fit();
  return png;
}

}  // namespace pdf_xfa::merger
