/*
 * Inflates in up to three attempts, each more tolerant than the last: the strict decoder, the same
 * without the zlib wrapper, and the fallback that saves what it can. An output over the limit is
 * reported as TooLarge and not taken for damage.
 */
#include "model/pdf-syntax/filter/flate.h"

#include <algorithm>

#include "base/support/deflate.h"
#include "base/support/log.h"
#include "model/pdf-syntax/filter/fallback_inflater.h"
#include "model/pdf-syntax/leniency.h"

namespace pdf_syntax::filter::flate {
namespace {

constexpr size_t kZlibHeaderSize = 2;

// RFC 1950: the deflate method, no preset dictionary, and the header's own check.
bool has_zlib_header(support::Bytes input) {
  // 78 9C passes: the low nibble is 8, bit 0x20 is clear, and 0x789C = 30876 = 31 * 996.
  return input.size() >= kZlibHeaderSize && (input[0] & 0x0F) == 8 && (input[1] & 0x20) == 0 &&
         support::load_big_endian<uint16_t>(input.data()) % 31 == 0;
}

}  // namespace

Decoded decode(support::Bytes input, size_t limit, size_t expected_size) {
  if (input.empty()) return {};
  limit = std::min(limit, kMaxDecodedSize);
  const bool wrapped = has_zlib_header(input);
  const auto format = wrapped ? support::DeflateFormat::Zlib : support::DeflateFormat::Raw;
  if (auto intact = support::inflate_intact(input, limit, format, expected_size)) {
    const bool fits = intact->status != support::InflateStatus::TooLarge;
    return {std::move(intact->data), fits ? DecodeStatus::Complete : DecodeStatus::TooLarge};
  }

  LOG_WARN("flate stream is broken, decoding with fallback");
  leniency::emit(leniency::FLATE_BROKEN_FALLBACK);
  const support::Bytes blocks = input.subspan(wrapped ? kZlibHeaderSize : 0);
  // Often only the checksum is wrong, which the fast decoder can leave out.
  auto unchecked =
      wrapped ? support::inflate_intact(blocks, limit, support::DeflateFormat::Raw, expected_size)
              : std::nullopt;
  // A result that is too large goes on to the fallback, which is held to the same limit.
  if (unchecked && unchecked->status == support::InflateStatus::Complete) {
    return {std::move(unchecked->data), DecodeStatus::Truncated};
  }
  Decoded decoded = fallback::decode(blocks, limit);
  // Even a fallback that reaches the end is not Complete, since the strict decoder refused the
  // stream.
  if (decoded.status != DecodeStatus::TooLarge) decoded.status = DecodeStatus::Truncated;
  return decoded;
}

}  // namespace pdf_syntax::filter::flate
