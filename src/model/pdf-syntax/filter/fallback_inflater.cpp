/*
 * Inflates raw deflate data block by block and keeps what it has written when the data turn out
 * damaged. `FlateStream` drives the work: it takes bits from a `BitSource`, turns them into
 * symbols with a `HuffmanCode` and writes to an output that refuses to pass the limit. The first
 * status other than `Complete` ends the loop and becomes the result. Codes and tables that the
 * format fixes are built at compile time, those of a dynamic block on the stack.
 */
#include "model/pdf-syntax/filter/fallback_inflater.h"

#include <array>

#include "base/support/log.h"
#include "model/pdf-syntax/filter/bounded_output.h"
#include "model/pdf-syntax/leniency.h"

namespace pdf_syntax::filter::flate::fallback {
namespace {

using support::Bytes;
using enum DecodeStatus;

constexpr unsigned kMaxCodeLength = 15;
// The most that the header of a dynamic block can announce: 31 + 257 literals and lengths, 31 + 1
// distances. Arrays of these sizes need no further check of the counts.
constexpr size_t kLiteralSymbols = 288;
constexpr size_t kDistanceSymbols = 32;
constexpr unsigned kEndOfBlock = 256;

// Deflate packs its fields from the least significant bit on.
class BitSource {
 public:
  explicit BitSource(Bytes input) : input_(input) {}

  // At least the next 16 bits, with zeros beyond the end.
  uint32_t peek() {
    // 16 bits cover the longest code, 15 bits, and the widest field, 14. Refilling stops above 56
    // bits, since another byte would not fit into 64.
    if (count_ < 16) {
      for (; count_ <= 56 && position_ < input_.size(); count_ += 8) {
        buffer_ |= uint64_t{input_[position_++]} << count_;
      }
    }
    return static_cast<uint32_t>(buffer_);
  }

  // For bits that `peek` has shown. False if they lay beyond the end.
  bool skip(unsigned width) {
    // The zeros that `peek` puts beyond the end may look like a valid code; this test turns them
    // into a failure.
    if (width > count_) return false;
    buffer_ >>= width;
    count_ -= width;
    return true;
  }

  // A width of 0 gives 0 and succeeds even at the end of the data, which ranges without extra bits
  // rely on.
  std::optional<uint32_t> read(unsigned width) {
    const uint32_t value = peek() & ((1U << width) - 1);
    return skip(width) ? std::optional(value) : std::nullopt;
  }

  // Drops the rest of the current byte, then takes up to `size` whole ones.
  Bytes read_bytes(size_t size) {
    // Whole bytes still in the buffer go back to the input. After a first header of 3 bits, 61 of
    // 64 buffered bits are left: 7 bytes go back, 5 bits are dropped, and reading goes on at byte
    // 1.
    position_ -= count_ / 8;
    buffer_ = count_ = 0;
    const Bytes bytes = input_.subspan(position_, std::min(size, input_.size() - position_));
    position_ += bytes.size();
    return bytes;
  }

 private:
  Bytes input_;
  size_t position_ = 0;
  uint64_t buffer_ = 0;
  unsigned count_ = 0;
};

// A canonical Huffman code. Only short codes get a direct table, so that a file of many tiny blocks
// cannot spend its time on building large ones.
class HuffmanCode {
 public:
  // Takes at most 288 lengths, none above 15, as they index the arrays directly. Codes are given
  // out by length, then by symbol: lengths 2, 1, 3, 3 yield the codes 10, 0, 110, 111. An
  // oversubscribed set is accepted, and later symbols then overwrite earlier ones in the direct
  // table.
  constexpr explicit HuffmanCode(Bytes lengths) {
    for (const uint8_t length : lengths) ++counts_[length];
    // Length 0 marks an unused symbol, which must not shift the codes and slots of the others.
    counts_[0] = 0;
    std::array<uint32_t, kMaxCodeLength + 1> next_code{};
    std::array<uint32_t, kMaxCodeLength + 1> next_slot{};
    for (unsigned length = 1; length <= kMaxCodeLength; ++length) {
      next_code[length] = (next_code[length - 1] + counts_[length - 1]) * 2;
      next_slot[length] = next_slot[length - 1] + counts_[length - 1];
    }
    for (size_t symbol = 0; symbol < lengths.size(); ++symbol) {
      const uint8_t length = lengths[symbol];
      if (length == 0) continue;
      symbols_[next_slot[length]++] = static_cast<uint16_t>(symbol);
      if (length > kDirectBits) continue;
      // The first bit of a code arrives as the lowest one, so the code is reversed to serve as an
      // index. The bits above it belong to what follows and may be anything: code 110 becomes 3
      // and fills 3, 11, 19 and so on.
      for (size_t i = reverse(next_code[length]++, length); i < direct_.size(); i += 1U << length) {
        direct_[i] = static_cast<uint16_t>(symbol << 4 | length);
      }
    }
  }

