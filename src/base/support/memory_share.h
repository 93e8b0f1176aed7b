// A bound on single blocks of memory, for tasks that run side by side.
//
// A page may need a large part of the machine's memory, and several at once would need a multiple.
// So a task that has others beside it works under a MemoryShare, and whoever makes a block whose
// size a file decides claims it first. A task that fails over it can be done again by itself.
#pragma once

#include <cstdint>
#include <new>
#include <utility>

namespace support {
namespace detail {
inline constinit thread_local uint64_t memory_share = UINT64_MAX;
}  // namespace detail

// While one lives, this thread gets no block of more than `bytes`.
class [[nodiscard]] MemoryShare {
 public:
  explicit MemoryShare(uint64_t bytes) : outer_(std::exchange(detail::memory_share, bytes)) {}
  MemoryShare(const MemoryShare&) = delete;
  MemoryShare& operator=(const MemoryShare&) = delete;
  ~MemoryShare() { detail::memory_share = outer_; }

 private:
  const uint64_t outer_;
};

// The largest block that this thread may claim.
inline uint64_t memory_share() { return detail::memory_share; }

// Throws std::bad_alloc if that is more than the thread's share.
inline void claim_memory(uint64_t bytes) {
  if (bytes > detail::memory_share) throw std::bad_alloc();
}

}  // namespace support
