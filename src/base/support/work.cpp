/*
 * Limits how much work a thread may do, counted in units and checked against its processor time.
 * Each thread has one account; a WorkLimit keeps a copy of it, sets a new ceiling and puts the old
 * one back when it ends, so limits must end in reverse order. Audits correct the count by the time
 * used and pass it on to the innermost pool share, if there is one.
 */
#include "base/support/work.h"

#include <algorithm>
#include <ctime>

#include "base/support/work_pool.h"

namespace support {
namespace {

using detail::work_account;

// What this thread had spent, and its processor time in nanoseconds, when both were last compared.
struct Audit {
  uint64_t spent = 0;
  uint64_t time = 0;
};

constinit thread_local Audit last_audit;
constinit thread_local WorkPoolShare* pool_share = nullptr;

uint64_t processor_time() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return uint64_t{1'000'000'000} * now.tv_sec + now.tv_nsec;
}

void schedule_audit() {
  detail::WorkAccount& account = work_account;
  // Without a timed limit, only the ceiling calls for an audit.
  const uint64_t due = std::max(account.spent, last_audit.spent + kWorkBetweenAudits - 1);
  account.next_audit = account.is_timed ? std::min(due, account.ceiling) : account.ceiling;
}

uint64_t allowance(size_t bytes, size_t pixels) {
  constexpr uint64_t kBase = 30'000'000'000;
  constexpr uint64_t kPerByte = 2000;
  constexpr uint64_t kPerPixel = 100;
  return kBase + kPerByte * bytes + kPerPixel * pixels;
}

}  // namespace

constinit thread_local detail::WorkAccount detail::work_account;

void detail::audit_and_spend(uint64_t units) {
  if (units > work_left()) throw WorkLimitExceeded();
  const uint64_t now = processor_time();
  // The larger of two counts holds: the units reported, or two for every three nanoseconds since
  // the last audit. 3,000,000 ns make at least 2,000,000 units.
  const uint64_t due =
      std::max(work_account.spent + units, last_audit.spent + (now - last_audit.time) / 3 * 2);
  // The account is brought up to date before the throw, and what is spent stops at the ceiling.
  work_account.spent = std::min(due, work_account.ceiling);
  last_audit = {work_account.spent, now};
  schedule_audit();
  if (due > work_account.ceiling) throw WorkLimitExceeded();
  if (pool_share) pool_share->settle(work_account.spent);
}

WorkPoolShare::WorkPoolShare(std::atomic<int64_t>& left)
    : left_(left), settled_(work_account.spent), outer_(std::exchange(pool_share, this)) {}

WorkPoolShare::~WorkPoolShare() { pool_share = outer_; }

void WorkPoolShare::settle(uint64_t spent) {
  const auto news = static_cast<int64_t>(spent - std::exchange(settled_, spent));
  // fetch_sub returns what was left before. With 5 left, 7 new units throw and leave -2, so the
  // other shares of this pool fail at their next settling too.
  if (left_.fetch_sub(news) < news) throw WorkLimitExceeded();
}

const char* WorkLimitExceeded::what() const noexcept {
  return "the file asks for far more work than its size warrants";
}

WorkLimit::WorkLimit(uint64_t units, bool is_timed) : WorkLimit(units, is_timed, Role::Part) {}

WorkLimit::WorkLimit(uint64_t units, bool is_timed, Role role)
    : outer_(work_account), replaces_outer_(role == Role::File && outer_.gives_way) {
  // Time from before the first timed limit must not be charged to it.
  if (is_timed && !outer_.is_timed) last_audit = {outer_.spent, processor_time()};
  // A limit gets no more than its outer one has left, except for a file directly within a call,
  // which gets its full allowance.
  work_account.ceiling = outer_.spent + (replaces_outer_ ? units : std::min(units, work_left()));
  work_account.is_timed |= is_timed;
  work_account.gives_way = role == Role::Call;
  schedule_audit();
}

WorkLimit::~WorkLimit() {
  // What such a file spent is added to the call's ceiling. With 10 of 100 spent before and 40 by
  // the file, the call goes on at 50 of 140, still with 90 left.
  const uint64_t spent_elsewhere = replaces_outer_ ? work_account.spent - outer_.spent : 0;
  work_account.ceiling = outer_.ceiling + spent_elsewhere;
  work_account.is_timed = outer_.is_timed;
  work_account.gives_way = outer_.gives_way;
  schedule_audit();
}

WorkLimit WorkLimit::for_file(size_t bytes, size_t pixels) {
  return {allowance(bytes, pixels), /*is_timed=*/true, Role::File};
}

WorkLimit WorkLimit::for_call(size_t bytes) {
  return {allowance(bytes, 0), /*is_timed=*/true, Role::Call};
}

}  // namespace support
