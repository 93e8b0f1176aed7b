// Indirect references. They are no kind of Object: dictionaries and arrays resolve them on access,
// or hand them out as written.
#pragma once

#include <variant>

#include "model/pdf-syntax/reader.h"

namespace pdf_syntax {

// "12 0 R"
struct ObjRef {
  int32_t obj_number = 0;
  int32_t gen_number = 0;

  // Both leave the reader where it was when they fail.
  static std::optional<ObjRef> read(Reader& reader, const ReaderContext& context);
  static bool skip(Reader& reader, bool in_content_stream = false);

  ObjectIdentifier id() const { return {obj_number, gen_number}; }
  operator ObjectIdentifier() const { return id(); }

  friend auto operator<=>(const ObjRef&, const ObjRef&) = default;
};

// Whether the reader of T looks for references on its own.
template <typename T>
inline constexpr bool kResolvesItself = false;

// The T that is written here, or that a reference here names. A reference is consumed whether or
// not it resolves; a direct value that is no T is not.
template <typename T>
std::optional<T> read_resolved(Reader& reader, const ReaderContext& context) {
  if constexpr (!kResolvesItself<T>) {
    if (const auto ref = ObjRef::read(reader, context)) return context.resolve<T>(*ref);
  }
  return reader.read<T>(context);
}

// A value as it is written: a reference, or a direct T.
template <typename T>
class MaybeRef {
 public:
  MaybeRef(ObjRef ref) : value_(ref) {}
  MaybeRef(T direct) : value_(std::move(direct)) {}

  static std::optional<MaybeRef> read(Reader& reader, const ReaderContext& context) {
    if (const auto ref = ObjRef::read(reader, context)) return MaybeRef(*ref);
    if (auto direct = reader.read<T>(context)) return MaybeRef(*std::move(direct));
    return std::nullopt;
  }

  // Exactly one of these two is there.
  std::optional<ObjRef> ref() const {
    return is_ref() ? std::optional(std::get<ObjRef>(value_)) : std::nullopt;
  }
  const T* direct() const { return std::get_if<T>(&value_); }
  bool is_ref() const { return direct() == nullptr; }

  // Pass the context of the dictionary or array that held the value.
  std::optional<T> resolve(const ReaderContext& context) const {
    return is_ref() ? context.resolve<T>(*ref()) : std::optional(*direct());
  }

 private:
  std::variant<ObjRef, T> value_;
};

}  // namespace pdf_syntax

template <>
struct std::hash<pdf_syntax::ObjRef> : std::hash<pdf_syntax::ObjectIdentifier> {};
