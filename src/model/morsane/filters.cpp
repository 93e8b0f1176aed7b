// Decoding and compression of a Stream. The codecs are those of the read side, so that both models
// see the same bytes; what is decided here is which damage counts as a failure.
#include "model/morsane/filters.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/checked.h"
#include "base/support/deflate.h"
#include "base/support/log.h"
#include "codecs/jpeg2000/image.h"
#include "model/pdf-syntax/filter/ascii_85.h"
#include "model/pdf-syntax/filter/ascii_hex.h"
#include "model/pdf-syntax/filter/filter.h"
#include "model/pdf-syntax/filter/flate.h"
#include "model/pdf-syntax/filter/lzw.h"
#include "model/pdf-syntax/filter/predictor.h"
#include "model/pdf-syntax/filter/run_length.h"
#include "model/pdf-syntax/object/object.h"

namespace tavorine_morsane {
namespace {

namespace codec = pdf_syntax::filter;
using codec::Decoded;
using codec::DecodeStatus;
using pdf_syntax::Filter;

// What "/Filter/FlateDecode" adds to a dictionary.
constexpr size_t kFilterEntrySize = 19;

// Shared by the limits on output, on the budget and on the number of filters. The detail is the
// cap on one filter's output in each case.
Error too_large() { return {Error::StreamTooLarge, codec::kMaxDecodedSize}; }

// Crypt and unknown names fail in the same way. Other short names that from_name knows, such as
// AHx and RL, do pass.
Result<Filter> filter_named(std::string_view name) {
  // These abbreviations are for inline images only.
  const bool is_refused = name == "Fl" || name == "LZW" || name == "A85";
  const auto filter = is_refused ? std::nullopt : codec::from_name(name);
  if (filter && filter != Filter::Crypt) return *filter;
  return fail(Error(Error::Unimplemented, "decompression algorithms"));
}

// The parameters of one filter of a chain. A single dictionary serves them all.
const Dictionary* parameters_of(const Dictionary& stream_dict, size_t index) {
  // With a list, a filter takes the entry at its own index. A null entry, or a list that is too
  // short, gives nullptr, which Step reads as an empty dictionary.
  if (const Array* list = stream_dict.find<Array>("DecodeParms")) {
    return index < list->size() ? (*list)[index].get_if<Dictionary>() : nullptr;
  }
  return stream_dict.find<Dictionary>("DecodeParms");
}

// One filter of a stream's chain.
struct Step {
  Filter filter;
  // Borrowed from the stream's dictionary, so the steps must not outlive it, nor the dictionary
  // change while they are in use. It is null when the filter has no parameters.
  const Dictionary* given_params;

