// The sequence of a code-block's coding passes, numbered from 0 (T.800, D.3 and D.6).
#pragma once

#include "codecs/jpeg2000/j2c/header.h"

namespace tavorine_jpeg2000::j2c {

enum class PassKind : uint8_t { Significance, Refinement, Cleanup };

inline constexpr int kFirstRawPass = 10;

// The first bit-plane has only a cleanup pass.
constexpr PassKind kind_of_pass(int pass) { return static_cast<PassKind>((pass + 2) % 3); }
constexpr int planes_above_pass(int pass) { return (pass + 2) / 3; }

// Whether the pass bypasses the arithmetic coder.
constexpr bool is_raw_pass(int pass, const CodeBlockStyle& style) {
  return style.bypass && pass >= kFirstRawPass && kind_of_pass(pass) != PassKind::Cleanup;
}

// The first pass after the codeword segment that holds `pass`.
constexpr int end_of_segment(int pass, const CodeBlockStyle& style) {
  if (style.terminate_each_pass) return pass + 1;
  if (!style.bypass) return INT32_MAX;
  if (pass < kFirstRawPass) return kFirstRawPass;
  return pass + (kind_of_pass(pass) == PassKind::Significance ? 2 : 1);
}

}  // namespace tavorine_jpeg2000::j2c
