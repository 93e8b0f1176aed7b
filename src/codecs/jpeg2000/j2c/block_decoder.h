// Tier 1: the bit-planes of a code-block (ITU-T T.800, Annex D).
#pragma once

#include "codecs/jpeg2000/j2c/tile.h"

namespace tavorine_jpeg2000::j2c {

// Keeps its buffers from block to block.
class BlockDecoder {
 public:
  // What decoding a block costs, in units of about one coefficient in one bit-plane. The size of
  // its data says little: the arithmetic decoder goes on after their end.
  static uint64_t work(const CodeBlock& block, const IntRect& rect);

  // False if the block is damaged; the values then hold what could be decoded.
  bool decode(const CodeBlock& block, std::span<const Chunk> chunks, const IntRect& rect,
              const Band& band, const TileComponent& component);

  // Of the last block, row by row, in units of the quantisation step. Each value that is not 0
  // lies in the middle of the interval that its decoded bits leave.
  std::span<const float> values() const { return values_; }

 private:
  std::vector<float> values_;
  std::vector<uint64_t> columns_;
  std::vector<uint32_t> refinements_;
  ByteVector segment_;
  std::vector<uint32_t> words_;
};

}  // namespace tavorine_jpeg2000::j2c
