#pragma once

#include "base/support/binary_reader.h"

namespace pdf_font::font::cff {

// A view of an INDEX, the format's array of byte strings.
class Index {
 public:
  Index() = default;

  // Leaves `reader` behind the INDEX.
  static std::optional<Index> parse(support::BinaryReader& reader);
  static std::optional<Index> parse_at(support::Bytes program, uint64_t offset);

  uint32_t size() const { return size_; }
  // Nothing if there is no such object or its offsets are damaged.
  std::optional<support::Bytes> get(uint32_t index) const {
    if (index >= size_) return std::nullopt;
    const uint32_t start = offset(index);
    const uint32_t end = offset(index + 1);
    if (start == 0 || end < start) return std::nullopt;
    return support::slice(data_, start - 1, end - start);
  }

 private:
  // Offsets count from 1.
  uint32_t offset(uint32_t index) const {
    return support::big_endian_value<uint32_t>(
        offsets_.subspan(size_t{index} * offset_size_, offset_size_));
  }

  support::Bytes data_;
  support::Bytes offsets_;
  uint16_t size_ = 0;
  uint8_t offset_size_ = 1;
};

}  // namespace pdf_font::font::cff
