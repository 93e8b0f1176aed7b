/*
 * Counts nodes as a merge asks for them and answers the first one over the limit with an error.
 */
#pragma once

#include <string>

#include "xfa/pdf-xfa/error.h"
#include "xfa/pdf-xfa/merger/merger.h"

namespace pdf_xfa::merger {

// Holds a merge to kMaxNodes.
class NodeCount {
 public:
  Result<> add() {
    // Node 200,000 still passes.
    if (++count_ > kMaxNodes) return too_many();
    return {};
  }

 private:
  [[gnu::cold]] static Result<> too_many() {
    return fail(XfaError::Kind::BindingFailed, "more than " + std::to_string(kMaxNodes) + " nodes");
  }

  size_t count_ = 0;
};

}  // namespace pdf_xfa::merger
