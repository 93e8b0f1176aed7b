#include "base/support/work.h"

#include <algorithm>

namespace support {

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

}  // namespace support
