#include "codecs/ccitt/row_decoder.h"

#include <algorithm>

#include "base/support/checked.h"
#include "codecs/ccitt/codes.h"

namespace tavorine_ccitt {
namespace {

using support::BitReader;
using support::fail;

// Copies of the width that end a reference line, so that b1 and b2 always exist.
constexpr size_t kSentinels = 3;

// The row being decoded.
struct CodingLine {
  bool is_complete() const { return a0 == width; }

  // Extends the row by a run of the current colour.
  void paint(uint32_t length) {
    length = std::min(length, width - a0);
    changes[count] = a0;
    count += (length != 0) & (count % 2 != black);
    a0 += length;
  }

  uint32_t* changes;
  uint32_t width;
  size_t count = 0;
  uint32_t a0 = 0;
  bool black = false;
};

template <unsigned Bits, unsigned Zeros>
[[gnu::always_inline]] inline Result<uint32_t> read_code(BitReader& reader,
                                                         const CodeTable<Bits, Zeros>& table) {
  const Code code = table.find(reader.peek());
  if (code.length == 0 || code.length > reader.remaining_bits()) [[unlikely]] {
    const bool invalid = code.length == 0 && reader.remaining_bits() >= Zeros;
    return fail(invalid ? DecodeError::InvalidCode : DecodeError::UnexpectedEof);
  }
  reader.skip(code.length);
  return uint32_t{code.value};
}

// Any number of make-up codes and a terminating one.
[[gnu::always_inline]] inline Result<uint32_t> read_run(BitReader& reader, bool black) {
  const RunTable& table = black ? kBlackRuns : kWhiteRuns;
  for (uint64_t total = 0;;) {
    TRY_ASSIGN(const uint32_t length, read_code(reader, table));
    total += length;
    if (total > UINT32_MAX) return fail(DecodeError::Overflow);
    if (length < kMakeUpStep) return static_cast<uint32_t>(total);
  }
}

// Reads and paints a run, and changes colour. The other colour's codes get a second try.
[[gnu::always_inline]] inline Result<> decode_run(BitReader& reader, CodingLine& line) {
  const BitReader start = reader;
  auto length = read_run(reader, line.black);
  if (!length) [[unlikely]] {
    reader = start;
    length = read_run(reader, !line.black);
    if (!length) return fail(length.error());
  }
  line.paint(*length);
  line.black = !line.black;
  return {};
}

[[gnu::always_inline]] inline Result<> decode_modes(BitReader& reader, CodingLine& line,
                                                    const uint32_t* reference) {
  size_t passed = 0;
  while (!line.is_complete()) {
    // A row starts left of its first pixel, so there an element at 0 can be b1.
    if (line.a0 != 0) {
      passed += reference[passed] <= line.a0;
      while (reference[passed] <= line.a0) ++passed;
    }
    const uint32_t* b1 = reference + passed + (passed % 2 != line.black);

    TRY_ASSIGN(const uint32_t code, read_code(reader, kModes));
    if (const auto mode = static_cast<Mode>(code); mode <= Mode::VR3) {
      const int64_t length = int64_t{*b1} + code - static_cast<int>(Mode::V0) - line.a0;
      if (length < 0) return fail(DecodeError::Overflow);
      line.paint(static_cast<uint32_t>(length));
      line.black = !line.black;
    } else if (mode == Mode::Pass) {
      line.paint(b1[1] - line.a0);
    } else {
      TRY(decode_run(reader, line));
      TRY(decode_run(reader, line));
    }
  }
  return {};
}

}  // namespace

RowDecoder::RowDecoder(uint32_t width)
    : width_(width),
      reference_(std::make_unique_for_overwrite<uint32_t[]>(width + kSentinels)),
      coding_(std::make_unique_for_overwrite<uint32_t[]>(width + kSentinels)),
      flips_(support::ceil_div(width, 64)),
      pixels_(8 * flips_.size()) {}

template <typename Decode>
Result<> RowDecoder::decode_row(BitReader& reader, Decode decode) {
  std::fill_n(&coding_[change_count_], kSentinels, width_);
  std::swap(reference_, coding_);
  // Local copies can stay in registers.
  BitReader bits = reader;
  CodingLine line{coding_.get(), width_};
  const Result<> result = decode(bits, line);
  reader = bits;
  change_count_ = line.count;
  reached_ = line.a0;
  return result;
}

Result<> RowDecoder::decode_1d(BitReader& reader) {
  return decode_row(reader, [](BitReader& bits, CodingLine& line) -> Result<> {
    while (!line.is_complete()) TRY(decode_run(bits, line));
    return {};
  });
}

Result<> RowDecoder::decode_2d(BitReader& reader) {
  return decode_row(reader, [this](BitReader& bits, CodingLine& line) {
    return decode_modes(bits, line, reference_.get());
  });
}

support::Bytes RowDecoder::pixels(bool black_is_1) {
  // A change flips the rest of its word, and a word's last pixel carries into the next word.
  for (const uint32_t position : std::span(coding_.get(), change_count_)) {
    flips_[position / 64] ^= UINT64_MAX >> (position % 64);
  }
  uint64_t carry = black_is_1 ? 0 : UINT64_MAX;
  uint8_t* out = pixels_.data();
  for (uint64_t& flips : flips_) {
    const uint64_t word = flips ^ carry;
    flips = 0;
    support::store_bits(out, word);
    out += 8;
    carry = 0 - (word & 1);
  }
  if (reached_ < width_) return {pixels_.data(), reached_ / 8};
  const size_t size = support::ceil_div(width_, 8);
  pixels_[size - 1] &= support::last_byte_mask(width_);
  return {pixels_.data(), size};
}

}  // namespace tavorine_ccitt
