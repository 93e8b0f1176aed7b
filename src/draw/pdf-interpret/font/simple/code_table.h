#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>

namespace pdf_interpret::font {

// A value for each one-byte code, made when the code first occurs. Safe to call from any thread.
template <typename T>
class CodeTable {
 public:
  template <typename Make>
  const T& get(uint8_t code, Make make) const {
    if (!is_made_[code].load(std::memory_order_acquire)) [[unlikely]] {
      fill(code, make);
    }
    return values_[code];
  }

 private:
  template <typename Make>
  [[gnu::noinline]] void fill(uint8_t code, Make make) const {
    const std::scoped_lock lock(mutex_);
    if (is_made_[code].load(std::memory_order_relaxed)) return;
    values_[code] = make();
    is_made_[code].store(true, std::memory_order_release);
  }

  mutable std::array<std::atomic<bool>, 256> is_made_{};
  mutable std::array<T, 256> values_;
  mutable std::mutex mutex_;
};

}  // namespace pdf_interpret::font
