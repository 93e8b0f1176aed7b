#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string_view>  // the lightest header that declares std::hash

namespace pdf_syntax {

class Reader;
class ReaderContext;

// The identity of an indirect object. It is read from the object's header, "12 0 obj".
struct ObjectIdentifier {
  int32_t obj_number = 0;
  int32_t gen_number = 0;

  static std::optional<ObjectIdentifier> read(Reader& reader, const ReaderContext& context);
  static bool skip(Reader& reader, bool in_content_stream = false);

  friend auto operator<=>(const ObjectIdentifier&, const ObjectIdentifier&) = default;
};

}  // namespace pdf_syntax

template <>
struct std::hash<pdf_syntax::ObjectIdentifier> {
  size_t operator()(pdf_syntax::ObjectIdentifier id) const noexcept {
    return size_t{static_cast<uint32_t>(id.gen_number)} << 32 |
           static_cast<uint32_t>(id.obj_number);
  }
};