  // Nothing if the next bits are no code.
  std::optional<unsigned> read(BitSource& source) const {
    const uint32_t bits = source.peek();
    const uint16_t direct = direct_[bits % direct_.size()];
    // An empty entry means a code longer than 10 bits or no code at all; the slow search tells
    // which.
    const unsigned entry = direct != 0 ? direct : find_long_code(bits);
    if (entry == 0 || !source.skip(entry & 15)) return std::nullopt;
    return entry >> 4;
  }

 private:
  static constexpr unsigned kDirectBits = 10;

  static constexpr uint32_t reverse(uint32_t code, unsigned length) {
    uint32_t reversed = 0;
    for (; length > 0; --length, code >>= 1) reversed = reversed << 1 | (code & 1);
    return reversed;
  }

  // Walks the code one bit at a time. With one code of length 1, one of length 2 and two of length
  // 3, the bits 1, 1, 0 leave rank 0 after each of the first two lengths and then match slot 2.
  // Returns the same packed form as the table, or 0.
  unsigned find_long_code(uint32_t bits) const {
    // How far the bits so far lie beyond the first code of their length.
    uint32_t rank = 0;
    size_t slot = 0;
    for (unsigned length = 1; length <= kMaxCodeLength; ++length, bits >>= 1) {
      rank = rank * 2 + (bits & 1);
      if (rank < counts_[length]) return symbols_[slot + rank] << 4 | length;
      rank -= counts_[length];
      slot += counts_[length];
    }
    return 0;
  }

  std::array<uint16_t, 1 << kDirectBits> direct_{};  // symbol << 4 | length, or 0
  std::array<uint16_t, kMaxCodeLength + 1> counts_{};
  std::array<uint16_t, kLiteralSymbols> symbols_{};  // in the order of their codes
};

constexpr HuffmanCode kFixedLiterals = [] {
  std::array<uint8_t, kLiteralSymbols> lengths{};
  for (size_t i = 0; i < lengths.size(); ++i) {
    lengths[i] = i < 144 ? 8 : i < 256 ? 9 : i < 280 ? 7 : 8;
  }
  return HuffmanCode(lengths);
}();

constexpr HuffmanCode kFixedDistances = [] {
  std::array<uint8_t, 30> lengths{};
  lengths.fill(5);
  return HuffmanCode(lengths);
}();

// A symbol that stands for `base` plus a field of `extra_bits` bits.
struct Range {
  uint16_t base = 0;
  uint8_t extra_bits = 0;
};

// Consecutive ranges: two groups without extra bits, then one bit more with each group.
template <size_t Count>
constexpr std::array<Range, Count> make_ranges(unsigned base, size_t group_size) {
  std::array<Range, Count> ranges;
  for (size_t i = 0; i < Count; ++i) {
    // For distances, with groups of two, this gives 1, 2, 3 and 4 alone, then 5-6 and 7-8 with one
    // extra bit, then 9-12 with two.
    const size_t extra_bits = std::max<size_t>(i / group_size, 1) - 1;
    ranges[i] = {static_cast<uint16_t>(base), static_cast<uint8_t>(extra_bits)};
    base += 1U << extra_bits;
  }
  return ranges;
}

constexpr auto kDistances = make_ranges<30>(1, 2);
constexpr auto kLengths = [] {
  auto ranges = make_ranges<31>(3, 4);
  // The pattern would go on with 259 and six extra bits, but the longest length has a symbol of
  // its own. The two after it stand for no length; as empty ranges they keep the index valid and
  // copy nothing.
  ranges[28] = {258, 0};
  ranges[29] = ranges[30] = {};
  return ranges;
}();
// Code-length symbols 16 to 18.
constexpr Range kRepeats[] = {{3, 2}, {3, 3}, {11, 7}};

class FlateStream {
 public:
  FlateStream(Bytes input, size_t limit) : source_(input), output_(limit, input.size() * 4) {}

  Decoded decode() {
    for (;;) {
      const auto header = source_.read(3);
      const DecodeStatus status = header ? read_block(*header >> 1) : Damaged;
      // The lowest header bit marks the last block. Without a header the status is `Damaged`, so
      // the header is not dereferenced.
      if (status != Complete || (*header & 1) != 0) return output_.finish(status);
    }
  }

 private:
  DecodeStatus read_block(unsigned type) {
    switch (type) {
      case 0: return read_stored_block();
      case 1: return read_compressed_block(kFixedLiterals, kFixedDistances);
      case 2: return read_dynamic_block();
      default:
        LOG_WARN("unknown block type in flate stream");
        leniency::emit(leniency::FLATE_BAD_BLOCK);
        return Damaged;
    }
  }

