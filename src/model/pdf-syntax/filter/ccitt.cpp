/*
 * Decodes fax data into rows of one-bit gray pixels. read_settings turns the parameters into codec
 * settings, and decode checks the size, caps the sink and runs the codec. Damaged data still
 * counts as decoded if it gave at least one row.
 */
#include "model/pdf-syntax/filter/ccitt.h"

#include <algorithm>

#include "base/support/checked.h"
#include "codecs/ccitt/ccitt.h"
#include "model/pdf-syntax/leniency.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::filter::ccitt {
namespace {

using support::fail;

tavorine_ccitt::DecodeSettings read_settings(const Dict& params, uint32_t image_height) {
  return {.mode = tavorine_ccitt::mode_for_k(params.get<int32_t>("K").value_or(0)),
          .columns = support::saturate_cast<uint32_t>(params.get<size_t>("Columns").value_or(1728)),
          // Some writers state fewer rows than the image has, though all of them are there.
          .rows = std::max(params.get<uint32_t>("Rows").value_or(0), image_height),
          .end_of_block = params.get<bool>("EndOfBlock").value_or(true),
          .end_of_line = params.get<bool>("EndOfLine").value_or(false),
          .encoded_byte_align = params.get<bool>("EncodedByteAlign").value_or(false),
          .black_is_1 = params.get<bool>("BlackIs1").value_or(false)};
}

}  // namespace

DecodeResult<FilterResult> decode(Bytes input, const Dict& params, const ImageDecodeParams& image,
                                  const DecodeLimits& limits) {
  const DecodeFailure failure{DecodeFailure::ImageDecode};
  const auto settings = read_settings(params, image.height);
  // Must come before the divisions by the number of columns below. A huge Columns value was
  // saturated rather than cut, so it is caught here too.
  if (settings.columns == 0 || settings.columns > tavorine_ccitt::kMaxColumns) return fail(failure);
  TRY(check_image_size(settings.columns, settings.rows, 1, limits));

  // Without a number of rows, the limits can only be held while writing.
  const uint64_t row_size = support::ceil_div(settings.columns, 8);
  // With 8 columns and 64 pixels allowed, this gives at most 8 rows of one byte each.
  const uint64_t max_rows =
      std::min(limits.max_pixels / settings.columns, kMaxImageSize / row_size);
  tavorine_ccitt::ByteDecoder sink;
  // Whichever is tighter stops the sink: 7 bytes allowed would end that image before its eighth
  // row.
  sink.max_size = std::min(limits.max_bytes, max_rows * row_size);
  // A row takes at least one bit.
  sink.output.reserve(row_size * std::min<uint64_t>(settings.rows, 8 * input.size()));

  if (!tavorine_ccitt::decode(input, sink, settings)) {
    // Checks the size again with one row more than was written, so that the error names the limit
    // that was passed. With 7 rows of one byte and 7 bytes allowed, it reports 8 against 7.
    if (sink.overflowed) TRY(check_image_size(settings.columns, sink.rows + 1, 1, limits));
    // Reached after an overflow only if that check found no limit passed. Output cut off by a
    // limit is not kept as a partial image.
    if (sink.overflowed || sink.rows == 0) return fail(failure);
    leniency::emit(leniency::CCITT_PARTIAL_DECODE);
  }
  return FilterResult{std::move(sink.output), ImageData{.width = settings.columns,
                                                        .height = image.height,
                                                        .color_space = ImageColorSpace::Gray,
                                                        .bits_per_component = 1}};
}

}  // namespace pdf_syntax::filter::ccitt
