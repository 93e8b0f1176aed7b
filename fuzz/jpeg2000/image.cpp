#include "codecs/jpeg2000/image.h"

#include "base/support/checked.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace tavorine_jpeg2000;
  // The last byte chooses the settings, so that any image file is a seed.
  const uint8_t choice = size > 0 ? data[size - 1] : 0;
  DecodeSettings settings{.resolve_palette_indices = (choice & 1) != 0,
                          .strict = (choice & 2) != 0};
  if ((choice & 4) != 0) settings.target_resolution = {4, 4};
  const auto image = Image::create({data, size}, settings);
  if (image && support::product_fits(1 << 22, image->width(), image->height(), image->channels())) {
    (void)image->decode();
  }
}
