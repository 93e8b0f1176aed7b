#include "model/pdf-syntax/object/stream.h"

#include "base/support/ascii.h"
#include "base/support/log.h"
#include "base/support/work.h"
#include "model/pdf-syntax/crypto/decryptor.h"
#include "model/pdf-syntax/filter/decoded.h"
#include "model/pdf-syntax/leniency.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace {

constexpr std::string_view kStream = "stream";
constexpr std::string_view kEndStream = "endstream";

uint64_t widen_limit(uint32_t limit) {
  return limit == LoadLimits::kNone ? Stream::kNoLimit : limit;
}

// The keyword and the line end before the data.
bool read_stream_keyword(Reader& reader) {
  if (!reader.forward_tag(kStream)) return false;
  reader.forward_while([](uint8_t c) { return c == ' ' || c == '\t'; });
  return reader.read_end_of_line();
}

// Moves over garbage to the keyword "stream", unless this object ends first.
bool find_stream_keyword(Reader& reader) {
  for (; !reader.at_end(); reader.advance()) {
    if (reader.peek_tag(kStream)) return true;
    if (reader.peek_tag("obj") || reader.peek_tag(kEndStream)) break;
  }
  return false;
}

std::optional<Bytes> read_data_by_length(Reader& reader, const Dict& dict) {
  Reader ahead = reader;
  if (!read_stream_keyword(ahead)) return std::nullopt;
  const auto length = dict.get<uint32_t>("Length");
  const auto data = length ? ahead.read_bytes(*length) : std::nullopt;
  ahead.skip_white_spaces();
  if (!data || !ahead.forward_tag(kEndStream)) return std::nullopt;
  reader = ahead;
  return data;
}

// The first "obj" at or after `from` that could close an object header.
std::optional<size_t> find_header_keyword(Bytes text, size_t from) {
  constexpr std::string_view kObj = "obj";
  while (const auto keyword = support::find(text, kObj, from)) {
    from = *keyword + kObj.size();
    const bool starts_word = *keyword > 0 && is_white_space(text[*keyword - 1]);
    if (starts_word && !is_regular(Reader(text, from).peek().value_or(' '))) return keyword;
  }
  return std::nullopt;
}

// Where the two numbers start that stand at the end of `text`, before the keyword of a header.
size_t find_header_start(Bytes text) {
  size_t start = text.size();
  const auto back_over = [&](auto accept) {
    while (start > 0 && accept(text[start - 1])) --start;
  };
  for (int number = 0; number < 2; ++number) {
    back_over(is_white_space);
    back_over(support::is_ascii_digit);
  }
  return start;
}

// Where "endstream" stands in `text`, which starts with the data. If the stream of a later object
// opens first, or the file ends, the keyword is missing and the data end with their own object. So
// no search passes over another stream, and a file full of such streams is still read in linear
// time.
size_t find_data_end(Bytes text) {
  std::optional<size_t> next_header;
  size_t seen = 0;
  while (const auto keyword = support::find(text, kStream, seen)) {
    const size_t start = std::exchange(seen, *keyword + kStream.size());
    if (support::as_text(text.first(seen)).ends_with(kEndStream)) {
      support::spend_work(seen);
      return seen - kEndStream.size();
    }
    if (!next_header) next_header = find_header_keyword(text.first(seen), start);
    Reader opening(text, *keyword);
    if (next_header && read_stream_keyword(opening)) break;
  }
  if (!next_header) {
    next_header = find_header_keyword(text, seen);
    seen = text.size();
  }
  support::spend_work(seen);
  const size_t end = next_header ? find_header_start(text.first(*next_header)) : text.size();
  return support::find(text.first(end), "endobj").value_or(end);
}

std::optional<Bytes> read_data_by_search(Reader& reader) {
  if (!read_stream_keyword(reader)) return std::nullopt;
  const size_t size = find_data_end(reader.tail());
  std::string_view data = support::as_text(reader.tail().first(size));
  reader.advance(size);
  reader.forward_tag(kEndStream);
  // Only one line end is syntax: any white space before it may be binary data.
  if (data.ends_with('\n')) data.remove_suffix(1);
  if (data.ends_with('\r')) data.remove_suffix(1);
  return support::as_bytes(data);
}

bool is_inline_image(const Dict& dict) { return dict.context().in_content_stream(); }

template <typename T>
std::optional<T> get_filter_entry(const Dict& dict) {
  auto value = is_inline_image(dict) ? dict.get<T>("F") : std::nullopt;
  return value ? value : dict.get<T>("Filter");
}

template <typename T>
std::optional<T> get_params_entry(const Dict& dict) {
  auto value = dict.get<T>("DP");
  return value ? value : dict.get<T>("DecodeParms");
}

struct FilterStep {
  Filter filter;
  size_t index;  // among all the names, which is where its parameters are
};

struct FilterChain {
  support::SmallVector<FilterStep, 4> steps;
  size_t name_count = 0;

  void add(const Name& name) {
    if (const auto filter = filter::from_name(name)) steps.push_back({*filter, name_count});
    ++name_count;
  }
};

