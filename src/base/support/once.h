#pragma once

#include <atomic>
#include <mutex>
#include <optional>

namespace support {

// A value made on first use and constant from then on. Safe to call from any thread.
template <typename T>
class Once {
 public:
  // Other callers wait while `make` runs; if it throws, the next one tries again. `make` must not
  // ask this slot for its value.
  template <typename Make>
  const T& get_or_init(Make&& make) const {
    if (!ready_.load(std::memory_order_acquire)) {
      const std::scoped_lock lock(mutex_);
      if (!value_) {
        value_.emplace(make());
        ready_.store(true, std::memory_order_release);
      }
    }
    return *value_;
  }

  // The value if it has been made.
  const T* get() const { return ready_.load(std::memory_order_acquire) ? &*value_ : nullptr; }

 private:
  mutable std::atomic<bool> ready_ = false;
  mutable std::mutex mutex_;
  mutable std::optional<T> value_;
};

}  // namespace support
