/*
 * Walks nested values with a stack of pointers on the heap, so deep nesting cannot exhaust the
 * call stack. `drain` does the work within objects, and `follow` builds on it to go from
 * references into the objects they name. The pointers lead into the document, which must not
 * change during a walk.
 */
#include "model/morsane/references.h"

#include <algorithm>

namespace tavorine_morsane {
namespace {

using Pending = std::vector<const Object*>;

// Must name every kind that `drain` opens, or the contents of the others are skipped.
bool holds_values(const Object& object) {
  const ObjectKind kind = object.kind();
  return kind == ObjectKind::Array || kind == ObjectKind::Dictionary || kind == ObjectKind::Stream;
}

// The order is not that of the text: [[1] 2] gives the outer array, 2, the inner array, then 1.
template <typename Visit>
void drain(Pending& pending, Visit visit) {
  // Most values hold no others, and need not wait.
  const auto visit_or_wait = [&](const Object& value) {
    if (holds_values(value)) {
      pending.push_back(&value);
    } else {
      visit(value);
    }
  };
  while (!pending.empty()) {
    const Object& value = *pending.back();
    // Comes before the visit, which may itself push onto `pending`.
    pending.pop_back();
    visit(value);
    if (const auto* array = value.get_if<Array>()) {
      for (const Object& element : *array) visit_or_wait(element);
    } else if (const auto* dict = value.dict_or_stream_dict()) {
      for (const auto& entry : *dict) visit_or_wait(entry.value);
    }
  }
}

// Walks on into each existing object for which `enter` is true, which it must be only once.
template <typename Enter>
void follow(const Document& document, Pending pending, Enter enter) {
  // Pushes onto the stack being drained, so the same loop goes on into the new object. An `enter`
  // that accepts an id once ends cycles.
  drain(pending, [&](const Object& value) {
    const auto* id = value.get_if<ObjectId>();
    if (!id) return;
    const auto found = document.objects().find(*id);
    if (found != document.objects().end() && enter(*id)) pending.push_back(&found->second);
  });
}

}  // namespace

void for_each_value(const Object& root, support::FunctionRef<void(const Object&)> visit) {
  Pending pending = {&root};
  drain(pending, visit);
}

void for_each_reference(const Document& document, support::FunctionRef<void(ObjectId)> visit) {
  Pending pending;
  const auto visit_references = [&](const Object& root) {
    pending.push_back(&root);
    drain(pending, [&](const Object& value) {
      if (const auto* id = value.get_if<ObjectId>()) visit(*id);
    });
  };
  for (const auto& entry : document.trailer) visit_references(entry.value);
  for (const auto& [id, object] : document.objects()) visit_references(object);
}

std::unordered_set<ObjectId> reachable_objects(const Document& document) {
  std::unordered_set<ObjectId> reached;
  Pending pending;
  for (const auto& entry : document.trailer) pending.push_back(&entry.value);
  follow(document, std::move(pending), [&](ObjectId id) { return reached.insert(id).second; });
  return reached;
}

std::unordered_set<ObjectId> loose_objects(const Document& document) {
  std::unordered_set<ObjectId> loose;
  const auto& released = document.journal.released();
  if (released.empty()) return loose;
  const auto reachable = reachable_objects(document);
  const Object references(Array(released.begin(), released.end()));
  // Stops at reachable objects, since all they lead to is reachable too.
  follow(document, {&references},
         [&](ObjectId id) { return !reachable.contains(id) && loose.insert(id).second; });
  return loose;
}

}  // namespace tavorine_morsane
