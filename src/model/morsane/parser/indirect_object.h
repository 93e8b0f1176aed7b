// Indirect objects at an offset of a file (ISO 32000-2, 7.3.8 and 7.3.10).
#pragma once

#include <optional>

#include "model/morsane/parser/direct_object.h"

namespace tavorine_morsane::parser {

struct IndirectObject {
  ObjectId id;
  // Of a stream only the dictionary: its /Length may lie in an object that is yet to be read.
  Object value;
  // Where a stream's data start.
  std::optional<size_t> start_position;
  // Whether "endobj" or "stream" follows the value. Neither is required.
  bool is_terminated = false;
};

// Skips leading space. `scratch` is as for `direct_object`.
std::optional<IndirectObject> indirect_object(InputSpan& input, Array& scratch);

// The `length` bytes at `start`, provided that "endstream" follows them.
std::optional<Bytes> declared_stream_data(Bytes file, size_t start, std::optional<int64_t> length);

// For a stream whose length is wrong or unknown: the bytes from `start` to the line end before
// "endstream", or failing that before "endobj". `file` ends where the search must.
std::optional<Bytes> search_stream_data(Bytes file, size_t start);

}  // namespace tavorine_morsane::parser
