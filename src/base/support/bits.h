// Bits packed into bytes, the most significant first.
#pragma once

#include <optional>

#include "base/support/bytes.h"

namespace support {

// A cursor over borrowed bytes.
class BitReader {
 public:
  constexpr explicit BitReader(Bytes data) : data_(data) {}

  // Nothing, and no move, if the data ends first or `width` is above 32.
  constexpr std::optional<uint32_t> read(unsigned width) {
    if (width > 32 || width > remaining_bits()) return std::nullopt;
    const uint64_t window = peek();
    position_ += width;
    return static_cast<uint32_t>((window >> 32) >> (32 - width));
  }

  // At least the next 57 bits, from the top of the result down, with zeros beyond the end.
  constexpr uint64_t peek() const { return load_window() << (position_ % 8); }

  // The caller vouches that so many bits remain.
  constexpr void skip(size_t count) { position_ += count; }

  // Moves on to the start of a byte.
  constexpr void align() { position_ = (position_ + 7) / 8 * 8; }

  constexpr size_t bit_position() const { return position_; }
  constexpr size_t remaining_bits() const { return data_.size() * 8 - position_; }
  constexpr bool at_end() const { return remaining_bits() == 0; }
  // From the current byte on.
  constexpr Bytes tail() const { return data_.subspan(position_ / 8); }

 private:
  constexpr uint64_t load_window() const {
    const Bytes bytes = tail();
    if (bytes.size() >= 8) [[likely]] {
      return load_big_endian<uint64_t>(bytes.data());
    }
    uint64_t window = 0;
    for (size_t i = 0; i < bytes.size(); ++i) window |= uint64_t{bytes[i]} << (56 - 8 * i);
    return window;
  }

  Bytes data_;
  size_t position_ = 0;
};

// Writes 64 bits to the eight bytes at `bytes`.
inline void store_bits(uint8_t* bytes, uint64_t bits) {
  const auto ordered = load_big_endian<uint64_t>(reinterpret_cast<const uint8_t*>(&bits));
  std::memcpy(bytes, &ordered, sizeof ordered);
}

// The bits that are in use in the last byte of a row of `width` bits.
constexpr uint8_t last_byte_mask(uint32_t width) {
  return static_cast<uint8_t>(0xFF << ((8 - width % 8) % 8));
}

}  // namespace support
