/*
 * Expands run-length data: each length byte either copies the bytes after it or repeats the next
 * one, until the end marker, the end of input or the output limit.
 */
#include "model/pdf-syntax/filter/run_length.h"

#include "base/support/binary_reader.h"
#include "base/support/unicode.h"
#include "model/pdf-syntax/filter/bounded_output.h"

namespace pdf_syntax::filter::run_length {

Decoded decode(support::Bytes input, size_t limit) {
  constexpr uint8_t kEndOfData = 128;
  BoundedOutput output(limit, input.size() * 2);
  support::BinaryReader reader(input);
  for (;;) {
    const uint8_t length = reader.read<uint8_t>().value_or(kEndOfData);
    if (length == kEndOfData) return output.finish(DecodeStatus::Complete);
    bool fits = false;
    if (length < kEndOfData) {
      const auto literal = reader.read_bytes(length + 1);
      if (!literal) {
        // Takes in the length byte again: a lone LF (10) asks for 11 literal bytes, but is blank
        // and so ends the data as Complete.
        const support::Bytes rest = input.last(reader.remaining() + 1);
        const bool is_blank = support::trim(support::as_text(rest)).empty();
        return output.finish(is_blank ? DecodeStatus::Complete : DecodeStatus::Truncated);
      }
      fits = output.append(*literal);
    } else {
      const auto byte = reader.read<uint8_t>();
      if (!byte) return output.finish(DecodeStatus::Damaged);
      // Length 254 gives one pushed byte and 2 copies of it, 3 in all.
      fits = output.push(*byte) && output.repeat(output.size() - 1, 256 - length);
    }
    if (!fits) return output.finish(DecodeStatus::TooLarge);
  }
}

}  // namespace pdf_syntax::filter::run_length
