// Values as pdf-syntax reads them, which tolerates more than this model's own grammar.
#pragma once

#include "model/morsane/object.h"
#include "model/pdf-syntax/object/object.h"

namespace tavorine_morsane::parser {

// A stream gives its dictionary alone.
Object adopt(const pdf_syntax::Object& value);
Dictionary adopt(const pdf_syntax::Dict& dict);

// The dictionary or array that starts here.
std::optional<Object> tolerant_container(pdf_syntax::Reader& input);

}  // namespace tavorine_morsane::parser
