#pragma once

#include <memory>

#include "base/support/bits.h"
#include "codecs/ccitt/ccitt.h"

namespace tavorine_ccitt {

// Decodes row after row into changing elements: the positions at which the colour changes, the
// first of them to black. Runs that pass the end of the row are cut there.
class RowDecoder {
 public:
  explicit RowDecoder(uint32_t width);

  // Each makes the row before it the reference line.
  Result<> decode_1d(support::BitReader& reader);
  Result<> decode_2d(support::BitReader& reader);

  // The packed pixels of the last row, valid until the next call. If that row failed, the whole
  // bytes that it reached.
  support::Bytes pixels(bool black_is_1);

 private:
  template <typename Decode>
  Result<> decode_row(support::BitReader& reader, Decode decode);

  uint32_t width_;
  std::unique_ptr<uint32_t[]> reference_;
  std::unique_ptr<uint32_t[]> coding_;
  size_t change_count_ = 0;
  uint32_t reached_ = 0;
  // All zero between calls.
  std::vector<uint64_t> flips_;
  support::ByteVector pixels_;
};

}  // namespace tavorine_ccitt
