/*
 * Walks nested values with explicit stacks and changes them in place through pointers. Two
 * functions redirect references within a document, while ObjectCopier carries values into another
 * one. There, copy works off a list of objects that have a number in the target but not yet their
 * content; translate rewrites the references in one value, and copy_of hands out the numbers and
 * extends the list.
 */
#include "edit/pdf-manip/object_graph.h"

namespace pdf_manip {
namespace {

// The pointers lead into the container itself, so it must not gain or lose elements while they are
// pending.
void push_children(Object& value, std::vector<Object*>& pending) {
  if (auto* array = value.get_if<Array>()) {
    for (Object& element : *array) pending.push_back(&element);
  } else if (auto* dict = value.dict_or_stream_dict()) {
    for (auto& entry : *dict) pending.push_back(&entry.value);
  }
}

// Visits each reference in the values.
void for_each_reference_in(std::vector<Object*> pending,
                           support::FunctionRef<void(Object&)> visit) {
  while (!pending.empty()) {
    Object& value = *pending.back();
    pending.pop_back();
    push_children(value, pending);
    if (value.is<ObjectId>()) visit(value);
  }
}

std::vector<Object*> values_of(Dictionary& dict) {
  std::vector<Object*> values;
  for (auto& entry : dict) values.push_back(&entry.value);
  return values;
}

}  // namespace

void for_each_dictionary(const Document& document,
                         support::FunctionRef<void(const Dictionary&)> visit) {
  for (const auto& [id, object] : document.objects()) {
    for_each_value(object, [&](const Object& value) {
      if (const auto* dict = value.get_if<Dictionary>()) visit(*dict);
    });
  }
}

void name_objects_directly(Document& document) {
  std::vector<ObjectId> references;
  std::vector<ObjectId> others;
  for (const auto& [id, object] : document.objects()) {
    (object.is<ObjectId>() ? references : others).push_back(id);
  }
  if (references.empty()) return;

  std::vector<Object*> values = values_of(document.trailer);
  for (const ObjectId id : others) {
    if (const auto object = document.get_object_mut(id)) values.push_back(*object);
  }
  for_each_reference_in(std::move(values), [&](Object& reference) {
    // If 5 refers to 6, and 6 to the dictionary 7, a reference to 5 or 6 now names 7.
    if (const auto named = document.lookup(reference).id()) reference = *named;
  });
  // The chains are blanked last, since the lookups above still had to follow them.
  for (const ObjectId id : references) document.set_object(id, Null());
}

void replace_references(Document& document, const std::unordered_map<ObjectId, ObjectId>& others) {
  const auto is_replaced = [&](const Object& value) {
    const auto* id = value.get_if<ObjectId>();
    return id && others.contains(*id);
  };
  std::vector<ObjectId> holders;
  // Finds the holders by reading alone, so that only objects with something to replace are then
  // opened for change.
  for (const auto& [id, object] : document.objects()) {
    bool is_holder = false;
    for_each_value(object, [&](const Object& value) { is_holder |= is_replaced(value); });
    if (is_holder) holders.push_back(id);
  }
  std::vector<Object*> values = values_of(document.trailer);
  for (const ObjectId id : holders) {
    if (const auto object = document.get_object_mut(id)) values.push_back(*object);
  }
  for_each_reference_in(std::move(values), [&](Object& reference) {
    // Each reference is replaced once: with 5 to 6 and 6 to 7 in `others`, a reference to 5
    // becomes 6, not 7.
    if (is_replaced(reference)) reference = others.at(*reference.get_if<ObjectId>());
  });
}

Object ObjectCopier::copy(Object value) {
  std::vector<Uncopied> uncopied;
  translate(value, uncopied);
  while (!uncopied.empty()) {
    const auto [id, original] = uncopied.back();
    uncopied.pop_back();
    // Translated as a copy, so the source stays as it is. The result then takes the place of the
    // null that held its number.
    Object object = *original;
    translate(object, uncopied);
    target_.set_object(id, std::move(object));
  }
  return value;
}

void ObjectCopier::translate(Object& value, std::vector<Uncopied>& found) {
  std::vector<Object*> pending = {&value};
  while (!pending.empty()) {
    Object& next = *pending.back();
    pending.pop_back();
    if (const auto* id = next.get_if<ObjectId>()) {
      // The result already belongs to the target. Going into it would take its numbers for those
      // of the source.
      next = copy_of(*id, found);
      continue;
    }
    // Adjusted before the children are pushed, because adding or removing entries could leave
    // pointers to them dangling, and while the references are still those of the source.
    if (Dictionary* dict = next.dict_or_stream_dict(); dict && adjust_) adjust_(*dict);
    push_children(next, pending);
  }
}

Object ObjectCopier::copy_of(ObjectId id, std::vector<Uncopied>& found) {
  // The entry is made before the content is copied, so objects that refer to each other in a
  // circle find the number instead of being copied again. Substituted ids are already in the map
  // and end here as well.
  const auto [copy, is_new] = copies_.try_emplace(id);
  const auto original = is_new ? source_.objects().find(id) : source_.objects().end();
  if (original != source_.objects().end()) {
    const ObjectId fresh = target_.add_object(Null());
    copy->second = fresh;
    found.push_back({fresh, &original->second});
  }
  return copy->second;
}

}  // namespace pdf_manip
