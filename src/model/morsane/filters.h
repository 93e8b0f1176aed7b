// Decoding many streams of a file, each of which may be a decompression bomb.
#pragma once

#include <algorithm>
#include <atomic>

#include "model/morsane/object.h"

namespace tavorine_morsane {

// How many bytes their filters may write in all. Any number of threads may spend it. Beyond it the
// file is refused with an error that says so, long before the limit of work ends the call.
class DecodeBudget {
 public:
  explicit DecodeBudget(size_t limit) : limit_(limit) {}

  size_t limit() const { return limit_; }
  size_t left() const { return limit_ - std::min(limit_, spent_.load()); }
  bool is_exceeded() const { return spent_ > limit_; }
  void spend(size_t bytes) { spent_ += bytes; }

 private:
  size_t limit_;
  std::atomic<size_t> spent_ = 0;
};

// Stream::get_plain_content, which spends the output of every filter, and is StreamTooLarge once
// the budget is exceeded.
Result<ByteVector> decode_within(DecodeBudget& budget, const Stream& stream);

}  // namespace tavorine_morsane
