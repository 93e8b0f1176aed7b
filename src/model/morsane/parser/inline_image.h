#pragma once

#include <optional>

#include "model/morsane/parser/direct_object.h"

namespace tavorine_morsane::parser {

// An inline image (ISO 32000-2, 8.9.7), from after "BI" through "EI". Its data are copied.
std::optional<Stream> inline_image(InputSpan& input);

}  // namespace tavorine_morsane::parser
