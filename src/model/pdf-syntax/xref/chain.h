// The cross-reference data as the file states it: the sections that the last "startxref" leads to
// by way of Prev and XRefStm (ISO 32000-1, 7.5.4 to 7.5.8).
#pragma once

#include <optional>
#include <vector>

#include "model/pdf-syntax/load_error.h"
#include "model/pdf-syntax/xref/id_map.h"
#include "model/pdf-syntax/xref/section.h"

namespace pdf_syntax::xref {

// The offset that the last "startxref" of the file gives.
std::optional<uint64_t> find_startxref(support::Bytes file);

// Each section once, starting with the one that "startxref" names, as far as the chain reads.
std::vector<Section> find_sections(support::Bytes file);

struct Chain {
  IdMap map;
  // The text of the newest trailer dictionary, borrowed from the file.
  support::Bytes trailer;
};

// All or nothing: one unreadable section, or a loop, makes the chain Invalid.
LoadResult<Chain> read_chain(support::Bytes file);

}  // namespace pdf_syntax::xref
