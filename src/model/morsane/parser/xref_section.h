// One cross-reference section: a table with its trailer, or a stream (ISO 32000-2, 7.5.4, 7.5.8).
#pragma once

#include "model/morsane/filters.h"
#include "model/morsane/xref.h"

namespace tavorine_morsane::parser {

// Higher numbers are refused, which leaves room for any number of new objects.
inline constexpr uint32_t kMaxObjectNumber = INT32_MAX;

struct XrefSection {
  Xref xref;
  Dictionary trailer;
  // How many bytes of the file it takes.
  size_t extent = 0;
};

// The section at `offset`. A stream that lists more than `max_entries` or exceeds `budget` is
// refused.
Result<XrefSection> xref_and_trailer(Bytes file, size_t offset, size_t max_entries,
                                     DecodeBudget& budget);

}  // namespace tavorine_morsane::parser
