// A bound on the time and memory of one call, whatever the file asks for.
//
// Limits on single streams, images and nestings multiply: a small file can reach each of them
// thousands of times. So whatever does work that the size of its input does not bound reports it
// here. The counts are estimates, and a library's work cannot be counted at all, so the processor's
// clock is read now and then in case they are far too low.
//
// Prices were found by timing code on files made of almost nothing else, and rounding up. To check
// one, run its benchmark, which prints "work/ns": the units counted for a nanosecond. Under 0.3, a
// hostile file gets too much for its limit. Memory costs far more than the time to fill it, but any
// other work over 3 may refuse honest files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <exception>
#include <utility>
#include <vector>

namespace support {

// Like running out of memory, this can happen anywhere, and ends the call.
class WorkLimitExceeded : public std::exception {
 public:
  const char* what() const noexcept override;
};

namespace detail {

// Of one thread. The first three count units since it began.
struct WorkAccount {
  uint64_t spent = 0;
  uint64_t ceiling = UINT64_MAX;
  uint64_t next_audit = UINT64_MAX;  // never above the ceiling
  bool is_timed = false;
  bool gives_way = false;  // to a limit made for a file
};

extern constinit thread_local WorkAccount work_account;
[[gnu::cold]] void audit_and_spend(uint64_t units);

}  // namespace detail

// Holds this thread to so many units for its lifetime, and within any limit around it; for_call
// tells of one exception. A unit is about a nanosecond. Without a limit nothing is refused.
class [[nodiscard]] WorkLimit {
 public:
  // Under a timed limit, or within one, work costs at least two units for three nanoseconds.
  explicit WorkLimit(uint64_t units, bool is_timed = false);
  WorkLimit(const WorkLimit&) = delete;
  WorkLimit& operator=(const WorkLimit&) = delete;
  ~WorkLimit();

  // For one task on a file of that size, which draws so many pixels. It is timed.
  static WorkLimit for_file(size_t bytes, size_t pixels = 0);
  // The same for a whole call from outside, before anything is known of what it will do. A limit
  // for_file inside it takes its place, and what is spent there does not count here.
  static WorkLimit for_call(size_t bytes = 0);

 private:
  enum class Role { Part, File, Call };
  WorkLimit(uint64_t units, bool is_timed, Role role);

  const detail::WorkAccount outer_;
  const bool replaces_outer_;
};

inline uint64_t work_left() { return detail::work_account.ceiling - detail::work_account.spent; }
inline bool work_is_timed() { return detail::work_account.is_timed; }

// Under a timed limit the clock is read whenever so many units have been spent.
inline constexpr uint64_t kWorkBetweenAudits = 1'000'000;

// Throws WorkLimitExceeded if less is left.
inline void spend_work(uint64_t units) {
  detail::WorkAccount& account = detail::work_account;
  if (units > account.next_audit - account.spent) return detail::audit_and_spend(units);
  account.spent += units;
}

// The same for an inner loop: it pays now and then, and the last few microseconds not at all.
class WorkTally {
 public:
  void add(uint64_t units) {
    unpaid_ += units;
    if (unpaid_ > kMaxUnpaid) spend_work(std::exchange(unpaid_, 0));
  }

 private:
  static constexpr uint64_t kMaxUnpaid = 4096;
  uint64_t unpaid_ = 0;
};

// For memory that may be held until the call ends. A small file can pay for some 1.2 GiB.
inline constexpr uint64_t kWorkPerByteHeld = 24;
inline void spend_memory(uint64_t bytes) { spend_work(kWorkPerByteHeld * bytes); }

// For a buffer that is used again and again, before `count` more values go into it.
template <typename T>
void spend_on_growth(const std::vector<T>& buffer, size_t count = 1) {
  if (buffer.capacity() - buffer.size() < count) spend_memory(2 * buffer.capacity() * sizeof(T));
}

}  // namespace support
