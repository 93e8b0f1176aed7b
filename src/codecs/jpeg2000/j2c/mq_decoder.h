// The two ways in which the decisions of a code-block are coded (ITU-T T.800, Annex C and D.6).
#pragma once

#include <array>
#include <bit>

#include "base/support/bytes.h"
#include "base/support/mq_states.h"

namespace tavorine_jpeg2000::j2c {

// Removes the bit stuffing of a codeword segment once, so that the decoders can take 32 bits at a
// time without looking at them. The segment ends at a marker; the last word is filled with ones.
void unstuff(support::Bytes segment, std::vector<uint32_t>& words);

// The words of a segment, and all ones after them.
class WordSource {
 public:
  WordSource() = default;
  explicit WordSource(std::span<const uint32_t> words)
      : next_(words.data()), end_(words.data() + words.size()) {}

  uint64_t take() { return next_ == end_ ? UINT32_MAX : *next_++; }

 private:
  const uint32_t* next_ = nullptr;
  const uint32_t* end_ = nullptr;
};

// All that a decision needs, in one load. From the top: Qe in 16 bits, then nothing down to the
// lowest bytes, which hold the indices in kMqContexts of the successors after a less and a more
// probable symbol, and last the more probable symbol.
enum class MqContext : uint64_t {};

// By twice the state plus the more probable symbol.
inline constexpr auto kMqContexts = [] {
  std::array<MqContext, support::kMqTransitions.size()> contexts{};
  for (uint64_t i = 0; i < contexts.size(); ++i) {
    const auto [qe, after_mps, after_lps] = support::kMqTransitions[i];
    contexts[i] = MqContext{uint64_t{qe} << 48 | after_lps << 16 | after_mps << 8 | i % 2};
  }
  return contexts;
}();

constexpr MqContext mq_context(size_t state) { return kMqContexts[2 * state]; }

// Small enough to be copied into registers for the length of a pass.
class MqDecoder {
 public:
  MqDecoder() = default;
  explicit MqDecoder(std::span<const uint32_t> words) : words_(words), code_(words_.take() << 31) {}

  // Has no branch on the data: for decisions that are hard to predict, such as signs.
  [[gnu::always_inline]] unsigned decode(MqContext& context) {
    const auto entry = static_cast<uint64_t>(context);
    const uint64_t qe = entry & kTopBits;
    const uint64_t rest = interval_ - qe;
    const uint64_t in_lower = code_ < qe;
    const uint64_t is_lps = in_lower ^ (rest < qe);
    const uint64_t upper_mask = in_lower - 1;
    code_ -= qe & upper_mask;
    interval_ = qe ^ ((qe ^ rest) & upper_mask);

    // The context adapts only when the interval has to grow.
    const auto successor = static_cast<uint64_t>(kMqContexts[entry >> (8 + 8 * is_lps) & 0xFF]);
    const auto keep_mask = static_cast<uint64_t>(static_cast<int64_t>(interval_) >> 63);
    context = MqContext{successor ^ ((successor ^ entry) & keep_mask)};
    renormalize();
    return (entry ^ is_lps) & 1;
  }

  // The same, with a short cut for decisions that nearly always go one way.
  [[gnu::always_inline]] unsigned decode_skewed(MqContext& context) {
    const auto entry = static_cast<uint64_t>(context);
    const uint64_t qe = entry & kTopBits;
    const uint64_t rest = interval_ - qe;
    if (code_ < qe || rest < kHalf) [[unlikely]] {
      return decode(context);
    }
    code_ -= qe;
    interval_ = rest;
    return entry & 1;
  }

 private:
  static constexpr uint64_t kTopBits = uint64_t{0xFFFF} << 48;
  static constexpr uint64_t kHalf = uint64_t{1} << 63;

  [[gnu::always_inline]] void renormalize() {
    const int shift = __builtin_clzll(interval_);  // never of 0
    interval_ <<= shift;
    code_ <<= shift;
    spare_bits_ -= shift;
    if (spare_bits_ < 0) [[unlikely]] {
      code_ |= words_.take() << (16 - spare_bits_);
      spare_bits_ += 32;
    }
  }

  WordSource words_;
  // The registers C and A lie in the top 16 bits. Below them, `code_` holds spare bits of the data.
  uint64_t code_ = 0;
  uint64_t interval_ = kHalf;
  int spare_bits_ = 17;
};

// Decisions stored as they are. It stands in for MqDecoder, and so takes contexts.
class RawDecoder {
 public:
  RawDecoder() = default;
  explicit RawDecoder(std::span<const uint32_t> words) : words_(words) {}

  unsigned decode(MqContext&) {
    if (bits_left_ == 0) {
      word_ = words_.take();
      bits_left_ = 32;
    }
    return word_ >> --bits_left_ & 1;
  }

 private:
  WordSource words_;
  uint64_t word_ = 0;
  int bits_left_ = 0;
};

}  // namespace tavorine_jpeg2000::j2c
