// Object streams (ISO 32000-2, 7.5.7).
#pragma once

#include <vector>

#include "base/support/functional.h"
#include "model/morsane/filters.h"

namespace tavorine_morsane::parser {

struct ObjectStreamMember {
  uint32_t number = 0;
  Object value;
};

// The members whose numbers `is_wanted` accepts, in the order of the stream's table. A number that
// is listed twice comes twice, and the later one counts. Unreadable members are left out. /N and
// /First must be direct. Fails with StreamTooLarge once `budget` is exceeded.
Result<std::vector<ObjectStreamMember>> expand_object_stream(
    const Stream& stream, DecodeBudget& budget,
    support::FunctionRef<bool(uint32_t number)> is_wanted);

}  // namespace tavorine_morsane::parser
