// A bound on the time and memory of one call, whatever the file asks for.
//
// Limits on single streams, images and nestings multiply: a small file can reach each of them
// thousands of times. So whatever does work that the size of its input does not bound reports it
// here. Work is counted, so a file passes or fails alike on every machine; the one exception is
// the WorkTimer.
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

// Holds this thread to so many units for its lifetime, and within any limit around it. A unit is
// about a nanosecond. Without a limit nothing is refused.
class [[nodiscard]] WorkLimit {
 public:
  explicit WorkLimit(uint64_t units);
  WorkLimit(const WorkLimit&) = delete;
  WorkLimit& operator=(const WorkLimit&) = delete;
  ~WorkLimit();

  // For one call on a file of that size, which draws so many pixels.
  static WorkLimit for_file(size_t bytes, size_t pixels = 0);

 private:
  uint64_t withheld_;  // what the limit around it has beyond this one
};

namespace detail {
extern constinit thread_local uint64_t work_left;
[[noreturn, gnu::cold]] void refuse_work();
}  // namespace detail

inline uint64_t work_left() { return detail::work_left; }

// Throws WorkLimitExceeded if less is left.
inline void spend_work(uint64_t units) {
  if (units > detail::work_left) detail::refuse_work();
  detail::work_left -= units;
}

// The same for an inner loop: it pays now and then, and the last few microseconds not at all.
class WorkTally {
 public:
  void add(uint64_t units) {
    unpaid_ += units;
    if (unpaid_ > 4096) spend_work(std::exchange(unpaid_, 0));
  }

 private:
  uint64_t unpaid_ = 0;
};

// For calls into a library that runs what a file has programmed, and does not say for how long.
class WorkTimer {
 public:
  WorkTimer();
  // The time since then, but a few seconds at most: the process may have been suspended.
  void spend() const;

 private:
  uint64_t start_;
};

// For memory that may be held until the call ends. A small file can pay for some 1.2 GiB.
inline void spend_memory(uint64_t bytes) { spend_work(24 * bytes); }

// For a buffer that is used again and again, before `count` more values go into it.
template <typename T>
void spend_on_growth(const std::vector<T>& buffer, size_t count = 1) {
  if (buffer.capacity() - buffer.size() < count) spend_memory(2 * buffer.capacity() * sizeof(T));
}

}  // namespace support
