/*
 * Holds a document's objects by identifier, follows references between them and hands out objects
 * for change. Reads go through find_object and dereference. The methods that give mutable access
 * find the object the same way and then pass to_change, which tells the journal before the caller
 * can write. A new method that changes objects_ must keep that order. The highest number, max_id,
 * grows with stored objects and is not lowered when they are removed.
 */
#include "model/morsane/document.h"

#include <algorithm>

#include "model/morsane/references.h"

namespace tavorine_morsane {
namespace {

constexpr int kMaxLookups = 128;

Result<ObjectId> reference_of_trailer(const Document& document, std::string_view key) {
  TRY_ASSIGN(const Object* value, document.trailer.get(key));
  return value->as_reference();
}

Result<const Dictionary*> dictionary_of_trailer(const Document& document, std::string_view key) {
  TRY_ASSIGN(const ObjectId id, reference_of_trailer(document, key));
  return document.get_dictionary(id);
}

}  // namespace

// Starts without objects but keeps counting from max_id, so that with 40 in use the first new
// object is 41 and replaces none of the old ones.
Document Document::new_from_prev(const Document& previous) {
  Document update;
  update.trailer = previous.trailer;
  update.trailer.set("Prev", previous.xref_start);
  update.reference_table.kind = previous.reference_table.kind;
  update.max_id = previous.max_id;
  return update;
}

ObjectId Document::add_object(Object object) {
  const ObjectId id{max_id + 1};
  set_object(id, std::move(object));
  return id;
}

void Document::set_object(ObjectId id, Object object) {
  journal.before_adding(objects_, id);
  max_id = std::max(max_id, id.number);
  objects_.insert_or_assign(objects_.end(), id, std::move(object));
}

Lookup Document::lookup(ObjectId id) const {
  // The lookup keeps what the reference leads to, never the reference.
  const Object reference(id);
  return {*this, &reference};
}

Result<Document::Dereferenced> Document::dereference(const Object& object) const {
  Dereferenced reached{.object = &object};
  // Up to 128 references are followed, so a cycle ends in ReferenceLimit. A direct object is
  // returned at once, without an id.
  for (int lookups = 0; const auto* id = reached.object->get_if<ObjectId>(); ++lookups) {
    const auto found = objects_.find(*id);
    if (found == objects_.end()) return fail(Error(Error::ObjectNotFound, *id));
    if (lookups == kMaxLookups) return fail(Error::ReferenceLimit);
    reached = {*id, &found->second};
  }
  return reached;
}

Result<Document::Dereferenced> Document::find_object(ObjectId id) const {
  const auto stored = objects_.find(id);
  if (stored == objects_.end()) return fail(Error(Error::ObjectNotFound, id));
  TRY_ASSIGN(const Dereferenced reached, dereference(stored->second));
  // If object 5 holds a reference to 7, the result carries 7, and a change is then journaled for 7
  // and not 5.
  return Dereferenced{reached.id.value_or(id), reached.object};
}

Result<const Object*> Document::get_object(ObjectId id) const {
  TRY_ASSIGN(const Dereferenced found, find_object(id));
  return found.object;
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

Object& Document::to_change(const Dereferenced& found) {
  if (found.id) journal.before_changing(objects_, *found.id);
  return const_cast<Object&>(*found.object);
}

Dictionary& Document::to_change(const Lookup& found) {
  // What lies in no object lies in the trailer, which a transaction keeps as a whole.
  if (found.holder()) journal.before_changing(objects_, *found.holder());
  return const_cast<Dictionary&>(*found.dict());
}

void Document::remove_unreachable_objects() {
  const auto reachable = reachable_objects(*this);
  for (auto next = objects_.begin(); next != objects_.end();) {
    // The iterator moves on first, since removal invalidates the one at the object.
    const auto object = next++;
    if (!reachable.contains(object->first)) journal.remove(objects_, object);
  }
}

Result<Object*> Document::get_object_mut(ObjectId id) {
  TRY_ASSIGN(const Dereferenced found, find_object(id));
  return &to_change(found);
}

Result<Dictionary*> Document::get_dictionary_mut(ObjectId id) {
  // The type is checked before the journal hears of a change, so a call that fails here records
  // none.
  TRY(get_dictionary(id));
  TRY_ASSIGN(Object* const object, get_object_mut(id));
  return object->as_dict();
}

Result<Stream*> Document::get_stream_mut(ObjectId id) {
  TRY(get_stream(id));
  TRY_ASSIGN(Object* const object, get_object_mut(id));
  return object->as_stream();
}

Result<Dictionary*> Document::catalog_mut() {
  TRY_ASSIGN(const ObjectId id, reference_of_trailer(*this, "Root"));
  return get_dictionary_mut(id);
}

Result<> Document::append(ObjectId holder, std::string_view key, Object value) {
  const Lookup owner = lookup(holder);
  const Lookup entry = owner[key];
  if (const Array* array = entry.array()) {
    // An array that is an object of its own is named by its id and an empty key, a direct one by
    // its holder and key. The journal gets the old size and not the elements, so the cost does not
    // grow with the array.
    journal.before_appending(entry.id().value_or(*owner.id()), entry.id() ? "" : key,
                             array->size());
    const_cast<Array*>(array)->push_back(std::move(value));
    return {};
  }
  // Whatever else the entry held is replaced by an array of this one value.
  TRY_ASSIGN(Dictionary* const dict, get_dictionary_mut(holder));
  dict->set(key, Array{std::move(value)});
  return {};
}

}  // namespace tavorine_morsane
