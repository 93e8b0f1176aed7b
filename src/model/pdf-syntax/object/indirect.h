#pragma once

#include "model/pdf-syntax/reader.h"

namespace pdf_syntax {

// Reads "12 0 obj", a value and an optional "endobj". `read_value` gets a context whose chain ends
// with this object (see ReaderContext::enter). Returns the identifier in the header.
std::optional<ObjectIdentifier> read_indirect_object(Reader& reader, const ReaderContext& context,
                                                     ValueReader read_value);

// Passes over the same, whatever the value. Of a stream, only the dictionary is passed over.
bool skip_indirect_object(Reader& reader);

template <typename T>
struct IndirectObject {
  ObjectIdentifier id;
  T value;

  static std::optional<IndirectObject> read(Reader& reader, const ReaderContext& context) {
    std::optional<T> value;
    const auto id = read_indirect_object(reader, context, [&](Reader& at, const ReaderContext& in) {
      value = Readable<T>::read(at, in);
      return value.has_value();
    });
    if (!id) return std::nullopt;
    return IndirectObject{*id, *std::move(value)};
  }
  static bool skip(Reader& reader, bool /*in_content_stream*/ = false) {
    return skip_indirect_object(reader);
  }
};

}  // namespace pdf_syntax
