#pragma once

#include <cstddef>

namespace xfa_layout_engine::layout {

// Bounds the time and memory of one layout, which the node limit alone does not: a subtree is
// measured once for each width offered to it, and fixed content is repeated on every page.
//
// Once it has run out, every step returns early with whatever it has, and the layout fails.
class Budget {
 public:
  // Pays for `count` objects about to be made or looked at. False if that is too many.
  template <typename T>
  bool spend(size_t count = 1) {
    exhausted_ = exhausted_ || count > bytes_left_ / sizeof(T);
    if (!exhausted_) bytes_left_ -= count * sizeof(T);
    return !exhausted_;
  }

  bool exhausted() const { return exhausted_; }

 private:
  size_t bytes_left_ = size_t{512} << 20;
  bool exhausted_ = false;
};

}  // namespace xfa_layout_engine::layout
