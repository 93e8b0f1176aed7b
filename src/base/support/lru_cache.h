#pragma once

#include <cstddef>
#include <list>
#include <unordered_map>
#include <utility>

namespace support {

// A map that forgets its least recently used entries to stay within a budget, usually of bytes.
// Not thread-safe.
template <typename Key, typename Value, typename Hash = std::hash<Key>>
class LruCache {
 public:
  explicit LruCache(size_t budget) : budget_(budget) {}
  LruCache(LruCache&&) noexcept = default;
  LruCache& operator=(LruCache&&) noexcept = default;

  // The pointer holds until the next `insert`.
  Value* find(const Key& key) {
    const auto found = index_.find(key);
    if (found == index_.end()) return nullptr;
    entries_.splice(entries_.begin(), entries_, found->second);
    return &found->second->value;
  }

  // The newest entry always stays, even if it alone is over the budget.
  Value& insert(const Key& key, Value value, size_t cost) {
    if (const auto old = index_.find(key); old != index_.end()) erase(old->second);
    while (!entries_.empty() && total_ + cost > budget_) erase(std::prev(entries_.end()));
    entries_.push_front({key, std::move(value), cost});
    total_ += cost;
    index_.emplace(key, entries_.begin());
    return entries_.front().value;
  }

  // Says that the entry last found or inserted has grown, which it survives.
  void add_cost(size_t cost) {
    entries_.front().cost += cost;
    total_ += cost;
    while (entries_.size() > 1 && total_ > budget_) erase(std::prev(entries_.end()));
  }

  size_t size() const { return entries_.size(); }
  size_t total_cost() const { return total_; }

 private:
  struct Entry {
    Key key;
    Value value;
    size_t cost;
  };
  using Position = typename std::list<Entry>::iterator;

  void erase(Position entry) {
    total_ -= entry->cost;
    index_.erase(entry->key);
    entries_.erase(entry);
  }

  size_t budget_;
  size_t total_ = 0;
  std::list<Entry> entries_;  // most recently used first
  std::unordered_map<Key, Position, Hash> index_;
};

}  // namespace support
