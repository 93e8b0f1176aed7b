#include "model/morsane/document.h"

namespace tavorine_morsane {
namespace {

constexpr int kMaxLookups = 128;

// For the changeable twin of a constant accessor.
template <typename T>
Result<T*> unconst(Result<const T*> found) {
  TRY_ASSIGN(const T* value, std::move(found));
  return const_cast<T*>(value);
}

Result<const Dictionary*> dictionary_of_trailer(const Document& document, std::string_view key) {
  TRY_ASSIGN(const Object* value, document.trailer.get(key));
  TRY_ASSIGN(const ObjectId id, value->as_reference());
  return document.get_dictionary(id);
}

}  // namespace

Document Document::new_from_prev(const Document& previous) {
  Document update;
  update.trailer = previous.trailer;
  update.trailer.set("Prev", previous.xref_start);
  update.reference_table.kind = previous.reference_table.kind;
  update.max_id = previous.max_id;
  return update;
}

ObjectId Document::add_object(Object object) {
  const ObjectId id{++max_id};
  objects.insert_or_assign(objects.end(), id, std::move(object));
  return id;
}

Lookup Document::lookup(ObjectId id) const {
  // The lookup keeps what the reference leads to, never the reference.
  const Object reference(id);
  return {*this, &reference};
}

Result<Document::Dereferenced> Document::dereference(const Object& object) const {
  Dereferenced reached{.object = &object};
  for (int lookups = 0; const auto* id = reached.object->get_if<ObjectId>(); ++lookups) {
    const auto found = objects.find(*id);
    if (found == objects.end()) return fail(Error(Error::ObjectNotFound, *id));
    if (lookups == kMaxLookups) return fail(Error::ReferenceLimit);
    reached = {*id, &found->second};
  }
  return reached;
}

Result<const Object*> Document::get_object(ObjectId id) const {
  const auto stored = objects.find(id);
  if (stored == objects.end()) return fail(Error(Error::ObjectNotFound, id));
  TRY_ASSIGN(const Dereferenced reached, dereference(stored->second));
  return reached.object;
}

Result<const Dictionary*> Document::get_dictionary(ObjectId id) const {
  TRY_ASSIGN(const Object* object, get_object(id));
  return object->as_dict();
}

Result<const Stream*> Document::get_stream(ObjectId id) const {
  TRY_ASSIGN(const Object* object, get_object(id));
  return object->as_stream();
}

Result<const Dictionary*> Document::catalog() const { return dictionary_of_trailer(*this, "Root"); }

Result<const Dictionary*> Document::get_encrypted() const {
  return dictionary_of_trailer(*this, "Encrypt");
}

Result<Object*> Document::get_object_mut(ObjectId id) { return unconst(get_object(id)); }
Result<Dictionary*> Document::get_dictionary_mut(ObjectId id) {
  return unconst(get_dictionary(id));
}
Result<Stream*> Document::get_stream_mut(ObjectId id) { return unconst(get_stream(id)); }
Result<Dictionary*> Document::catalog_mut() { return unconst(catalog()); }

}  // namespace tavorine_morsane
