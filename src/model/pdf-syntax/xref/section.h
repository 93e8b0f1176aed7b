#pragma once

#include <optional>

#include "base/support/bytes.h"
#include "model/pdf-syntax/load_error.h"
#include "model/pdf-syntax/xref/id_map.h"

namespace pdf_syntax::xref {

// One cross-reference table with its trailer, or one cross-reference stream. Borrows the file.
struct Section {
  enum class Kind { Table, Stream };

  // Reads the trailer but none of the entries. White space and comments may come first.
  static std::optional<Section> read(support::Bytes file, uint64_t offset);

  Kind kind = Kind::Table;
  // Where the keyword "xref" or the stream's object header starts.
  size_t offset = 0;
  // The text of the trailer or stream dictionary, from "<<" through ">>".
  support::Bytes trailer;
  // The trailer's Prev and XRefStm, which need not lie inside the file.
  std::optional<uint64_t> previous;
  std::optional<uint64_t> hybrid_stream;
};

// A hybrid table marks as free the objects that its stream supplies, so its two kinds of entries
// are entered apart: the free ones before the stream's, the others after them.
enum class EntrySelection { All, Free, InUse };

// Writes the section's entries over those in `map`. Stops with TooLarge as soon as the map is. A
// stream takes its decoded size out of `stream_budget`, and is Invalid if that does not cover it.
LoadResult<> enter_entries(support::Bytes file, const Section& section, EntrySelection selection,
                           IdMap& map, uint32_t& stream_budget);

}  // namespace pdf_syntax::xref
