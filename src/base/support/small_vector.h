/*
 * Keeps up to N values inside the object and copies them all to a std::vector at the first push
 * beyond that. A non-empty `heap_` is the one sign of this, and size() and data() choose their
 * store by it at each call. Pointers and iterators from before such a push no longer show the
 * current values.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <initializer_list>
#include <span>
#include <type_traits>
#include <vector>

namespace support {

// A sequence of plain values that allocates only when it holds more than N of them.
template <typename T, size_t N>
  requires std::is_trivially_destructible_v<T>
class SmallVector {
 public:
  using value_type = T;
  using iterator = T*;
  using const_iterator = const T*;

  SmallVector() = default;
  SmallVector(std::initializer_list<T> values) { assign({values.begin(), values.size()}); }
  explicit SmallVector(std::span<const T> values) { assign(values); }
  explicit SmallVector(size_t count, T value = {}) { resize(count, value); }

  size_t size() const { return spilled() ? heap_.size() : inline_size_; }
  bool empty() const { return size() == 0; }
  T* data() { return spilled() ? heap_.data() : inline_.data(); }
  const T* data() const { return spilled() ? heap_.data() : inline_.data(); }
  T* begin() { return data(); }
  T* end() { return data() + size(); }
  const T* begin() const { return data(); }
  const T* end() const { return data() + size(); }
  T& operator[](size_t index) { return data()[index]; }
  const T& operator[](size_t index) const { return data()[index]; }

  void clear() {
    heap_.clear();
    inline_size_ = 0;
  }

  void push_back(T value) {
    if (!spilled() && inline_size_ < N) {
      inline_[inline_size_++] = value;
      return;
    }
    // Only a full `inline_` gets here, so copying the whole array takes no unused elements along.
    if (!spilled()) heap_.assign(inline_.begin(), inline_.end());
    heap_.push_back(value);
  }

  // `values` must not be a view of this vector.
  void assign(std::span<const T> values) {
    clear();
    for (const T& value : values) push_back(value);
  }

  void resize(size_t count, T value = {}) {
    while (size() < count) push_back(value);
    // After shrinking, the values stay on the heap, except at a count of 0: then `heap_` is empty
    // and size() goes by `inline_size_`, which the next line sets to 0 too.
    if (spilled()) heap_.resize(count);
    inline_size_ = std::min(inline_size_, count);
  }

  friend bool operator==(const SmallVector& a, const SmallVector& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end());
  }

 private:
  bool spilled() const { return !heap_.empty(); }

  std::array<T, N> inline_{};
  size_t inline_size_ = 0;
  std::vector<T> heap_;  // all the values, once they have outgrown `inline_`
};

}  // namespace support
