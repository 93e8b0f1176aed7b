/*
 * Stores a dictionary's entries in a vector, with a tree from key to position once there are more
 * than 64. Lookups by key go through position_of, which uses the tree if it exists. Keys are
 * unique and the tree must match the vector, so set and remove update both. Removal moves the last
 * entry into the gap, so the order of entries can change.
 */
#include <algorithm>
#include <map>
#include <string>

#include "base/support/work.h"
#include "model/morsane/document.h"
#include "model/morsane/object.h"

namespace tavorine_morsane {
namespace {

// Up to this size a search from the front beats an index.
constexpr size_t kMaxUnindexedSize = 64;

// Quadratic, but called for at most 64 entries, which makes 64 * 63 / 2 = 2016 comparisons.
bool has_repeated_key(std::span<const Dictionary::Entry> entries) {
  for (size_t i = 1; i < entries.size(); ++i) {
    for (size_t k = 0; k < i; ++k) {
      if (entries[k].key == entries[i].key) return true;
    }
  }
  return false;
}

}  // namespace

// A tree rather than a hash table, since the keys are a file's to choose.
struct Dictionary::Index : std::map<std::string, size_t, std::less<>> {};

void Dictionary::IndexDeleter::operator()(Index* index) const { delete index; }

Dictionary::Dictionary(std::initializer_list<Entry> entries) {
  reserve(entries.size());
  for (const auto& [key, value] : entries) set(key, value);
}

Dictionary::Dictionary(const Dictionary& other)
    : entries_(other.entries_), index_(other.index_ ? new Index(*other.index_) : nullptr) {
  const size_t copies_per_key = index_ ? 4 : 1;  // the index has another, with a node of the tree
  for (const Entry& entry : entries_) {
    support::spend_memory(copies_per_key * (sizeof entry.key + entry.key.size()));
  }
}

// The copy is finished before the old entries are touched, so an exception while copying leaves
// them in place.
Dictionary& Dictionary::operator=(const Dictionary& other) { return *this = Dictionary(other); }

Dictionary& Dictionary::operator=(Dictionary&& other) noexcept {
  // `other` may lie inside one of the entries that are replaced.
  Dictionary taken(std::move(other));
  entries_.swap(taken.entries_);
  index_.swap(taken.index_);
  return *this;
}

Dictionary Dictionary::from_entries(std::vector<Entry> entries) {
  Dictionary dict;
  // Unique entries are taken over as they stand. Otherwise set merges repeated keys, the last
  // value at the first position: a=1, b=2, a=3 becomes a=3, b=2.
  if (entries.size() <= kMaxUnindexedSize && !has_repeated_key(entries)) {
    dict.entries_ = std::move(entries);
  } else {
    dict.reserve(entries.size());
    for (auto& [key, value] : entries) dict.set(key, std::move(value));
  }
  return dict;
}

// Gives size() for a key that is absent, by either way of searching.
size_t Dictionary::position_of(std::string_view key) const {
  if (index_) {
    const auto found = index_->find(key);
    return found != index_->end() ? found->second : size();
  }
  return std::ranges::find_if(entries_, [&](const Entry& entry) { return entry.key == key; }) -
         entries_.begin();
}

void Dictionary::build_index() {
  std::unique_ptr<Index, IndexDeleter> index(new Index);
  for (size_t i = 0; i < size(); ++i) index->emplace(entries_[i].key.view(), i);
  // Assigned when complete, so an exception halfway leaves no partial index that would hide keys.
  index_ = std::move(index);
}

const Object* Dictionary::find(std::string_view key) const {
  const size_t position = position_of(key);
  return position < size() ? &entries_[position].value : nullptr;
}

std::optional<std::string_view> Dictionary::name(std::string_view key) const {
  if (const auto* value = find<Name>(key)) return value->view();
  return std::nullopt;
}

std::optional<int64_t> Dictionary::integer(std::string_view key) const {
  if (const auto* value = find<int64_t>(key)) return *value;
  return std::nullopt;
}

std::optional<ObjectId> Dictionary::reference(std::string_view key) const {
  if (const auto* value = find<ObjectId>(key)) return *value;
  return std::nullopt;
}

Result<const Object*> Dictionary::get(std::string_view key) const {
  if (const Object* value = find(key)) return value;
  return fail(Error(Error::DictKey, key));
}

Result<Object*> Dictionary::get_mut(std::string_view key) {
  TRY_ASSIGN(const Object* value, get(key));
  return const_cast<Object*>(value);
}

Result<const Object*> Dictionary::get_deref(std::string_view key, const Document& document) const {
  TRY_ASSIGN(const Object* value, get(key));
  TRY_ASSIGN(const auto found, document.dereference(*value));
  return found.object;
}

Object& Dictionary::set(std::string_view key, Object value) {
  if (Object* existing = find(key)) return *existing = std::move(value);
  Entry& entry = entries_.emplace_back(Name(key), std::move(value));
  // The entry is already in the vector, so its position is size() - 1; the 65th entry builds the
  // tree, itself included.
  if (index_) {
    index_->emplace(entry.key.view(), size() - 1);
  } else if (size() > kMaxUnindexedSize) {
    build_index();
  }
  return entry.value;
}

std::optional<Object> Dictionary::remove(std::string_view key) {
  const size_t position = position_of(key);
  if (position == size()) return std::nullopt;
  if (index_) {
    // The last entry is about to move into the gap. Its position is updated before the erase,
    // because it may be the removed key itself and would then no longer be found. Removing the
    // first of three sets the third's position from 2 to 0.
    index_->find(entries_.back().key.view())->second = position;
    index_->erase(index_->find(key));
  }
  std::optional<Object> value = std::move(entries_[position].value);
  if (position + 1 < size()) entries_[position] = std::move(entries_.back());
  entries_.pop_back();
  return value;
}

void Dictionary::reserve(size_t count) { entries_.reserve(count); }

Result<std::string_view> Dictionary::get_type() const {
  if (const auto type = name("Type")) return *type;
  TRY(get("Linearized"));
  return "Linearized";
}

// Order does not matter. With unique keys and equal sizes, finding a's entries in b is enough.
bool operator==(const Dictionary& a, const Dictionary& b) {
  return a.size() == b.size() && std::ranges::all_of(a, [&](const Dictionary::Entry& entry) {
           const Object* other = b.find(entry.key);
           return other && *other == entry.value;
         });
}

}  // namespace tavorine_morsane