FilterChain read_filter_chain(const Dict& dict) {
  FilterChain chain;
  if (const auto name = get_filter_entry<Name>(dict)) {
    chain.add(*name);
  } else if (const auto names = get_filter_entry<Array>(dict)) {
    for (const Name& element : names->iter<Name>()) chain.add(element);
  }
  return chain;
}

// The parameters of a chain's filters. A lone filter may have them in or outside an array.
class FilterParams {
 public:
  FilterParams(const Dict& dict, const FilterChain& chain)
      : lone_(chain.name_count == 1 ? get_params_entry<Dict>(dict) : std::nullopt),
        elements_((lone_ ? Array() : get_params_entry<Array>(dict).value_or(Array())).flex_iter()) {
  }

  // Steps must come in order.
  Dict of(const FilterStep& step) {
    if (lone_) return *lone_;
    for (; index_ < step.index; ++index_) elements_.skip();
    return FlexArrayIter(elements_).next<Dict>().value_or(Dict());
  }

 private:
  std::optional<Dict> lone_;
  FlexArrayIter elements_;
  size_t index_ = 0;
};

DecodeResult<FilterResult> run_filters(RawData raw, const Dict& dict,
                                       const ImageDecodeParams& image, const DecodeLimits& limits) {
  const FilterChain chain = read_filter_chain(dict);
  if (chain.steps.size() > filter::kMaxFilters) {
    return support::fail(DecodeFailure{DecodeFailure::Decode});
  }
  if (chain.steps.empty()) {
    support::spend_work(raw.size());
    if (raw.size() <= limits.max_bytes) return FilterResult{std::move(raw).into_vector()};
    return support::fail(
        DecodeFailure{DecodeFailure::StreamTooLarge, raw.size(), limits.max_bytes});
  }
  FilterParams params(dict, chain);
  FilterResult result;
  Bytes input = raw.bytes();
  for (const FilterStep& step : chain.steps) {
    TRY_ASSIGN(result, filter::apply(step.filter, input, params.of(step), image, limits));
    input = result.data;
  }
  return result;
}

}  // namespace

std::optional<Stream> Stream::read(Reader& reader, const ReaderContext& context) {
  auto dict = reader.read<Dict>(context);
  return dict ? read_body(reader, *std::move(dict)) : std::nullopt;
}

std::optional<Stream> Stream::read_body(Reader& reader, Dict dict) {
  reader.skip_white_spaces_and_comments();
  auto data = read_data_by_length(reader, dict);
  if (!data) {
    // Nothing marks the end of a member of an object stream, so a search would leave it.
    const bool is_stream =
        dict.context().in_object_stream() ? reader.peek_tag(kStream) : find_stream_keyword(reader);
    if (!is_stream) return std::nullopt;
    LOG_WARN("failed to parse stream, trying to parse it manually");
    leniency::emit(leniency::STREAM_PARSE_FALLBACK);
    data = read_data_by_search(reader);
  }
  if (!data) {
    LOG_ERROR("was unable to manually parse the stream");
    return std::nullopt;
  }
  const uint64_t limit = widen_limit(dict.context().limits().max_stream_bytes);
  return Stream(*data, std::move(dict), limit);
}

support::SmallVector<Filter, 4> Stream::filters() const {
  support::SmallVector<Filter, 4> filters;
  for (const FilterStep& step : read_filter_chain(dict_).steps) filters.push_back(step.filter);
  return filters;
}

RawData Stream::raw_data() const {
  const Decryptor* decryptor = dict_.context().decryptor();
  if (!decryptor) return RawData(data_);
  const auto type = dict_.get<Name>("Type");
  const bool is_clear = type == "Metadata"
                            ? !decryptor->encrypts_metadata() || crypto::is_clear_metadata(data_)
                            : type == "XRef";
  if (is_clear) return RawData(data_);
  constexpr uint64_t kWorkPerByte = 4;
  support::spend_work(kWorkPerByte * data_.size());
  const ObjectIdentifier id = *obj_id();
  return RawData(decryptor->decrypt(id.obj_number, id.gen_number, data_, /*is_stream=*/true)
                     .value_or(ByteVector()));
}

DecodeResult<ByteVector> Stream::decoded() const {
  TRY_ASSIGN(FilterResult result, decoded_image({}));
  return std::move(result.data);
}

DecodeResult<FilterResult> Stream::decoded_image(const ImageDecodeParams& image) const {
  if (!is_inline_image(dict_) && dict_.contains_key("F")) {
    LOG_WARN("encountered stream referencing external file, which is unsupported");
    return support::fail(DecodeFailure{DecodeFailure::Decode});
  }
  const DecodeLimits limits{max_decoded_size_,
                            widen_limit(dict_.context().limits().max_image_pixels)};
  if (const uint64_t pixels = uint64_t{image.width} * image.height; pixels > limits.max_pixels) {
    LOG_WARN("image pixel count {} exceeds limit {}, stopping image decode", pixels,
             limits.max_pixels);
    return support::fail(DecodeFailure{DecodeFailure::ImageDecode});
  }
  auto result = run_filters(raw_data(), dict_, image, limits);
  if (!result && result.error().kind == DecodeFailure::StreamTooLarge) {
    LOG_WARN("decoded stream size {} exceeds limit {}, stopping decode", result.error().observed,
             result.error().limit);
  }
  return result;
}

}  // namespace pdf_syntax
