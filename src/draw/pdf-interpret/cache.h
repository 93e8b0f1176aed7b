#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "base/support/functional.h"
#include "base/support/hash.h"
#include "base/support/lru_cache.h"
#include "draw/pdf-interpret/warning.h"

namespace pdf_syntax {
class Dict;
class Object;
class Resources;
class Stream;
}  // namespace pdf_syntax

namespace pdf_interpret {

using CacheKey = support::Hash128;

// Within one document, equal keys mean equal objects. Dictionaries and arrays are known by their
// source text, an indirect stream by its object number, an inline image by its text and data.
CacheKey cache_key(const pdf_syntax::Dict& dict);
CacheKey cache_key(const pdf_syntax::Stream& stream);
CacheKey cache_key(const pdf_syntax::Object& object);
// Equal only if every name stands for the same in both. To be part of the key of whatever is drawn
// from content that inherits them.
CacheKey cache_key(const pdf_syntax::Resources& resources);

// What has been built from the objects of one document, kept from page to page. Safe to call from
// any thread.
//
// Values are immutable and shared; null stands for a failure, which is remembered as well. Each
// type has keys of its own. No lock is held while a value is made, so `make` may use the cache,
// and two threads may both make the same value. A value must not own the cache, nor point into a
// decoded content stream.
class Cache {
 public:
  // Each store forgets its least recently used values to stay within a budget of its own.
  enum class Store : uint8_t { Objects, Images, Fonts, Content };

  // For small values: `make()` returns a shared_ptr<const T>.
  template <typename T, typename Make>
  std::shared_ptr<const T> get_or_insert_with(CacheKey key, Make&& make) {
    return get_or_insert<T>(Store::Objects, key, ignore_warning,
                            [&](const WarningSink&) { return make(); });
  }

  // `make(const WarningSink&)` returns a shared_ptr<const T>, whose `memory_size()`, if it has one,
  // counts against the budget. The warnings that `make` raises are kept with the value and reach
  // `sink` at every call; the value must not keep the sink that `make` is given.
  template <typename T, typename Make>
  std::shared_ptr<const T> get_or_insert(Store store, CacheKey key, const WarningSink& sink,
                                         Make&& make) {
    const CacheKey typed_key = support::hash_values(key, reinterpret_cast<uintptr_t>(&type_tag<T>));
    return std::static_pointer_cast<const T>(
        find_or_make(store, typed_key, sink, [&](const WarningSink& recorder, size_t& size) {
          std::shared_ptr<const T> value = make(recorder);
          if constexpr (requires { value->memory_size(); }) size = value ? value->memory_size() : 0;
          return Value(std::move(value));
        }));
  }

 private:
  using Value = std::shared_ptr<const void>;
  struct Entry {
    Value value;
    std::vector<InterpreterWarning> warnings;
  };
  struct Shelf {
    explicit Shelf(size_t budget) : entries(budget) {}
    std::mutex mutex;
    support::LruCache<CacheKey, Entry> entries;
  };

  // Only its address matters.
  template <typename T>
  static inline char type_tag = 0;

  Shelf& shelf(Store store);
  Value find_or_make(Store store, CacheKey key, const WarningSink& sink,
                     support::FunctionRef<Value(const WarningSink&, size_t&)> make);

  // Together they bound what reading a long document from end to end holds.
  static constexpr size_t kMiB = size_t{1} << 20;
  Shelf objects_{32 * kMiB};
  Shelf images_{96 * kMiB};
  Shelf fonts_{96 * kMiB};
  Shelf content_{32 * kMiB};
};

}  // namespace pdf_interpret
