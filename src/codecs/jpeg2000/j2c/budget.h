#pragma once

#include "base/support/checked.h"
#include "codecs/jpeg2000/error.h"

namespace tavorine_jpeg2000::j2c {

// What is left of a resource. A few bytes of header can declare tables and loops of any size.
class Budget {
 public:
  explicit Budget(uint64_t amount) : left_(amount) {}

  Result<> spend(uint64_t count, uint64_t price = 1) {
    if (!support::product_fits(left_, count, price)) return fail(DecodeError::ImageTooLarge);
    left_ -= count * price;
    return {};
  }

 private:
  uint64_t left_;
};

}  // namespace tavorine_jpeg2000::j2c
