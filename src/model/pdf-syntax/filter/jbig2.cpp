/*
 * Decodes a JBIG2 page together with the globals its parameters may name. The page size is read
 * first, so that the limits are tested before the decoder runs.
 */
#include "model/pdf-syntax/filter/jbig2.h"

#include "codecs/jbig2/jbig2.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::filter::jbig2 {
namespace {

// Globals may name this filter in their turn, with globals again: those are not followed.
class GlobalsScope {
 public:
  GlobalsScope() { is_open_ = true; }
  GlobalsScope(const GlobalsScope&) = delete;
  GlobalsScope& operator=(const GlobalsScope&) = delete;
  ~GlobalsScope() { is_open_ = false; }

  static bool is_open() { return is_open_; }

 private:
  // One flag per thread, as filters may run on several at once and nesting happens within one call
  // chain.
  static inline thread_local bool is_open_ = false;
};

ByteVector read_globals(const Dict& params) {
  const auto stream = params.get<Stream>("JBIG2Globals");
  if (!stream || GlobalsScope::is_open()) return {};
  // Opened only after the test above, which it would otherwise fail itself. Scopes thus never
  // nest, and the destructor can simply clear the flag.
  const GlobalsScope scope;
  return stream->decoded().value_or(ByteVector());
}

}  // namespace

DecodeResult<FilterResult> decode(Bytes input, const Dict& params, const DecodeLimits& limits) {
  const ByteVector globals = read_globals(params);
  if (const auto size = tavorine_jbig2::read_page_size(input, globals)) {
    TRY(check_image_size(size->width, size->height, 1, limits));
    if (auto image = tavorine_jbig2::decode_embedded(input, globals)) {
      return FilterResult{std::move(image->data)};
    }
  }
  return support::fail(DecodeFailure{DecodeFailure::ImageDecode});
}

}  // namespace pdf_syntax::filter::jbig2
