// The frame of a file: its header, its tail and the chain of its cross-reference sections.
#pragma once

#include "model/morsane/document.h"

namespace tavorine_morsane::reader {

// A document that has everything but its objects. `file` starts at "%PDF-".
Result<Document> read_structure(Bytes file);

}  // namespace tavorine_morsane::reader
