/*
 * Rebuilds unsigned integers from bit planes, the most significant first. One plane at a time is
 * decoded into a temporary bitmap and folded into the values. The arithmetic decoder and its
 * contexts carry over from plane to plane, whereas MMR steps through the data by what the plane
 * consumed.
 */
#include "codecs/jbig2/decode/gray_scale.h"

#include "codecs/jbig2/decode/generic.h"

namespace tavorine_jbig2::gray_scale {
namespace {

// Gives each value one more bit. In a Gray code, a plane tells where that differs from the last.
void append_plane(const Bitmap& plane, uint32_t* value) {
  for (uint32_t y = 0; y < plane.height(); ++y) {
    const uint8_t* row = plane.row(y);
    // The leftmost pixel is the top bit of its byte. Plane bits 1, 1, 0 take a value from 0 to 1,
    // then 2 (binary 10), then 4 (binary 100).
    for (size_t x = 0, width = plane.width(); x < width; ++x, ++value) {
      *value = *value << 1 | ((*value ^ (row[x / 8] >> (7 - x % 8))) & 1);
    }
  }
}

}  // namespace

Result<Buffer<uint32_t>> decode(Bytes data, const GrayScaleParams& params, Budget& budget) {
  TRY_ASSIGN(auto values, Buffer<uint32_t>::create(uint64_t{params.width} * params.height, budget));
  TRY(budget.spend(values.size(), params.bits_per_value));
  const auto context_template = generic::Template::nominal(params.template_number);
  TRY_ASSIGN(auto contexts, Buffer<Context>::create(context_template.context_count(), budget));
  ArithmeticDecoder decoder(data);

  // With zero bits per value no plane is read, and the values stay as created.
  for (unsigned i = 0; i < params.bits_per_value && !values.empty(); ++i) {
    TRY_ASSIGN(Bitmap plane, Bitmap::create(params.width, params.height, budget));
    if (params.mmr) {
      TRY_ASSIGN(const size_t consumed, generic::decode_bitmap_mmr(plane, data, budget));
      data = data.subspan(consumed);
    } else {
      TRY(generic::decode_bitmap_arithmetic_coding(plane, context_template, decoder, contexts,
                                                   budget, params.skip));
    }
    append_plane(plane, values.data());
  }
  return values;
}

}  // namespace tavorine_jbig2::gray_scale
