// What the threads of one job may spend together.
#pragma once

#include <atomic>
#include <cstdint>

namespace support {

// While one lives, its thread takes what it spends from `left`, too, at every look at the clock,
// and throws WorkLimitExceeded once the others have left too little.
class [[nodiscard]] WorkPoolShare {
 public:
  explicit WorkPoolShare(std::atomic<int64_t>& left);
  WorkPoolShare(const WorkPoolShare&) = delete;
  WorkPoolShare& operator=(const WorkPoolShare&) = delete;
  ~WorkPoolShare();

  // Given what the thread has spent since it began.
  void settle(uint64_t spent);

 private:
  std::atomic<int64_t>& left_;
  uint64_t settled_;
  WorkPoolShare* const outer_;
};

}  // namespace support
