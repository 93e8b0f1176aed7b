/*
 * Keeps running totals for a merge and fails the charge that takes one past its limit. The total
 * is not rolled back, so later charges fail as well.
 */
#pragma once

#include <string>

#include "xfa/pdf-xfa/error.h"
#include "xfa/pdf-xfa/merger/merger.h"

namespace pdf_xfa::merger {

// Counts nodes and their text against the limits of a merge.
class SizeBudget {
 public:
  Result<> charge_node() {
    // Reaching the limit exactly is still allowed.
    if (++nodes_ > kMaxNodes) return exceeded(kMaxNodes, " nodes");
    return {};
  }

  Result<> charge_text(size_t bytes) {
    bytes_ += bytes;
    // The shift turns bytes into MiB for the message.
    if (bytes_ > kMaxContentBytes) return exceeded(kMaxContentBytes >> 20, " MiB of text");
    return {};
  }

 private:
  [[gnu::cold]] static Result<> exceeded(size_t limit, const char* unit) {
    return fail(XfaError::Kind::BindingFailed, "more than " + std::to_string(limit) + unit);
  }

  size_t nodes_ = 0;
  size_t bytes_ = 0;
};

}  // namespace pdf_xfa::merger
