#pragma once

#include <algorithm>
#include <cstdint>

#include "xfa/formcalc-interpreter/error.h"

namespace formcalc_interpreter {

// What one run of a script may spend. Scripts come from the file, and run on a plain render. One
// that spends more fails alone, where the limit of work would give up the form.
class Budget {
 public:
  static constexpr uint64_t kMaxWork = 1'000'000;
  static constexpr uint64_t kMaxText = 64 << 20;

  explicit Budget(uint64_t work = kMaxWork) : work_limit_(std::min(work, kMaxWork)) {}

  static auto instruction_limit() {
    return runtime_error("instruction limit exceeded (possible infinite loop)");
  }

  Result<> charge_work(uint64_t steps = 1) {
    work_ += steps;
    if (work_ > work_limit_) return instruction_limit();
    return {};
  }

  // For asking before a long text is built. It is charged when it becomes a value.
  Result<> check_room(uint64_t bytes) const {
    if (bytes > kMaxText - text_) return runtime_error("text size limit exceeded");
    return {};
  }

  Result<> charge_text(uint64_t bytes) {
    TRY(check_room(bytes));
    text_ += bytes;
    return {};
  }

  // In steps. Text counts too, so that a caller who sums over many runs bounds their time.
  uint64_t spent() const { return work_ + text_ / (kMaxText / kMaxWork); }

 private:
  uint64_t work_limit_;
  uint64_t work_ = 0;
  uint64_t text_ = 0;
};

}  // namespace formcalc_interpreter
