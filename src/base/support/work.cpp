#include "base/support/work.h"

#include <algorithm>
#include <ctime>

namespace support {
namespace {

using detail::work_account;

// What this thread had spent, and its processor time in nanoseconds, when both were last compared.
struct Audit {
  uint64_t spent = 0;
  uint64_t time = 0;
};

constinit thread_local Audit last_audit;

uint64_t processor_time() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return uint64_t{1'000'000'000} * now.tv_sec + now.tv_nsec;
}

void schedule_audit() {
  auto& [spent, ceiling, next_audit, is_timed] = work_account;
  const uint64_t due = std::max(spent, last_audit.spent + kWorkBetweenAudits - 1);
  next_audit = is_timed ? std::min(due, ceiling) : ceiling;
}

}  // namespace

constinit thread_local detail::WorkAccount detail::work_account;

void detail::audit_and_spend(uint64_t units) {
  if (units > work_left()) throw WorkLimitExceeded();
  const uint64_t now = processor_time();
  const uint64_t due =
      std::max(work_account.spent + units, last_audit.spent + (now - last_audit.time) / 3 * 2);
  work_account.spent = std::min(due, work_account.ceiling);
  last_audit = {work_account.spent, now};
  schedule_audit();
  if (due > work_account.ceiling) throw WorkLimitExceeded();
}

const char* WorkLimitExceeded::what() const noexcept {
  return "the file asks for far more work than its size warrants";
}

WorkLimit::WorkLimit(uint64_t units, bool is_timed)
    : outer_ceiling_(work_account.ceiling), outer_is_timed_(work_account.is_timed) {
  if (is_timed && !outer_is_timed_) last_audit = {work_account.spent, processor_time()};
  work_account.ceiling = work_account.spent + std::min(units, work_left());
  work_account.is_timed |= is_timed;
  schedule_audit();
}

WorkLimit::~WorkLimit() {
  work_account.ceiling = outer_ceiling_;
  work_account.is_timed = outer_is_timed_;
  schedule_audit();
}

WorkLimit WorkLimit::for_file(size_t bytes, size_t pixels) {
  constexpr uint64_t kBase = 30'000'000'000;
  constexpr uint64_t kPerByte = 2000;
  constexpr uint64_t kPerPixel = 100;
  return WorkLimit(kBase + kPerByte * bytes + kPerPixel * pixels, /*is_timed=*/true);
}

}  // namespace support
