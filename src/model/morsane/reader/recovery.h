#pragma once

#include <string_view>

#include "model/morsane/document.h"

namespace tavorine_morsane::reader {

// Completes a `document` whose objects were loaded from `file`. What something refers to but is not
// there (because its offset is wrong, its object stream damaged or its syntax odd) is taken from
// pdf-syntax, which finds and reads more. What is missing even there keeps its number.
//
// Fails with ObjectNotFound if the file may hold an object but pdf-syntax cannot open it.
Result<> recover_missing_objects(Document& document, const SharedBytes& file,
                                 std::string_view password);

}  // namespace tavorine_morsane::reader
