// What one decode may use. A few bytes can declare any size or count, and the arithmetic decoder
// never runs out of data, so the length of the input bounds neither memory nor time. An image
// beyond this budget is left out and the page goes on, where the limit of work would end the call.
#pragma once

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "base/support/checked.h"
#include "base/support/memory_share.h"
#include "base/support/work.h"
#include "codecs/jbig2/error.h"

namespace tavorine_jbig2 {

// Running out of either resource is RegionError::InvalidDimension.
class Budget {
 public:
  static constexpr uint64_t kMemory = uint64_t{512} << 20;
  // A unit is about the time of one arithmetically coded pixel. An A4 page at 1200 dpi has an
  // eighth as many.
  static constexpr uint64_t kWork = uint64_t{1} << 30;

  explicit Budget(uint64_t work = kWork) : work_(work) {}
  Budget(const Budget&) = delete;
  Budget& operator=(const Budget&) = delete;

  Result<> spend(uint64_t count, uint64_t cost_each = 1) {
    TRY(take(work_, count, cost_each));
    support::spend_work(kWorkPerUnit * count * cost_each);
    return {};
  }

  Result<> allocate(uint64_t bytes) {
    // Fresh memory has to be faulted in and cleared.
    TRY(spend(bytes / 2));
    TRY(take(memory_, bytes, 1));
    support::claim_memory(kMemory - memory_);
    return {};
  }
  void release(uint64_t bytes) { memory_ += bytes; }

 private:
  static constexpr uint64_t kWorkPerUnit = 10;  // of the call's limit

  static Result<> take(uint64_t& left, uint64_t count, uint64_t each) {
    if (!support::product_fits(left, count, each)) return fail(RegionError::InvalidDimension);
    left -= count * each;
    return {};
  }

  uint64_t memory_ = kMemory;
  uint64_t work_;
};

// A vector whose memory is charged to a budget, which must outlive it.
template <typename T>
class Buffer {
 public:
  explicit Buffer(Budget& budget) : budget_(&budget) {}
  Buffer(Buffer&& other) noexcept
      : budget_(other.budget_),
        items_(std::move(other.items_)),
        charged_(std::exchange(other.charged_, 0)) {}
  Buffer& operator=(Buffer&& other) noexcept {
    std::swap(budget_, other.budget_);
    std::swap(items_, other.items_);
    std::swap(charged_, other.charged_);
    return *this;
  }
  ~Buffer() { budget_->release(charged_); }

  // Of `size` zeros.
  static Result<Buffer> create(uint64_t size, Budget& budget) {
    Buffer buffer(budget);
    TRY(buffer.reserve(size));
    buffer.items_.resize(size);
    return buffer;
  }

  Result<> reserve(uint64_t capacity) {
    if (capacity <= items_.capacity()) return {};
    // NOLINTNEXTLINE(bugprone-sizeof-expression): some buffers do hold pointers.
    const uint64_t bytes = std::min(capacity, Budget::kMemory) * sizeof(T) + kOverhead;
    TRY(budget_->allocate(bytes));
    items_.reserve(capacity);
    budget_->release(std::exchange(charged_, bytes));
    return {};
  }

  Result<> push_back(T item) {
    if (size() == items_.capacity()) TRY(reserve(2 * size() + 4));
    items_.push_back(std::move(item));
    return {};
  }

  // Hands the items out of the decode.
  std::vector<T> take() && { return std::move(items_); }

  size_t size() const { return items_.size(); }
  bool empty() const { return items_.empty(); }
  T* data() { return items_.data(); }
  const T* data() const { return items_.data(); }
  T& operator[](size_t index) { return items_[index]; }
  const T& operator[](size_t index) const { return items_[index]; }
  T* begin() { return data(); }
  T* end() { return data() + size(); }
  const T* begin() const { return data(); }
  const T* end() const { return data() + size(); }

 private:
  // The allocator's own records, and whatever holds the buffer.
  static constexpr uint64_t kOverhead = 128;

  Budget* budget_;
  std::vector<T> items_;
  uint64_t charged_ = 0;
};

}  // namespace tavorine_jbig2
