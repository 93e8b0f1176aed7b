// Arithmetically coded numbers (ITU-T T.88, Annex A).
#pragma once

#include <array>

#include "codecs/jbig2/arithmetic_decoder.h"
#include "codecs/jbig2/budget.h"

namespace tavorine_jbig2 {

// The statistics of one kind of integer.
class IntegerDecoder {
 public:
  // Nothing stands for the out-of-band value.
  std::optional<int32_t> decode(ArithmeticDecoder& decoder);

 private:
  std::array<Context, 512> contexts_{};
};

// The statistics of symbol IDs of one length.
class SymbolIdDecoder {
 public:
  static Result<SymbolIdDecoder> create(unsigned code_length, Budget& budget);

  uint32_t decode(ArithmeticDecoder& decoder);

 private:
  explicit SymbolIdDecoder(Buffer<Context> contexts) : contexts_(std::move(contexts)) {}

  Buffer<Context> contexts_;
};

}  // namespace tavorine_jbig2
