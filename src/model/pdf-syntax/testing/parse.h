#pragma once

#include <string_view>

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

// The T at the start of `text`, which it borrows. References in it resolve to nothing.
template <typename T = Object>
std::optional<T> parse_object(std::string_view text) {
  return Reader(text).read<T>(ReaderContext());
}

}  // namespace pdf_syntax