  DecodeStatus read_stored_block() {
    const Bytes header = source_.read_bytes(4);
    if (header.size() < 4) {
      LOG_WARN("bad block header in flate stream");
      return Damaged;
    }
    const unsigned size = header[0] | header[1] << 8;
    const unsigned check = header[2] | header[3] << 8;
    // The check should be the complement of the size. A mismatch is only logged, and the size is
    // used as it stands.
    if ((size ^ check) != 0xFFFF && (size | check) != 0) {
      LOG_WARN("bad uncompressed block length in flate stream");
    }
    const Bytes bytes = source_.read_bytes(size);
    // Appended before the test for a short read, so that the bytes of a cut block are kept.
    if (!output_.append(bytes)) return TooLarge;
    return bytes.size() == size ? Complete : Damaged;
  }

  DecodeStatus read_dynamic_block() {
    const auto counts = source_.read(14);
    if (!counts) return Damaged;
    const size_t literal_count = (*counts & 31) + 257;
    const size_t distance_count = (*counts >> 5 & 31) + 1;
    std::array<uint8_t, kLiteralSymbols + kDistanceSymbols> buffer{};
    // Both sets of lengths are read as one sequence, because a repeat may run from the literals
    // into the distances.
    const auto lengths = std::span(buffer).first(literal_count + distance_count);
    if (!read_code_lengths((*counts >> 10) + 4, lengths)) return Damaged;
    return read_compressed_block(HuffmanCode(lengths.first(literal_count)),
                                 HuffmanCode(lengths.subspan(literal_count)));
  }

  // The lengths are themselves coded, by a code whose first `stored` lengths come first.
  bool read_code_lengths(size_t stored, support::MutableBytes lengths) {
    // The header may leave out lengths at the end of this order; they stay 0. At most 15 + 4 = 19
    // are stored, the size of the table.
    constexpr uint8_t kOrder[] = {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15};
    std::array<uint8_t, std::size(kOrder)> own_lengths{};
    for (const uint8_t symbol : std::span(kOrder).first(stored)) {
      const auto length = source_.read(3);
      if (!length) return false;
      own_lengths[symbol] = static_cast<uint8_t>(*length);
    }
    const HuffmanCode code(own_lengths);
    for (size_t i = 0; i < lengths.size();) {
      const auto symbol = code.read(source_);
      if (!symbol) return false;
      if (*symbol <= kMaxCodeLength) {
        lengths[i++] = static_cast<uint8_t>(*symbol);
        continue;
      }
      auto count = read_range(kRepeats[*symbol - 16]);
      if (!count) return false;
      // Symbol 16 repeats the previous length, 17 and 18 write zeros. A 16 with nothing before it
      // writes zeros too, and a repeat that would pass the end is cut off there.
      const uint8_t length = *symbol == 16 && i > 0 ? lengths[i - 1] : 0;
      for (; *count > 0 && i < lengths.size(); --*count) lengths[i++] = length;
    }
    return true;
  }

  DecodeStatus read_compressed_block(const HuffmanCode& literals, const HuffmanCode& distances) {
    while (const auto symbol = literals.read(source_)) {
      if (*symbol == kEndOfBlock) return Complete;
      if (*symbol < kEndOfBlock) {
        if (!output_.push(static_cast<uint8_t>(*symbol))) return TooLarge;
        continue;
      }
      const auto length = read_range(kLengths[*symbol - kEndOfBlock - 1]);
      const auto distance = length ? read_distance(distances) : std::nullopt;
      if (!distance) return Damaged;
      // Tested only after all bits of the pair are read, so the next symbol starts in the right
      // place. The copy is left out and decoding goes on.
      if (*distance > output_.size()) continue;
      if (!output_.repeat(output_.size() - *distance, *length)) return TooLarge;
    }
    return Damaged;
  }

  std::optional<uint32_t> read_distance(const HuffmanCode& distances) {
    const auto symbol = distances.read(source_);
    if (!symbol) return std::nullopt;
    // A dynamic block can define 32 distance symbols, but only 30 have a range.
    if (*symbol >= kDistances.size()) {
      LOG_WARN("invalid distance code {} in flate stream", *symbol);
      return std::nullopt;
    }
    return read_range(kDistances[*symbol]);
  }

  std::optional<uint32_t> read_range(Range range) {
    const auto extra = source_.read(range.extra_bits);
    return extra ? std::optional(range.base + *extra) : std::nullopt;
  }

  BitSource source_;
  BoundedOutput output_;
};

}  // namespace

Decoded decode(Bytes input, size_t limit) { return FlateStream(input, limit).decode(); }

}  // namespace pdf_syntax::filter::flate::fallback
