/*
 * Decodes small JPEG 2000 images made by the codec's test encoder and checks how the image
 * parameters steer alpha, palette, resolution and limits.
 */
#include "model/pdf-syntax/filter/jpx.h"

#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "codecs/jpeg2000/testing/encoder.h"

namespace pdf_syntax::filter {
namespace {

using fixtures::from_hex;
using support::as_bytes;
using support::ByteVector;
using namespace tavorine_jpeg2000::testing;

TEST(Jpx, SplitsOffAlphaUnlessItIsTheLastColor) {
  const std::string data = encode_pixel("\1\2\3\4");
  const FilterResult rgba = jpx::decode(as_bytes(data), {.bits_per_component = 16}).value();
  // At 16 bits each colour byte is doubled, 1 becoming 0x0101, while alpha keeps its single byte.
  EXPECT_EQ(rgba.data, (ByteVector{1, 1, 2, 2, 3, 3}));
  EXPECT_EQ(rgba.image_data->alpha, ByteVector{4});

  const FilterResult cmyk = jpx::decode(as_bytes(data), {.num_components = 4}).value();
  EXPECT_EQ(cmyk.data, (ByteVector{1, 2, 3, 4}));
  EXPECT_EQ(cmyk.image_data->color_space, ImageColorSpace::Cmyk);
  EXPECT_FALSE(cmyk.image_data->alpha);
}

TEST(Jpx, AppliesThePaletteUnlessTheImageIsIndexed) {
  // The palette has two entries of three 8-bit columns, and the only pixel holds index 1, which
  // selects 4 5 6. Left as an index it is a 4-bit sample in the upper half of a padded byte, 0x10.
  const std::string file =
      jp2_file(box("pclr", from_hex("0002 03 070707 010203 040506")), encode_pixel("\1", 4));
  EXPECT_EQ(jpx::decode(as_bytes(file)).value().data, (ByteVector{4, 5, 6}));
  EXPECT_EQ(jpx::decode(as_bytes(file), {.is_indexed = true}).value().data, ByteVector{0x10});
}

TEST(Jpx, ReducesAllButIndicesAndKeepsToTheLimits) {
  const std::string data = encode(Picture::sample(64, 64, 1));
  ImageDecodeParams params{.target_dimension = {{10, 10}}};
  // Halving 64 gives 32, 16 and 8; 16 is the smallest that still covers 10.
  EXPECT_EQ(jpx::decode(as_bytes(data), params).value().image_data->width, 16U);
  params.is_indexed = true;
  EXPECT_EQ(jpx::decode(as_bytes(data), params).value().image_data->width, 64U);
  EXPECT_FALSE(jpx::decode(as_bytes(data), {}, {.max_pixels = 64 * 64 - 1}));
}

}  // namespace
}  // namespace pdf_syntax::filter
