// The read-side object model. Including this header is enough to use all of it.
#pragma once

#include <variant>

#include "model/pdf-syntax/object/array.h"
#include "model/pdf-syntax/object/dict.h"
#include "model/pdf-syntax/object/name.h"
#include "model/pdf-syntax/object/number.h"
#include "model/pdf-syntax/object/ref.h"
#include "model/pdf-syntax/object/shapes.h"
#include "model/pdf-syntax/object/stream.h"
#include "model/pdf-syntax/object/string.h"

namespace pdf_syntax {

struct Null {
  friend bool operator==(Null, Null) = default;
};

template <typename T>
concept ObjectKind = std::same_as<T, Null> || std::same_as<T, bool> || std::same_as<T, Number> ||
                     std::same_as<T, String> || std::same_as<T, Name> || std::same_as<T, Dict> ||
                     std::same_as<T, Array> || std::same_as<T, Stream>;

// Any direct object. It borrows what its value borrows, and a copy parses nothing again.
class Object {
 public:
  // Containers may be nested this deep.
  static constexpr uint16_t kMaxNestingDepth = 256;

  Object() = default;
  template <ObjectKind T>
  Object(T value) : value_(std::in_place_type<T>, std::move(value)) {}

  // A reference is not recognised here: "12 0 R" reads as 12. An unknown keyword and a malformed
  // number read as Null, so that one bad value spoils nothing around it.
  static std::optional<Object> read(Reader& reader, const ReaderContext& context);
  // Of a stream, only the dictionary is passed over.
  static bool skip(Reader& reader, bool in_content_stream = false);

  template <ObjectKind T>
  bool is() const {
    return std::holds_alternative<T>(value_);
  }
  bool is_null() const { return is<Null>(); }

  // The value in place, or null if it is of another kind. A Stream is no Dict.
  template <ObjectKind T>
  const T* get_if() const {
    return std::get_if<T>(&value_);
  }

  // The value itself, or a number as an arithmetic type.
  template <ObjectKind T>
  std::optional<T> as() const& {
    return is<T>() ? std::optional<T>(*get_if<T>()) : std::nullopt;
  }
  template <ObjectKind T>
  std::optional<T> as() && {
    return is<T>() ? std::optional<T>(std::move(*std::get_if<T>(&value_))) : std::nullopt;
  }
  template <Numeric T>
  std::optional<T> as() const& {
    return is<Number>() ? get_if<Number>()->as<T>() : std::nullopt;
  }

  template <typename Visitor>
  decltype(auto) visit(Visitor&& visitor) const {
    return std::visit(std::forward<Visitor>(visitor), value_);
  }

 private:
  std::variant<Null, bool, Number, String, Name, Dict, Array, Stream> value_;
  // Names and strings keep as many bytes inline as cost an Object nothing.
  static_assert(std::max(sizeof(Name), sizeof(String)) <= sizeof(Array));
};

using ArrayIter = RawArrayIter<Object>;

struct DictOrStream {
  Dict dict;
  std::optional<Stream> stream;
};

// For the places where PDF allows either.
std::optional<DictOrStream> dict_or_stream(const Object& object);

// Passes over one element of an array or value of a dictionary: a reference or an object.
bool skip_value(Reader& reader, bool in_content_stream);

}  // namespace pdf_syntax
