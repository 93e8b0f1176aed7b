#pragma once

#include "base/support/bits.h"
#include "codecs/jbig2/error.h"

namespace tavorine_jbig2 {

using support::Bytes;

// `count` bits of a flags field, the lowest of them being bit `first`.
constexpr uint8_t bit_field(uint32_t flags, unsigned first, unsigned count = 1) {
  return static_cast<uint8_t>((flags >> first) & ((1U << count) - 1));
}

// A bit reader whose failures are errors of the decode.
class Reader : public support::BitReader {
 public:
  using BitReader::BitReader;

  Result<uint32_t> read_bits(unsigned count, DecodeError at_end = ParseError::UnexpectedEof) {
    if (const auto value = read(count)) return *value;
    return fail(at_end);
  }

  // Big-endian integers, each of the size of its variable.
  template <std::integral... Fields>
  Result<> read_fields(Fields&... fields) {
    if (remaining_bits() < 8 * (sizeof(Fields) + ...)) return fail(ParseError::UnexpectedEof);
    ((fields = static_cast<Fields>(*read(8 * sizeof(Fields)))), ...);
    return {};
  }

  // From the next byte boundary on.
  Result<Bytes> read_bytes(uint64_t count) {
    align();
    const auto bytes = support::slice(tail(), 0, count);
    if (!bytes) return fail(ParseError::UnexpectedEof);
    skip(8 * count);
    return *bytes;
  }
};

}  // namespace tavorine_jbig2
