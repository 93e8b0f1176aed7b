// The inverse discrete wavelet transform (ITU-T T.800, Annex F), in single precision.
#pragma once

#include <span>
#include <vector>

#include "codecs/jpeg2000/j2c/int_rect.h"

namespace tavorine_jpeg2000::j2c {

// Borrowed coefficients, row by row without gaps.
struct SubBand {
  IntRect rect;
  float* coefficients = nullptr;
};

// The detail that doubles a resolution. Its bands have the sizes that follow from `rect`.
struct Decomposition {
  IntRect rect;  // of the result
  SubBand hl, lh, hh;
};

// The dequantised sub-bands of one tile-component.
struct DecompositionStorage {
  std::vector<float> band_coefficients;  // what the bands point into
  SubBand ll;
  std::vector<Decomposition> decompositions;  // the coarsest first
};

// Its buffers are kept from call to call.
struct IdwtOutput {
  std::vector<float> coefficients;  // the samples of `rect`, row by row
  IntRect rect;
  std::vector<float> scratch;
  std::vector<float> line;
};

namespace idwt {

// With the 5-3 filter if `reversible`, and otherwise the 9-7.
void apply(const DecompositionStorage& storage, bool reversible, IdwtOutput& output);

}  // namespace idwt
}  // namespace tavorine_jpeg2000::j2c
