/*
 * Steps through a byte span with an offset that never passes its end. Typed reads go through peek,
 * which checks the length before it decodes; raw reads and skips go through slice. The offset
 * moves only after the check has succeeded.
 */
#pragma once

#include "base/support/bytes.h"

namespace support {

// A bounds-checked cursor over borrowed big-endian data. A read that fails does not move it.
class BinaryReader {
 public:
  constexpr BinaryReader() = default;
  constexpr explicit BinaryReader(Bytes data) : data_(data) {}

  constexpr size_t offset() const { return offset_; }
  constexpr size_t remaining() const { return data_.size() - offset_; }
  constexpr bool at_end() const { return remaining() == 0; }
  constexpr Bytes tail() const { return data_.subspan(offset_); }

  template <std::integral T>
  constexpr std::optional<T> peek() const {
    if (remaining() < sizeof(T)) return std::nullopt;
    return load_big_endian<T>(data_.data() + offset_);
  }

  template <std::integral T>
  constexpr std::optional<T> read() {
    const auto value = peek<T>();
    if (value) offset_ += sizeof(T);
    return value;
  }

  constexpr std::optional<Bytes> read_bytes(uint64_t count) {
    // slice compares `count` with what is left instead of adding it to the offset, so a huge count
    // is refused and cannot wrap.
    const auto bytes = slice(data_, offset_, count);
    if (bytes) offset_ += count;
    return bytes;
  }

  [[nodiscard]] constexpr bool skip(uint64_t count) { return read_bytes(count).has_value(); }

  [[nodiscard]] constexpr bool seek(uint64_t offset) {
    // An offset equal to the size is allowed and leaves the reader at its end.
    if (offset > data_.size()) return false;
    offset_ = offset;
    return true;
  }

 private:
  Bytes data_;
  size_t offset_ = 0;
};

}  // namespace support
