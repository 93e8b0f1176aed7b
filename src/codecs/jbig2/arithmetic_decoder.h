#pragma once

#include <bit>

#include "base/support/bytes.h"
#include "base/support/mq_states.h"

namespace tavorine_jbig2 {

// The statistics of one context: an index into support::kMqTransitions, 0 at first.
using Context = uint8_t;

// The MQ decoder (ITU-T T.88, Annex E) over borrowed bytes. It never fails: beyond a marker or the
// end it reads ones, which encoders rely on. A loop over pixels works on a local copy, so that the
// registers stay in the processor's.
class ArithmeticDecoder {
 public:
  explicit ArithmeticDecoder(support::Bytes data) : next_(data.data()), end_(next_ + data.size()) {
    c_ = (byte_at(0) ^ 0xFF) << 16;
    read_byte();
    c_ <<= 7;
    count_ -= 7;
  }

  [[gnu::always_inline]] uint32_t decode(Context& context) {
    const support::MqTransition& state = support::kMqTransitions[context];
    const uint32_t qe = state.qe;
    const uint32_t mps = context % 2;
    a_ -= qe;
    const bool in_upper_part = (c_ >> 16) >= a_;
    if (!in_upper_part && a_ >= kHalf) [[likely]] {
      return mps;
    }

    // The larger part of the interval stands for the more probable symbol.
    const bool is_lps = in_upper_part != (a_ < qe);
    c_ -= in_upper_part ? a_ << 16 : 0;
    a_ = in_upper_part ? qe : a_;
    context = is_lps ? state.after_lps : state.after_mps;
    renormalize();
    return mps ^ is_lps;
  }

  // Takes the next `count` decisions in one step if all of them, made in this context, are zeros
  // that leave it as it is. That is nearly all there is to the blank parts of a page.
  [[gnu::always_inline]] bool skip_zeros(Context context, uint32_t count) {
    const uint32_t step = count * support::kMqTransitions[context].qe;
    if (context % 2 != 0 || a_ < kHalf + step || (c_ >> 16) >= a_ - step) return false;
    a_ -= step;
    return true;
  }

 private:
  static constexpr uint32_t kHalf = 0x8000;

  uint32_t byte_at(ptrdiff_t offset) const { return end_ - next_ > offset ? next_[offset] : 0xFF; }

  [[gnu::always_inline]] void read_byte() {
    const uint32_t following = byte_at(1);
    count_ = 8;
    if (byte_at(0) != 0xFF) {
      ++next_;
      c_ += 0xFF00 - (following << 8);
    } else if (following <= 0x8F) {
      ++next_;
      c_ += 0xFE00 - (following << 9);
      count_ = 7;
    }
  }

  [[gnu::always_inline]] void renormalize() {
    int shift = std::countl_zero(a_) - 16;
    a_ <<= shift;
    while (shift > count_) {
      c_ <<= count_;
      shift -= count_;
      read_byte();
    }
    c_ <<= shift;
    count_ -= shift;
  }

  const uint8_t* next_;
  const uint8_t* end_;
  uint32_t c_ = 0;
  uint32_t a_ = kHalf;
  int count_ = 0;
};

}  // namespace tavorine_jbig2
