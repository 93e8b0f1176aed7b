#pragma once

#include "api/tavorine/binding/object.h"

#include "edit/pdf-manip/text_edit/json.h"

namespace tavorine {

// Objects become dictionaries, in the same order, and arrays lists.
py::Object json_to_py(const pdf_manip::text_edit::Json& json);

}  // namespace tavorine
