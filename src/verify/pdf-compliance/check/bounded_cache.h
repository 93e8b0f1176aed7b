#pragma once

#include "base/support/lru_cache.h"
#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// Large values by identity, within a budget of bytes. Every check walks the document from its
// start, which would empty a plain LRU cache on each round: so the first values to arrive stay for
// good, and only a quarter of the budget turns over.
template <typename T>
class BoundedCache {
 public:
  using Value = std::shared_ptr<const T>;

  explicit BoundedCache(size_t budget) : room_(budget - budget / 4), recent_(budget / 4) {}

  // `make` gives a Value, which may be null; `cost` gives the size of a T.
  template <typename Make, typename Cost>
  Value get(Identity key, Make make, Cost cost) {
    if (const auto found = kept_.find(key); found != kept_.end()) return found->second;
    if (const Value* found = recent_.find(key)) return *found;

    Value value = make();
    const size_t size = value ? cost(*value) : 0;
    if (size > room_) return recent_.insert(key, std::move(value), size);
    room_ -= size;
    return kept_[key] = std::move(value);
  }

 private:
  size_t room_;
  std::unordered_map<Identity, Value> kept_;
  support::LruCache<Identity, Value> recent_;
};

}  // namespace pdf_compliance::check
