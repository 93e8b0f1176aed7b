/*
 * Decodes a fax stream row by row into the caller's sink. After a check of the width, a
 * DecoderContext runs the loop for the mode: RowDecoder reads a row, deliver passes it on, and
 * between rows the loop looks for an end mark, the row limit or the end of the data. Bit position,
 * row count and reference row carry over from one row to the next, so a context serves a single
 * call.
 */
#include "codecs/ccitt/ccitt.h"

#include <bit>

#include "base/support/checked.h"
#include "base/support/enum_table.h"
#include "base/support/work.h"
#include "codecs/ccitt/row_decoder.h"

namespace tavorine_ccitt {
namespace {

using support::BitReader;
using support::fail;

constexpr size_t kEolZeros = 11;
constexpr size_t kEolsInRtc = 6;
constexpr uint32_t kEofb = 0x001001;
constexpr unsigned kEofbLength = 24;

// Consumes an EOL code, with any amount of fill before it, if one follows.
bool skip_eol(BitReader& reader) {
  BitReader ahead = reader;
  // Fill can be longer than the 64 bits in view, so it is passed 32 at a time. Data that ends in
  // zeros fails the read, and `reader` stays where it was.
  while (ahead.peek() == 0) {
    if (!ahead.read(32)) return false;
  }
  ahead.skip(std::countl_zero(ahead.peek()) + 1);
  // The distance includes the final 1: eleven zeros make 12 and pass, ten make 11 and do not.
  if (ahead.bit_position() - reader.bit_position() <= kEolZeros) return false;
  reader = ahead;
  return true;
}

size_t skip_eols(BitReader& reader) {
  size_t count = 0;
  while (skip_eol(reader)) ++count;
  return count;
}

class DecoderContext {
 public:
  DecoderContext(support::Bytes data, Decoder& decoder, const DecodeSettings& settings)
      : reader_(data), decoder_(decoder), settings_(settings), row_(settings.columns) {}

  Result<size_t> run() {
    TRY(settings_.mode == EncodingMode::Group4 ? decode_group4() : decode_group3());
    // A byte used in part counts as consumed: 26 bits give 4.
    return support::ceil_div(reader_.bit_position(), 8);
  }

 private:
  Result<> decode_group3() {
    skip_eols(reader_);
    // The end is tested after a row, so empty data is an error here, while in Group 4 it gives no
    // rows.
    do {
      const auto tag = settings_.mode == EncodingMode::Group3_2D ? reader_.read(1) : 1U;
      if (!tag) return fail(DecodeError::UnexpectedEof);
      TRY(deliver(*tag == 1 ? row_.decode_1d(reader_) : row_.decode_2d(reader_)));
    } while (!group3_check_eob());
    return {};
  }

  // Moves on to the next row, and tells whether there is none.
  bool group3_check_eob() {
    // Fill makes an EOL end on a byte boundary, so aligning first could eat its zeros.
    size_t eols = settings_.end_of_line ? skip_eols(reader_) : 0;
    if (eols == 0) {
      if (settings_.encoded_byte_align) reader_.align();
      eols = skip_eols(reader_);
    }
    // Fewer than six EOL codes merely separate rows, and are already skipped.
    return (eols >= kEolsInRtc && settings_.end_of_block) || is_exhausted();
  }

  Result<> decode_group4() {
    while (!skip_eofb() && !is_exhausted()) {
      TRY(deliver(row_.decode_2d(reader_)));
      if (settings_.encoded_byte_align) reader_.align();
    }
    return {};
  }

  bool skip_eofb() {
    // EOFB is two EOL codes with no fill, so it can be compared as one 24-bit word.
    if (!settings_.end_of_block || reader_.peek() >> (64 - kEofbLength) != kEofb) return false;
    reader_.skip(kEofbLength);
    return true;
  }

  bool is_exhausted() const {
    return reader_.at_end() || (settings_.rows != 0 && rows_done_ == settings_.rows);
  }

  Result<> deliver(const Result<>& decoded) {
    constexpr uint64_t kWorkPerRow = 20;
    constexpr uint32_t kPixelsPerUnit = 8;
    // In Group 4 a single bit can code a whole row, so the input does not bound this work. The
    // widest row, of 1 << 24 pixels, costs 2,097,172 units.
    support::spend_work(kWorkPerRow + settings_.columns / kPixelsPerUnit);
    // Pixels go out before `decoded` is looked at, so the sink also gets the start of a broken
    // row, but no next_line for it. If the sink refuses them, Overflow hides the decoding error.
    if (!decoder_.push_pixels(row_.pixels(settings_.black_is_1))) {
      return fail(DecodeError::Overflow);
    }
    TRY(decoded);
    decoder_.next_line();
    ++rows_done_;
    return {};
  }

  BitReader reader_;
  Decoder& decoder_;
  const DecodeSettings& settings_;
  // Keeps the row above, which 2D rows are coded against, so rows must pass through it in order.
  RowDecoder row_;
  uint64_t rows_done_ = 0;
};

}  // namespace

std::string_view message(DecodeError error) {
  using enum DecodeError;
  static constexpr support::EnumTable<DecodeError, std::string_view> kNames = {
      {{UnexpectedEof, "UnexpectedEof"},
       {InvalidCode, "InvalidCode"},
       {LineLengthMismatch, "LineLengthMismatch"},
       {Overflow, "Overflow"}}};
  return kNames[error];
}

bool ByteDecoder::push_pixels(support::Bytes pixels) {
  // The subtraction cannot wrap unless max_size is lowered below what `output` holds. Pixels that
  // do not fit are dropped whole.
  overflowed = pixels.size() > max_size - output.size();
  if (!overflowed) support::append(output, pixels);
  return !overflowed;
}

Result<size_t> decode(support::Bytes data, Decoder& decoder, const DecodeSettings& settings) {
  // A row of no columns is complete before a bit is read, so the Group 4 loop would not advance.
  // The upper bound has to hold before RowDecoder allocates its buffers.
  if (settings.columns == 0 || settings.columns > kMaxColumns) return fail(DecodeError::Overflow);
  return DecoderContext(data, decoder, settings).run();
}

}  // namespace tavorine_ccitt
