// Four bytes choose a filter, its predictor, and the image that it is for; the rest is the filter's
// input.
#include <fmt/core.h>

#include <cstdlib>

#include "model/pdf-syntax/filter/filter.h"
#include "model/pdf-syntax/object/object.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_syntax;
  // The four choosing bytes are read unconditionally below; an input of exactly four leaves the
  // filter nothing to read.
  if (size < 4) return;
  // The added one lets the remainder reach Crypt itself.
  const auto filter = static_cast<Filter>(data[0] % (static_cast<int>(Filter::Crypt) + 1));
  // The dictionary and the image parameters come from the same bytes, so they agree: a data[1] of
  // 60 gives predictor 12 and 3 colours in both.
  const std::string params =
      fmt::format("<< /Predictor {} /Colors {} /BitsPerComponent {} /Columns {} >>", data[1] % 16,
                  data[1] / 16, data[2] % 17, data[3]);
  // A data[2] of 200 gives 200 % 17 = 13 bits and also an indexed image.
  const ImageDecodeParams image{.target_dimension = {{data[3], data[3]}},
                                .width = data[3],
                                .height = data[3],
                                .bits_per_component = data[2] % 17,
                                .num_components = data[1] / 16,
                                .is_indexed = data[2] > 127};
  const DecodeLimits limits{.max_bytes = 1 << 20, .max_pixels = 1 << 18};
  const auto result =
      filter::apply(filter, {data + 4, size - 4},
                    Reader(params).read_without_context<Dict>().value(), image, limits);
  if (result && result->data.size() > limits.max_bytes) std::abort();
}
