// The fax codings of ITU-T T.4 (Group 3) and T.6 (Group 4). Nothing is kept between calls, so any
// thread may decode. Decoding can throw support::WorkLimitExceeded.
#pragma once

#include "base/support/bytes.h"
#include "base/support/result.h"

namespace tavorine_ccitt {

enum class DecodeError : uint8_t {
  UnexpectedEof,
  InvalidCode,
  LineLengthMismatch,
  Overflow,  // of a run, a position, the width or the sink
};

std::string_view message(DecodeError error);

template <typename T = void>
using Result = support::Result<T, DecodeError>;

enum class EncodingMode : uint8_t { Group4, Group3_1D, Group3_2D };

// What the parameter K of a PDF stream selects.
constexpr EncodingMode mode_for_k(int32_t k) {
  if (k < 0) return EncodingMode::Group4;
  return k == 0 ? EncodingMode::Group3_1D : EncodingMode::Group3_2D;
}

// Bounds the decoder's working memory.
inline constexpr uint32_t kMaxColumns = 1 << 24;

struct DecodeSettings {
  EncodingMode mode = EncodingMode::Group4;
  // From 1 to kMaxColumns.
  uint32_t columns = 0;
  // 0 sets no limit.
  uint32_t rows = 0;
  // Stop at EOFB in Group 4, and at six EOL codes in Group 3.
  bool end_of_block = true;
  // EOL codes are accepted in any case. This tells that fill bits lead up to one.
  bool end_of_line = false;
  bool encoded_byte_align = false;
  bool black_is_1 = false;
};

// Receives the rows, from the top down.
class Decoder {
 public:
  // The pixels of a row, most significant bit first and padded with zeros to whole bytes; or the
  // whole bytes of one that an error cuts short. Refusing them ends decoding with Overflow.
  virtual bool push_pixels(support::Bytes pixels) = 0;
  // The row just pushed is complete.
  virtual void next_line() = 0;

 protected:
  ~Decoder() = default;
};

// Collects the rows in one buffer.
struct ByteDecoder final : Decoder {
  bool push_pixels(support::Bytes pixels) override;
  void next_line() override { ++rows; }

  size_t max_size = size_t{512} << 20;
  support::ByteVector output;
  uint32_t rows = 0;
  // Whether pixels were refused for the sake of `max_size`.
  bool overflowed = false;
};

// Returns the number of bytes consumed. After an error the sink keeps what it has received.
Result<size_t> decode(support::Bytes data, Decoder& decoder, const DecodeSettings& settings);

}  // namespace tavorine_ccitt
