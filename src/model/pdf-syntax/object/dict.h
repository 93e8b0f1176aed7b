#pragma once

#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "model/pdf-syntax/object/name.h"
#include "model/pdf-syntax/object/number.h"
#include "model/pdf-syntax/object/ref.h"

namespace pdf_syntax {

class Object;

// A dictionary. Reading it only notes where each value lies; a value is parsed whenever it is asked
// for, as the type asked for, so keep what you need twice. Of equal keys the last counts.
//
// It borrows the bytes it was read from, and must not outlive them or its document. Immutable,
// cheap to copy, and safe to use from any thread.
class Dict {
 public:
  // The empty dictionary, which costs nothing.
  Dict() = default;

  // Stray objects between the entries are passed over; a key without a value spoils the whole.
  static std::optional<Dict> read(Reader& reader, const ReaderContext& context);
  // The entries of an inline image: from after "BI" through "ID".
  static std::optional<Dict> read_inline_image(Reader& reader, const ReaderContext& context);
  static bool skip(Reader& reader, bool in_content_stream = false);

  // The value as a T, with a reference resolved. Nothing if it is absent, unreadable or no T. A
  // reference to a stream also reads as a Dict.
  //
  // A value remembers the indirect objects by which it was reached, and a reference to one of them
  // gives nothing. So every recursive walk ends, but a back link (Parent, P) is refused too, and a
  // Next list is cut after some 510 items. To follow those, use `get_ref`, `XRef::get` and a
  // visited set of your own.
  template <typename T = Object>
  std::optional<T> get(std::string_view key) const {
    Value value = find(key);
    if (!value.context) return std::nullopt;
    return read_resolved<T>(value.reader, *value.context);
  }
  // The value as it is written.
  template <typename T = Object>
  std::optional<MaybeRef<T>> get_raw(std::string_view key) const {
    Value value = find(key);
    if (!value.context) return std::nullopt;
    return MaybeRef<T>::read(value.reader, *value.context);
  }
  // Nothing unless the value is written as a reference.
  std::optional<ObjRef> get_ref(std::string_view key) const;
  // Also true when the value is null or unreadable.
  bool contains_key(std::string_view key) const { return find(key).context != nullptr; }

  // The number of distinct keys.
  size_t size() const;
  bool empty() const { return size() == 0; }
  // In file order.
  std::vector<Name> keys() const;
  // In ascending byte order of the keys, without the entries whose value is unreadable.
  std::vector<std::pair<Name, MaybeRef<Object>>> entries() const;

  // With the delimiters.
  Bytes raw_text() const;
  const ReaderContext& context() const;
  // The indirect object that this dictionary is, or lies in.
  std::optional<ObjectIdentifier> obj_id() const { return context().current_object(); }
  // Whether it is that object itself (or its stream dictionary), and not nested in it.
  bool is_indirect_object() const { return context().is_object_start(raw_text().data()); }

 private:
  class Repr;
  struct Value {
    Reader reader;
    const ReaderContext* context = nullptr;  // null if the key is absent
  };

  static std::optional<Dict> read_inner(Reader& reader, const ReaderContext& context,
                                        std::string_view opening, std::string_view closing);
  Value find(std::string_view key) const;

  std::shared_ptr<const Repr> repr_;
};

}  // namespace pdf_syntax
