/*
 * Keeps a stack of former states, one pushed ahead of each change while a transaction is open, and
 * pops it to bring the objects back. An object copied whole once needs no second copy within the
 * same transaction, which `whole_` tracks by position in the stack.
 */
#include "model/morsane/journal.h"

#include "model/morsane/references.h"

namespace tavorine_morsane {

// `whole_` is not cleaned when entries are popped, so a position found there may be past the end
// or taken over by a later entry. One below `start_` belongs to an outer transaction and does not
// count, since undoing the inner one stops before it.
bool Journal::is_covered(ObjectId id) const {
  const auto found = whole_.find(id);
  if (found == whole_.end() || found->second < start_ || found->second >= entries_.size()) {
    return false;
  }
  const Entry& entry = entries_[found->second];
  return entry.id == id && !std::holds_alternative<Appended>(entry.former);
}

void Journal::write(Entry entry) {
  entries_.push_back(std::move(entry));
  whole_.insert_or_assign(entries_.back().id, entries_.size() - 1);
}

void Journal::before_adding(const Objects& objects, ObjectId id) {
  if (!is_open_) return;
  if (objects.contains(id)) return before_changing(objects, id);
  write({id, Added()});
}

void Journal::before_changing(const Objects& objects, ObjectId id) {
  if (!is_open_ || is_covered(id)) return;
  const Object& object = objects.at(id);
  // These references are gathered for `released_`, which undo_to does not roll back.
  for_each_value(object, [&](const Object& value) {
    if (const auto* reference = value.get_if<ObjectId>()) released_.insert(*reference);
  });
  write({id, object});
}

void Journal::before_appending(ObjectId id, std::string_view key, size_t size) {
  // This bypasses `whole_`, because a size alone cannot restore the object: a later
  // before_changing must still copy it.
  if (is_open_) entries_.push_back({id, Appended{std::string(key), size}});
}

void Journal::remove(Objects& objects, Objects::iterator object) {
  // The entry is pushed with an empty node while the object is still in the map. If pushing
  // throws, nothing has been taken out; inserting an empty node does nothing.
  if (is_open_) write({object->first, Removed()});
  Removed removed = objects.extract(object);
  if (is_open_) entries_.back().former = std::move(removed);
}

// The newest change goes first, so that each finds the document as it left it.
void Journal::undo_to(size_t size, Objects& objects) noexcept {
  for (; entries_.size() > size; entries_.pop_back()) {
    auto& [id, former] = entries_.back();
    if (auto* removed = std::get_if<Removed>(&former)) {
      objects.insert(std::move(*removed));
      continue;
    }
    const auto found = objects.find(id);
    if (found == objects.end()) continue;  // its addition failed
    Object& object = found->second;
    if (auto* whole = std::get_if<Object>(&former)) {
      object = std::move(*whole);
    } else if (const auto* appended = std::get_if<Appended>(&former)) {
      auto* array = appended->key.empty()
                        ? object.get_if<Array>()
                        : object.dict_or_stream_dict()->find<Array>(appended->key);
      // An array of 3 that grew to 5 is cut back to its first 3 elements.
      array->resize(appended->former_size);
    } else {
      objects.erase(found);
    }
  }
}

}  // namespace tavorine_morsane
