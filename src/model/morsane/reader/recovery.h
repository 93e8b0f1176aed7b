#pragma once

#include "model/morsane/document.h"

namespace tavorine_morsane::reader {

// Completes a `document` whose objects were loaded from `file`. What something refers to but is not
// there (because its offset is wrong, its object stream damaged or its syntax odd) is taken from
// pdf-syntax, which finds and reads more. What is missing even there keeps its number.
//
// Fails with DocumentTooLarge if something is missing in a file with more objects than that takes.
Result<> recover_missing_objects(Document& document, const SharedBytes& file);

}  // namespace tavorine_morsane::reader
