/*
 * Finds a filter by its name and runs it over the data of a stream. `apply` charges for the work
 * and logs failures; inside it, `apply_unlogged` settles the limits and picks the decoder. Byte
 * codecs pass through `finish`, which judges their status and undoes the predictor, while the
 * image decoders return their results directly. A call applies one filter, so a chain needs one
 * call for each, with the output of one as the input of the next.
 */
#include "model/pdf-syntax/filter/filter.h"

#include "base/support/checked.h"
#include "base/support/enum_table.h"
#include "base/support/log.h"
#include "base/support/memory_share.h"
#include "base/support/work.h"
#include "model/pdf-syntax/filter/ascii_85.h"
#include "model/pdf-syntax/filter/ascii_hex.h"
#include "model/pdf-syntax/filter/ccitt.h"
#include "model/pdf-syntax/filter/dct.h"
#include "model/pdf-syntax/filter/flate.h"
#include "model/pdf-syntax/filter/jbig2.h"
#include "model/pdf-syntax/filter/jpx.h"
#include "model/pdf-syntax/filter/lzw.h"
#include "model/pdf-syntax/filter/predictor.h"
#include "model/pdf-syntax/filter/run_length.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::filter {
namespace {

using support::fail;

// A filter without an abbreviation holds no value there, which compares unequal to any name.
// `in_warnings` serves only the log.
struct FilterNames {
  std::string_view full;
  std::optional<std::string_view> abbreviation;
  std::string_view in_warnings;
};

constexpr support::EnumTable<Filter, FilterNames> kNames = {
    {{Filter::AsciiHex, {"ASCIIHexDecode", "AHx", "ascii_hex"}},
     {Filter::Ascii85, {"ASCII85Decode", "A85", "ascii_85"}},
     {Filter::Lzw, {"LZWDecode", "LZW", "lzw"}},
     {Filter::Flate, {"FlateDecode", "Fl", "flate"}},
     {Filter::RunLength, {"RunLengthDecode", "RL", "run-length"}},
     {Filter::CcittFax, {"CCITTFaxDecode", "CCF", "ccit_fax"}},
     {Filter::Jbig2, {"JBIG2Decode", std::nullopt, "jbig2"}},
     {Filter::Dct, {"DCTDecode", "DCT", "dct"}},
     {Filter::Jpx, {"JPXDecode", std::nullopt, "jpx"}},
     {Filter::Crypt, {"Crypt", std::nullopt, "crypt"}}}};

// Absent entries take the defaults of the PDF format; predictor 1 means that there is nothing to
// undo.
PredictorParams read_predictor(const Dict& params) {
  return {.columns = params.get<size_t>("Columns").value_or(1),
          .predictor = params.get<uint8_t>("Predictor").value_or(1),
          .colors = params.get<uint8_t>("Colors").value_or(1),
          .bits_per_component = params.get<uint8_t>("BitsPerComponent").value_or(8)};
}

// The size of an image's samples, with a type byte for each row; 0 if it is not known.
size_t expected_size(const ImageDecodeParams& image) {
  // A missing component count or depth makes the product 0, which stands for unknown. Otherwise 10
  // pixels of 3 components at 8 bits make 240 bits, so 30 bytes and the type byte, 31 for a row. A
  // product that overflows also ends as 0.
  const uint64_t row_bits = uint64_t{image.width} * image.num_components.value_or(0) *
                            image.bits_per_component.value_or(0);
  if (row_bits == 0) return 0;
  return support::checked_mul(support::ceil_div(row_bits, 8) + 1, image.height).value_or(0);
}

// The read side takes data that end early, but none that break their format's rules.
DecodeResult<FilterResult> finish(Decoded decoded, size_t limit,
                                  const PredictorParams& predictor = {}) {
  if (decoded.status == DecodeStatus::TooLarge) {
    // Decoding stopped at the limit, so the real size is not known; one byte more is the least it
    // can be.
    return fail(DecodeFailure{DecodeFailure::StreamTooLarge, limit + 1, limit});
  }
  // Other statuses fail even if some data were decoded, and so does a predictor that cannot be
  // applied.
  if (decoded.status == DecodeStatus::Complete || decoded.status == DecodeStatus::Truncated) {
    if (auto data = apply_predictor(std::move(decoded.data), predictor)) {
      return FilterResult{*std::move(data)};
    }
  }
  return fail(DecodeFailure{DecodeFailure::Decode});
}

DecodeResult<FilterResult> apply_unlogged(Filter filter, Bytes input, const Dict& params,
                                          const ImageDecodeParams& image,
                                          const DecodeLimits& limits) {
  // The caller's byte limit is lowered to the share of memory. The other image decoders get this
  // limit, but DCT gets the caller's own; byte codecs are also held to `kMaxDecodedSize`.
  const DecodeLimits shared{std::min(limits.max_bytes, support::memory_share()), limits.max_pixels};
  const size_t limit = std::min<uint64_t>(shared.max_bytes, kMaxDecodedSize);
  switch (filter) {
    case Filter::AsciiHex: return finish(ascii_hex::decode(input, limit), limit);
    case Filter::Ascii85: return finish(ascii_85::decode(input, limit), limit);
    case Filter::Lzw: {
      // An absent parameter compares unequal to 0, so early change is on unless the dictionary
      // turns it off.
      const bool early_change = params.get<uint8_t>("EarlyChange") != 0;
      return finish(lzw::decode(input, early_change, limit), limit, read_predictor(params));
    }
    case Filter::Flate: {
      const size_t expected = expected_size(image);
      support::claim_memory(expected);  // before a part of it is inflated in vain
      return finish(flate::decode(input, limit, expected), limit, read_predictor(params));
    }
    case Filter::RunLength:
      // Empty input counts as a failure here, not as empty output.
      if (input.empty()) break;
      return finish(run_length::decode(input, limit), limit);
    case Filter::Dct:  // may return far less than the whole image
      return dct::decode(input, params.get<uint8_t>("ColorTransform"), image, limits);
    case Filter::CcittFax: return ccitt::decode(input, params, image, shared);
    case Filter::Jbig2: return jbig2::decode(input, params, shared);
    case Filter::Jpx: return jpx::decode(input, image, shared);
    case Filter::Crypt: break;
  }
  return fail(DecodeFailure{DecodeFailure::Decode});
}

}  // namespace

