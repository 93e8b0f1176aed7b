#pragma once

#include "base/support/binary_reader.h"

namespace tavorine_jpeg2000::j2c {

// The bits of a packet header, in which a byte after FF holds only seven (T.800, B.10.1).
// Reads zeros once the data have run out.
class HeaderBits {
 public:
  explicit HeaderBits(support::BinaryReader& source) : source_(source) {}

  bool bit() {
    if (left_ == 0) load();
    return (byte_ >> --left_ & 1) != 0;
  }

  uint64_t bits(unsigned count) {
    uint64_t value = 0;
    while (count-- > 0) value = value << 1 | bit();
    return value;
  }

  // Leaves the source after the header. False if the data ran out before.
  bool finish() {
    if (byte_ == 0xFF) load();
    return !ran_out_;
  }

 private:
  void load() {
    left_ = byte_ == 0xFF ? 7 : 8;
    ran_out_ = source_.at_end();
    byte_ = source_.read<uint8_t>().value_or(0);
  }

  support::BinaryReader& source_;
  unsigned byte_ = 0;
  unsigned left_ = 0;
  bool ran_out_ = false;
};

}  // namespace tavorine_jpeg2000::j2c