  const Dictionary& params() const {
    static const Dictionary defaults;
    return given_params ? *given_params : defaults;
  }
  // An absent entry compares unequal to 0 and so means true, which matches the PDF default of 1.
  bool has_early_change() const { return params().integer("EarlyChange") != 0; }
};

Result<std::vector<Step>> steps_of(const Stream& stream) {
  std::vector<Step> steps;
  const Object* entry = stream.dict.find("Filter");
  // Tested before filters() is called, because that fails on a missing entry, while here it means
  // plain content.
  if (!entry || entry->is<Null>()) return steps;
  TRY_ASSIGN(const auto names, stream.filters());
  // ample_budget multiplies by the same maximum, so a longer chain could outgrow it.
  if (names.size() > codec::kMaxFilters) return fail(too_large());
  for (const std::string_view name : names) {
    TRY_ASSIGN(const Filter filter, filter_named(name));
    // The size before the push is the index of the current filter, which selects its parameters.
    steps.push_back({filter, parameters_of(stream.dict, steps.size())});
  }
  return steps;
}

// Damaged or short data are kept as far as they were decoded, with a warning. Callers that treat a
// certain status as fatal have to test it before they come here.
Result<ByteVector> keep_partial(Decoded decoded) {
  if (decoded.status == DecodeStatus::TooLarge) return fail(too_large());
  if (decoded.status != DecodeStatus::Complete) LOG_WARN("stream data are damaged or end early");
  return std::move(decoded.data);
}

// The predictor itself would drop a short row and copy one of unknown type.
Result<> check_png_rows(Bytes data, size_t row_size) {
  // PNG defines the row types 0 to 4.
  constexpr uint8_t kLastRowType = 4;
  // A row is one type byte and then row_size bytes. With a row_size of 3, eight bytes hold two
  // rows, which start at 0 and 4.
  for (size_t start = 0; start < data.size(); start += row_size + 1) {
    if (data[start] > kLastRowType) {
      return fail(Error(Error::IO, fmt::format("invalid PNG filter type ({})", data[start])));
    }
    // The bytes left include the type byte, so a full row needs row_size + 1 of them. With a
    // row_size of 2 and two bytes left, the row is short. Passing this test also means that the
    // loop's next step cannot run past the end or overflow.
    if (data.size() - start <= row_size) {
      return fail(Error(Error::IO, "failed to fill whole buffer"));
    }
  }
  return {};
}

// Expects the complete output of Flate or LZW. Predictor 2 is the TIFF one and 10 to 15 are the
// PNG ones; with another value, or without data, the bytes come back unchanged.
Result<ByteVector> decompress_predictor(ByteVector data, const Dictionary& params) {
  const int64_t predictor = params.integer("Predictor").value_or(1);
  if (data.empty() || (predictor != 2 && (predictor < 10 || predictor > 15))) return data;

  // Zero and negative values become 1, so the later cast of Columns to size_t cannot wrap round.
  const auto at_least_one = [&](std::string_view key) {
    return std::max<int64_t>(params.integer(key).value_or(1), 1);
  };
  // A number that does not fit in a byte, such as 300, becomes 0 in the layout below instead of
  // being cut to its low bits.
  const auto colors = support::checked_cast<uint8_t>(at_least_one("Colors"));
  const auto bits = support::checked_cast<uint8_t>(params.integer("BitsPerComponent").value_or(8));
  const codec::PredictorParams layout{.columns = static_cast<size_t>(at_least_one("Columns")),
                                      .predictor = static_cast<uint8_t>(predictor),
                                      .colors = colors.value_or(0),
                                      .bits_per_component = bits.value_or(0)};
  // Zero stands for a layout without a usable row size, for instance when Columns times Colors
  // overflows. Both tests below then skip it and the function ends in the error.
  const size_t row_size = layout.row_size().value_or(0);
  if (row_size != 0 && layout.is_png()) TRY(check_png_rows(data, row_size));
  // This matters for the TIFF predictor, whose data have not been checked: less than one row is
  // refused.
  if (row_size != 0 && row_size <= data.size()) {
    if (auto plain = codec::apply_predictor(std::move(data), layout)) return *std::move(plain);
  }
  return fail(Error(Error::InvalidStream, "unusable predictor parameters"));
}

// A z stands for four zero bytes and may stand only between groups of five digits. In "!!z" two
// digits come before it, and 2 % 5 is not 0, so it is inside a group. The scan stops at the first
// other character, such as the "~" of the end marker.
bool has_z_inside_group(Bytes input) {
  size_t digits = 0;
  for (const uint8_t c : input) {
    if (c >= '!' && c <= 'u') {
      ++digits;
    } else if (c == 'z') {
      if (digits % 5 != 0) return true;
    } else if (!pdf_syntax::is_white_space(c)) {
      break;
    }
  }
  return false;
}

Result<ByteVector> decode_ascii85(Bytes input) {
  // A missing marker is only worth a warning. The test looks at the very last bytes, so a line
  // break after the marker also leads to the warning.
  if (!support::as_text(input).ends_with("~>")) {
    LOG_WARN("ASCII85 stream is missing its EOD marker");
  }
  if (has_z_inside_group(input)) {
    return fail(
        Error(DecompressError::Ascii85, "z character is not allowed in the middle of a group"));
  }
  Decoded decoded = codec::ascii_85::decode(input);
  // Five digits can exceed 32 bits: "uuuuu" is 85^5 - 1 = 4437053124, above 4294967295.
  if (decoded.status == DecodeStatus::Overflow) {
    return fail(Error(DecompressError::Ascii85, "multiplication overflow"));
  }
  return keep_partial(std::move(decoded));
}

Result<ByteVector> decode_ascii_hex(Bytes input) {
  Decoded decoded = codec::ascii_hex::decode(input);
  // A bad digit is fatal here, where keep_partial would have returned the bytes before it.
  if (decoded.status == DecodeStatus::Damaged) {
    return fail(Error(DecompressError::AsciiHex, "invalid hex digit"));
  }
  return keep_partial(std::move(decoded));
}

// The read side takes its parameters as PDF text.
std::string fax_parameters_text(const Dictionary& params) {
  // Gives text such as "<</K -1/Columns 4>>". Absent keys, and values of another type, are left
  // out. Just integers and booleans are written, and fmt prints a bool as true or false, which are
  // also the PDF keywords.
  std::string text = "<<";
  for (const std::string_view key : {"K", "Columns", "Rows"}) {
    if (const auto value = params.integer(key)) text += fmt::format("/{} {}", key, *value);
  }
  for (const std::string_view key : {"EndOfBlock", "EndOfLine", "EncodedByteAlign", "BlackIs1"}) {
    if (const bool* value = params.find<bool>(key)) text += fmt::format("/{} {}", key, *value);
  }
  return text + ">>";
}

Result<ByteVector> decode_image(Filter filter, Bytes input, const pdf_syntax::Dict& params,
                                std::string_view failure) {
  auto image = codec::apply(filter, input, params, {}, {.max_bytes = codec::kMaxDecodedSize});
  if (image) return std::move(image->data);
  // The size limit keeps its own error, so that callers can tell it from data that the codec
  // cannot decode, which get the given text.
  if (image.error().kind == pdf_syntax::DecodeFailure::StreamTooLarge) return fail(too_large());
  return fail(Error(Error::Unimplemented, failure));
}

Result<ByteVector> decode_ccitt_fax(Bytes input, const Dictionary& params) {
  const std::string text = fax_parameters_text(params);
  const auto settings = pdf_syntax::Reader(text).read_without_context<pdf_syntax::Dict>();
  return decode_image(Filter::CcittFax, input, settings.value(), "CCITTFaxDecode failed");
}

Result<ByteVector> decode_jbig2(Bytes input, const Dictionary& params) {
  // A stream cannot follow the reference, and without the globals the page comes out wrong.
  if (const Object* globals = params.find("JBIG2Globals"); globals && !globals->is<Null>()) {
    return fail(Error(Error::Unimplemented, "JBIG2Decode with global segments"));
  }
  // JBIG2Globals is the one parameter that PDF defines for this filter, so an empty dictionary
  // loses nothing here.
  return decode_image(Filter::Jbig2, input, {}, "JBIG2Decode failed");
}

// Unlike the read side's filter, this keeps the alpha in each pixel and every sample at 8 bits.
Result<ByteVector> decode_jpx(Bytes input) {
  if (const auto image = tavorine_jpeg2000::Image::create(input)) {
    // One byte per sample, so 100 x 50 pixels with 4 channels need 20000 bytes. The product is
    // tested before decode() runs, on the sizes that the image declares.
    if (!support::product_fits(codec::kMaxDecodedSize, image->width(), image->height(),
                               image->channels())) {
      return fail(too_large());
    }
    if (auto samples = image->decode()) return *std::move(samples);
  }
  return fail(Error(Error::Unimplemented, "JPXDecode failed"));
}

// The limit goes to Flate, LZW and RunLength. What the other codecs write is counted by apply once
// they are done.
Result<ByteVector> run_codec(const Step& step, Bytes input, size_t limit) {
  switch (step.filter) {
    case Filter::Flate: return keep_partial(codec::flate::decode(input, limit));
    case Filter::Lzw:
      return keep_partial(codec::lzw::decode(input, step.has_early_change(), limit));
    case Filter::Ascii85: return decode_ascii85(input);
    case Filter::AsciiHex: return decode_ascii_hex(input);
    case Filter::RunLength: return keep_partial(codec::run_length::decode(input, limit));
    case Filter::CcittFax: return decode_ccitt_fax(input, step.params());
    case Filter::Jbig2: return decode_jbig2(input, step.params());
    case Filter::Jpx: return decode_jpx(input);
    // JPEG data pass through unchanged, so a chain that ends in DCT yields the JPEG file itself.
    // Crypt does not get this far, since filter_named refuses it.
    case Filter::Dct:
    case Filter::Crypt: break;
  }
  return support::to_vector(input);
}

// Runs one filter and charges its output to the budget, which other threads may be spending at the
// same time. The amount left can thus be out of date once it is read, and the test after spending
// is the one that decides.
Result<ByteVector> apply(const Step& step, Bytes input, DecodeBudget& budget) {
  if (budget.is_exceeded()) return fail(too_large());
  const size_t limit = std::min(budget.left(), codec::kMaxDecodedSize);
  Result<ByteVector> data = run_codec(step, input, limit);
  // The charge is one more than the limit. If 10 bytes were left, 11 are spent, and the budget is
  // exceeded for the streams that follow.
  if (!data) {
    // The text filters fail cheaply. The others do not tell how far they came.
    if (data.error() != Error::Decompress) budget.spend(limit + 1);
    return data;
  }
  budget.spend(data->size());
  if (budget.is_exceeded()) return fail(too_large());
  // PDF defines predictors for these two filters alone.
  if (step.filter != Filter::Flate && step.filter != Filter::Lzw) return data;
  return decompress_predictor(*std::move(data), step.params());
}

// What a stream that is decoded on its own never exceeds.
DecodeBudget ample_budget() { return DecodeBudget(codec::kMaxFilters * codec::kMaxDecodedSize); }

// Some producers flush their data and never finish them. What they write last is an empty block.
bool inflates_to_end(Bytes input) {
  constexpr size_t kZlibHeaderSize = 2;
  // The length has to be given: the literal starts with a zero byte, so without it the view would
  // be empty.
  constexpr std::string_view kEmptyBlock("\0\0\xFF\xFF", 4);
  if (codec::flate::decode(input).status == DecodeStatus::Complete) return true;
  if (input.size() <= kZlibHeaderSize) return true;
  const Bytes blocks = input.subspan(kZlibHeaderSize);
  // Inflating without the zlib wrapper leaves the checksum out of the verdict.
  const auto status =
      support::inflate(blocks, codec::kMaxDecodedSize, support::DeflateFormat::Raw).status;
  // Input that simply stops counts as whole if it ends in the empty block of a flush. One byte
  // less, and it counts as cut.
  return status == support::InflateStatus::Truncated
             ? support::as_text(blocks).ends_with(kEmptyBlock)
             : status != support::InflateStatus::Damaged;
}

// A missing end marker or a wrong checksum loses nothing.
bool reads_to_end(const Step& step, Bytes input) {
  switch (step.filter) {
    case Filter::Flate: return inflates_to_end(input);
    case Filter::Lzw:
      return codec::lzw::decode(input, step.has_early_change()).status != DecodeStatus::Damaged;
    case Filter::Ascii85: return codec::ascii_85::decode(input).status != DecodeStatus::Damaged;
    case Filter::RunLength:
      return codec::run_length::decode(input).status != DecodeStatus::Truncated;
    // These fail as a whole, or give pixels.
    case Filter::AsciiHex:
    case Filter::CcittFax:
    case Filter::Jbig2:
    case Filter::Jpx:
    case Filter::Dct:
    case Filter::Crypt: break;
  }
  return true;
}

}  // namespace

Result<std::vector<std::string_view>> Stream::filters() const {
  // Fails when there is no Filter, so callers that accept plain streams have to look for the entry
  // first. The names returned are views into the dictionary and must not be used after it changes.
  TRY_ASSIGN(const Object* entry, dict.get("Filter"));
  if (const Name* name = entry->get_if<Name>()) return std::vector{name->view()};
  const Array* list = entry->get_if<Array>();
  if (!list) return fail(Error(Error::ObjectType, "Name or Array", entry->kind_name()));
  std::vector<std::string_view> names;
  for (const Object& element : *list) {
    TRY_ASSIGN(const std::string_view name, element.as_name());
    names.push_back(name);
  }
  return names;
}

Result<ByteVector> decode_within(DecodeBudget& budget, const Stream& stream) {
  TRY_ASSIGN(const std::vector<Step> steps, steps_of(stream));
  if (steps.empty()) return support::to_vector(stream.content());
  ByteVector data;
  Bytes input = stream.content();
  for (const Step& step : steps) {
    // The input may be a view of data, the output of the step before. It stays valid while apply
    // runs, because data is replaced only with the finished result.
    TRY_ASSIGN(data, apply(step, input, budget));
    input = data;
  }
  return data;
}

Result<ByteVector> Stream::get_plain_content() const {
  DecodeBudget budget = ample_budget();
  return decode_within(budget, *this);
}

Result<ByteVector> Stream::decompressed_content() const {
  // Makes a stream without a Filter an error, where get_plain_content would return its content as
  // it is.
  TRY(filters());
  return get_plain_content();
}

Result<> Stream::check_complete() const {
  TRY_ASSIGN(const std::vector<Step> steps, steps_of(*this));
  DecodeBudget budget = ample_budget();
  ByteVector data;
  Bytes input = content();
  for (const Step& step : steps) {
    // Tested apart from apply, which would keep the readable part of damaged data and report
    // success.
    if (!reads_to_end(step, input)) {
      return fail(Error(Error::InvalidStream, "the data are damaged or end early"));
    }
    // No filter reads the output of the last step, so it need not be produced.
    if (&step == &steps.back()) break;
    TRY_ASSIGN(data, apply(step, input, budget));
    input = data;
  }
  return {};
}

Result<> Stream::decompress() {
  TRY_ASSIGN(const auto names, filters());
  // A JPEG filter anywhere in the chain is refused, because decoding would pass its data through
  // and they would then be stored as plain content. A name that fails to resolve does not match
  // here; its error comes from the decoding below.
  if (std::ranges::any_of(names, [](auto name) { return filter_named(name) == Filter::Dct; })) {
    return fail(Error(Error::Unimplemented, "DCTDecode decompression"));
  }
  TRY_ASSIGN(ByteVector data, decompressed_content());
  // Reached only after all decoding has succeeded, so a failure leaves the stream as it was.
  set_plain_content(std::move(data));
  return {};
}

void Stream::compress_with_level(uint32_t level) {
  if (dict.has("Filter") || content().size() <= kFilterEntrySize) return;
  ByteVector compressed = support::deflate(content(), static_cast<int>(std::clamp(level, 1U, 9U)));
  // The new Filter entry counts as a cost. For 27 bytes of content, the compressed data must be 7
  // bytes or less, as 8 + 19 saves nothing.
  if (compressed.size() + kFilterEntrySize >= content().size()) return;
  // Parameters left over from before would now apply to the new filter: with Predictor 12, plain
  // text would be read as PNG rows.
  dict.remove("DecodeParms");
  dict.set("Filter", "FlateDecode");
  set_content(std::move(compressed));
}

}  // namespace tavorine_morsane
