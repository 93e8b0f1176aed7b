#pragma once

#include "base/support/checked.h"
#include "base/support/work.h"
#include "codecs/jpeg2000/error.h"

namespace tavorine_jpeg2000::j2c {

// What is left of a resource. A few bytes of header can declare tables and loops of any size. An
// image beyond its budgets is left out and the page goes on, where the limit of work would end the
// call.
class Budget {
 public:
  // A budget of work also charges the call's limit, with so much for each of its own units.
  explicit Budget(uint64_t amount, uint64_t work_per_unit = 0)
      : left_(amount), work_per_unit_(work_per_unit) {}

  Result<> spend(uint64_t count, uint64_t price = 1) {
    if (!support::product_fits(left_, count, price)) return fail(DecodeError::ImageTooLarge);
    left_ -= count * price;
    support::spend_work(count * price * work_per_unit_);
    return {};
  }

 private:
  uint64_t left_;
  uint64_t work_per_unit_;
};

}  // namespace tavorine_jpeg2000::j2c
