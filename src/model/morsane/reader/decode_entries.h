#pragma once

#include "model/morsane/document.h"

namespace tavorine_morsane::reader {

// A Stream cannot follow references. This replaces those in the entries that decoding reads by
// their values: /Filter, /DecodeParms, and /N and /First of an object stream. References to streams
// stay, and so does an entry far larger than any real one.
void inline_decode_entries(const Document& document, Dictionary& stream_dict, bool is_container);

}  // namespace tavorine_morsane::reader
