#pragma once

#include <algorithm>

#include "base/support/bytes.h"

namespace pdf_syntax::filter {

// Replaces bits of a borrowed buffer, the most significant first, and leaves those around them
// alone.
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

}  // namespace pdf_syntax::filter
