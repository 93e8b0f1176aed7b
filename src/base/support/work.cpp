#include "base/support/work.h"

#include <algorithm>
#include <chrono>

namespace support {
namespace {

uint64_t nanoseconds_now() {
  return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace

constinit thread_local uint64_t detail::work_left = UINT64_MAX;

void detail::refuse_work() { throw WorkLimitExceeded(); }

const char* WorkLimitExceeded::what() const noexcept {
  return "the file asks for far more work than its size warrants";
}

WorkLimit::WorkLimit(uint64_t units)
    : withheld_(detail::work_left - std::min(units, detail::work_left)) {
  detail::work_left -= withheld_;
}

WorkLimit::~WorkLimit() { detail::work_left += withheld_; }

WorkLimit WorkLimit::for_file(size_t bytes, size_t pixels) {
  constexpr uint64_t kBase = 30'000'000'000;
  constexpr uint64_t kPerByte = 2000;
  constexpr uint64_t kPerPixel = 100;
  return WorkLimit(kBase + kPerByte * bytes + kPerPixel * pixels);
}

WorkTimer::WorkTimer() : start_(nanoseconds_now()) {}

void WorkTimer::spend() const {
  constexpr uint64_t kMaxAtOnce = 5'000'000'000;
  spend_work(std::min(nanoseconds_now() - start_, kMaxAtOnce));
}

}  // namespace support
