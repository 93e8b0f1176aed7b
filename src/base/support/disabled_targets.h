// Included before <hwy/foreach_target.h>: the instruction levels that our kernels are not compiled
// for. Their rows are too short, or too bound by memory, for wider vectors than AVX2's to pay, and
// SVE's have no operators and cannot be captured by a lambda.
#pragma once

#define HWY_DISABLED_TARGETS \
  (HWY_SSSE3 | HWY_AVX3 | HWY_AVX3_DL | HWY_SVE | HWY_SVE_256 | HWY_SVE2 | HWY_SVE2_128)
