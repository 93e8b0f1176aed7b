/*
 * Decodes LZW with a table that refers to the output written so far instead of storing strings.
 * Each code first completes the entry begun by its predecessor, then writes its own string, whose
 * place is remembered for the next entry. A clear code empties the table and breaks that chain.
 */
#include "model/pdf-syntax/filter/lzw.h"

#include <bit>
#include <vector>

#include "base/support/bits.h"
#include "base/support/log.h"
#include "model/pdf-syntax/filter/bounded_output.h"
#include "model/pdf-syntax/leniency.h"

namespace pdf_syntax::filter::lzw {
namespace {

constexpr uint32_t kClear = 256;
constexpr uint32_t kEndOfData = 257;
constexpr uint32_t kFirstString = 258;
constexpr unsigned kMaxWidth = 12;
constexpr uint32_t kMaxCodes = 1 << kMaxWidth;

// Every string of the table has been written before, so it is kept as its place in the output.
struct Entry {
  uint32_t start = 0;
  uint32_t length = 0;
};
static_assert(kMaxDecodedSize <= UINT32_MAX);

DecodeStatus decode_into(support::Bytes input, bool early_change, BoundedOutput& output) {
  support::BitReader reader(input);
  std::vector<Entry> table(kMaxCodes);
  uint32_t table_size = kFirstString;
  Entry previous;  // empty at the start and after a clear code

  for (;;) {
    // With early change 511 entries already call for 10 bits, without it 512 do. A full table of
    // 4096 would give 13, hence the cap below.
    const unsigned width = std::bit_width(table_size + (early_change ? 1 : 0));
    const auto code = reader.read(std::min(width, kMaxWidth));
    if (!code) {
      LOG_WARN("premature EOF in LZW stream, EOD code missing");
      leniency::emit(leniency::LZW_PREMATURE_EOF);
      return DecodeStatus::Truncated;
    }
    if (*code == kEndOfData) return DecodeStatus::Complete;
    if (*code == kClear) {
      table_size = kFirstString;
      previous = {};
      continue;
    }
    // A code equal to the table size is allowed, since its entry is added below before it is used.
    if (*code > table_size) {
      LOG_WARN("invalid LZW code: {} (table size: {})", *code, table_size);
      leniency::emit(leniency::LZW_INVALID_CODE);
      return DecodeStatus::Damaged;
    }
    if (*code == table_size && previous.length == 0) {
      LOG_WARN("LZW decode error: code {} not found and prev is None", *code);
      return DecodeStatus::Damaged;
    }

    // The new string is the previous one and the byte about to follow it.
    if (previous.length != 0 && table_size < kMaxCodes) {
      // The last byte of this string may not be written yet. After `-` at place 0, code 258
      // becomes start 0, length 2: the copy to place 1 reads the `-` and then the byte it has just
      // written. `repeat` must therefore copy forwards. A full table takes no more entries, but
      // decoding goes on.
      table[table_size++] = {previous.start, previous.length + 1};
    }
    const auto start = static_cast<uint32_t>(output.size());
    const bool fits = *code < kClear ? output.push(static_cast<uint8_t>(*code))
                                     : output.repeat(table[*code].start, table[*code].length);
    if (!fits) return DecodeStatus::TooLarge;
    previous = {start, static_cast<uint32_t>(output.size()) - start};
  }
}

}  // namespace

Decoded decode(support::Bytes input, bool early_change, size_t limit) {
  BoundedOutput output(limit, input.size() * 3);
  return output.finish(decode_into(input, early_change, output));
}

}  // namespace pdf_syntax::filter::lzw
