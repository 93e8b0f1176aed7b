#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/support/bytes.h"
#include "draw/pdf-interpret/function/clamper.h"
#include "draw/pdf-interpret/warning.h"

namespace pdf_interpret {

// A sampled function (ISO 32000-1, 7.10.2), interpolated multilinearly. Its samples stay packed.
class Type0 {
 public:
  static std::optional<Type0> create(const pdf_syntax::Stream& stream, Clamper clamper,
                                     const WarningSink& warning_sink);

  // Nothing for the wrong number of inputs, or where the stream lacks a sample that is needed.
  std::optional<Components> eval(std::span<const float> inputs) const;

 private:
  struct Axis {
    uint32_t size;
    uint64_t stride;  // in samples
    std::optional<Interval> encode;
  };
  // An axis on which the input lies between two samples.
  struct Gap {
    uint64_t stride;
    float fraction;
  };

  float encode(size_t axis, float input) const;
  float sample(uint64_t index) const;
  float interpolate(uint64_t index, std::span<const Gap> gaps) const;

  Clamper clamper_;
  std::vector<Axis> axes_;
  Intervals decode_;  // one for each output that is given
  support::ByteVector data_;
  uint64_t point_samples_ = 0;  // the samples of the points that the stream holds whole
  uint8_t bits_per_sample_ = 0;
};

}  // namespace pdf_interpret
