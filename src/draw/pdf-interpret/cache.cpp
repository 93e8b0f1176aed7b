/*
 * Derives keys from PDF objects and keeps what was built from them on one of four shelves, each
 * with its own mutex. A lookup copies the entry out under the lock, or makes it without the lock
 * and then stores it. Warnings are recorded while a value is made and replayed afterwards, so a
 * hit and a miss report the same.
 */
#include "draw/pdf-interpret/cache.h"

#include "model/pdf-syntax/object/object.h"
#include "model/pdf-syntax/page/resources.h"

namespace pdf_interpret {
namespace {

using support::hash128;
using support::hash_values;

// What any entry counts, besides the size that its value declares.
constexpr size_t kEntryCost = 512;

// Keeps a string and a name with the same bytes from sharing a key.
enum class Tag : uint8_t { Null, Boolean, Number, String, Name, Array, Stream, InlineStream };

}  // namespace

CacheKey cache_key(const pdf_syntax::Dict& dict) { return hash128(dict.raw_text()); }

CacheKey cache_key(const pdf_syntax::Stream& stream) {
  const pdf_syntax::Dict& dict = stream.dict();
  if (const auto id = dict.obj_id(); id && dict.is_indirect_object()) {
    return hash_values(Tag::Stream, id->obj_number, id->gen_number);
  }
  // The data has to count too, as two inline images may have identical dictionaries.
  return hash_values(Tag::InlineStream, cache_key(dict), hash128(stream.stored_data()));
}

CacheKey cache_key(const pdf_syntax::Object& object) {
  using namespace pdf_syntax;
  return object.visit(support::Overloaded{
      [](Null) { return hash_values(Tag::Null); },
      [](bool value) { return hash_values(Tag::Boolean, value); },
      [](Number number) { return hash_values(Tag::Number, number.as_f64()); },
      [](const String& string) { return hash_values(Tag::String, hash128(string.bytes())); },
      [](const Name& name) { return hash_values(Tag::Name, hash128(name.bytes())); },
      [](const Array& array) { return hash_values(Tag::Array, hash128(array.raw_text())); },
      [](const Dict& dict) { return cache_key(dict); },
      [](const Stream& stream) { return cache_key(stream); },
  });
}

CacheKey cache_key(const pdf_syntax::Resources& resources) {
  CacheKey key;
  for (const auto* level = &resources; level != nullptr; level = level->parent()) {
    // The text stays in place while the document is open, and may be too long to hash.
    if (!level->dict()) continue;
    // Levels are folded in from the innermost outwards. One without a dictionary adds nothing, so
    // it shares the key of its parent.
    key = hash_values(key, reinterpret_cast<uintptr_t>(level->dict()->raw_text().data()));
  }
  return key;
}

Cache::Shelf& Cache::shelf(Store store) {
  switch (store) {
    case Store::Images: return images_;
    case Store::Fonts: return fonts_;
    case Store::Content: return content_;
    case Store::Objects: break;
  }
  return objects_;
}

Cache::Value Cache::find_or_make(Store store, CacheKey key, const WarningSink& sink,
                                 support::FunctionRef<Value(const WarningSink&, size_t&)> make) {
  Shelf& shelf = this->shelf(store);
  Entry entry;
  std::unique_lock lock(shelf.mutex);
  if (const Entry* found = shelf.entries.find(key)) {
    // A copy, since another thread may evict the entry once the lock is gone.
    entry = *found;
  } else {
    // `make` may come back to this shelf, and locking its mutex twice in one thread would
    // deadlock.
    lock.unlock();
    size_t size = 0;
    entry.value =
        make([&](const InterpreterWarning& warning) { entry.warnings.push_back(warning); }, size);
    lock.lock();
    // A failure costs 512 bytes, as its size is 0.
    shelf.entries.insert(key, entry, kEntryCost + size);
  }
  lock.unlock();
  for (const InterpreterWarning& warning : entry.warnings) {
    if (sink) sink(warning);
  }
  return std::move(entry.value);
}

}  // namespace pdf_interpret