std::optional<Filter> from_name(std::string_view name) {
  const auto filter = kNames.find_if(
      [&](const FilterNames& names) { return name == names.full || name == names.abbreviation; });
  if (!filter) LOG_WARN("unknown filter: {}", Name(name).as_str());
  return filter;
}

DecodeResult<FilterResult> apply(Filter filter, Bytes input, const Dict& params,
                                 const ImageDecodeParams& image, const DecodeLimits& limits) {
  constexpr uint64_t kWorkPerByteRead = 4;
  constexpr uint64_t kWorkPerByteWritten = 2;
  // Charged before decoding, so that input which fails costs work too. Output is charged once it
  // exists: 1000 bytes that grow to 5000 cost 4000 and then 10000.
  support::spend_work(kWorkPerByteRead * input.size());
  auto result = apply_unlogged(filter, input, params, image, limits);
  if (result) support::spend_work(kWorkPerByteWritten * result->data.size());
  if (!result && result.error().kind == DecodeFailure::StreamTooLarge) {
    // The limit may have been the share of memory and not the caller's. Claiming the observed size
    // then reports a lack of memory by an exception, before the stream is blamed for being too
    // large.
    support::claim_memory(result.error().observed);
  }
  if (!result && filter != Filter::Jbig2) {
    LOG_WARN("failed to apply filter {}", kNames[filter].in_warnings);
  }
  return result;
}

}  // namespace pdf_syntax::filter
