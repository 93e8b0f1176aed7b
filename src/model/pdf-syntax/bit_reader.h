// Bit fields of up to 32 bits, most significant bit first: image samples, sampled functions, mesh
// shadings and LZW codes.
#pragma once

#include <algorithm>
#include <optional>

#include "base/support/bytes.h"

namespace pdf_syntax {

// A cursor over borrowed bytes.
class BitReader {
 public:
  constexpr explicit BitReader(support::Bytes data) : data_(data) {}

  // Nothing, and no move, if the data ends first or `width` is above 32.
  constexpr std::optional<uint32_t> read(unsigned width) {
    if (width > 32 || width > remaining_bits()) return std::nullopt;
    const uint64_t window = load_window() << (position_ % 8);
    position_ += width;
    return static_cast<uint32_t>((window >> 32) >> (32 - width));
  }

  // Moves on to the start of a byte.
  constexpr void align() { position_ = (position_ + 7) / 8 * 8; }

  constexpr size_t bit_position() const { return position_; }
  constexpr size_t remaining_bits() const { return data_.size() * 8 - position_; }
  constexpr bool at_end() const { return remaining_bits() == 0; }

 private:
  // Eight bytes from the current one on, with zeros beyond the end.
  constexpr uint64_t load_window() const {
    const support::Bytes tail = data_.subspan(position_ / 8);
    if (tail.size() >= 8) return support::load_big_endian<uint64_t>(tail.data());
    uint64_t window = 0;
    for (size_t i = 0; i < tail.size(); ++i) window |= uint64_t{tail[i]} << (56 - 8 * i);
    return window;
  }

  support::Bytes data_;
  size_t position_ = 0;
};

// Replaces bits of a borrowed buffer, and leaves those around them alone.
class BitWriter {
 public:
  constexpr explicit BitWriter(support::MutableBytes data) : data_(data) {}

  // Writes the low `width` bits of `value`. False, and nothing written, if they do not fit.
  constexpr bool write(uint32_t value, unsigned width) {
    if (width > 32 || width > data_.size() * 8 - position_) return false;
    while (width > 0) {
      const unsigned room = 8 - position_ % 8;
      const unsigned count = std::min(room, width);
      width -= count;
      const unsigned mask = ((1U << count) - 1) << (room - count);
      uint8_t& byte = data_[position_ / 8];
      byte = static_cast<uint8_t>((byte & ~mask) | ((value >> width << (room - count)) & mask));
      position_ += count;
    }
    return true;
  }

  // Moves on to the start of a byte.
  constexpr void align() { position_ = (position_ + 7) / 8 * 8; }

 private:
  support::MutableBytes data_;
  size_t position_ = 0;
};

}  // namespace pdf_syntax
