// Values as text for log records and messages. Nothing is resolved.
#pragma once

#include <string>

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

std::string debug_text(ObjectIdentifier id);
std::string debug_text(ObjRef ref);
// In double quotes if it is valid UTF-8, and otherwise the list of its bytes.
std::string debug_text(const Name& name);
std::string debug_text(const Array& array);
std::string debug_text(const Dict& dict);
std::string debug_text(const Stream& stream);
std::string debug_text(const Object& object);

template <typename T>
std::string debug_text(const MaybeRef<T>& value) {
  return value.is_ref() ? debug_text(*value.ref()) : debug_text(*value.direct());
}

}  // namespace pdf_syntax
