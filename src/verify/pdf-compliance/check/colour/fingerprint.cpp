/*
 * Reduces an object to a 128-bit hash of its value. of_object() dispatches on the type: scalars
 * are hashed directly, while arrays, dictionaries and streams go through a table of known results
 * to of_members(), which resolves references and calls of_object() again one level deeper. The
 * depth limit ends the recursion even when references form a cycle.
 */
#include "verify/pdf-compliance/check/colour/fingerprint.h"

#include <map>

#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {
namespace {

using support::hash128;
using support::Hash128;
using support::hash_values;

class Fingerprints {
 public:
  explicit Fingerprints(Context& ctx) : ctx_(ctx) {}

  Hash128 of_object(const Object& object, int depth) {
    // Everything below the limit gets the same empty hash, so objects that differ only there
    // compare as equal.
    if (depth > kMaxDepth) return {};
    return object.visit([&](const auto& value) { return of(value, depth); });
  }

 private:
  static constexpr int kMaxDepth = 16;

  // Mixed into each hash so that values of different types stay apart, such as the string and the
  // name with the same bytes.
  enum class Kind { Null, Boolean, Number, String, Name, Array, Dict, Stream };

  Hash128 of(pdf_syntax::Null, int) { return hash_values(Kind::Null); }
  Hash128 of(bool value, int) { return hash_values(Kind::Boolean, value); }
  // Adding 0 turns -0 into 0.
  Hash128 of(Number number, int) { return hash_values(Kind::Number, number.as_f64() + 0.0); }
  Hash128 of(const String& text, int) { return hash_values(Kind::String, hash128(text.bytes())); }
  Hash128 of(const Name& name, int) { return hash_values(Kind::Name, hash128(name.bytes())); }

  // Remembered for each depth, so that the bound cuts equal values at the same place.
  template <typename Container>
  Hash128 of(const Container& container, int depth) {
    // The iterator must survive the insertions made while the members are hashed, which std::map
    // guarantees. Members are one level deeper, so a cycle never meets this unfinished entry under
    // the same key.
    const auto [entry, is_new] = known_.try_emplace({identity(container), depth});
    if (is_new) {
      spend_memory(2 * sizeof(*entry));
      entry->second = of_members(container, depth + 1);
    }
    return entry->second;
  }

  Hash128 of_members(const Array& array, int depth) {
    Hash128 print = hash_values(Kind::Array);
    for (const MaybeRef<Object>& element : array.raw_iter()) {
      print = hash_values(print, of_object(ctx_.resolve(element), depth));
    }
    return print;
  }

  Hash128 of_members(const Dict& dict, int depth, bool of_stream = false) {
    Hash128 print = hash_values(Kind::Dict);
    for (const auto& [key, written] : dict.entries()) {
      if (of_stream && is_one_of(key, {"Length", "Filter", "DecodeParms"})) continue;
      const Object value = ctx_.resolve(written);
      // An entry whose value is null is the same as no entry, so it is left out.
      if (!value.is_null()) print = hash_values(print, of(key, depth), of_object(value, depth));
    }
    return print;
  }

  Hash128 of_members(const Stream& stream, int depth) {
    // Kept apart from the depth, so a stream met at several depths is decoded and hashed once.
    const Hash128 data = ctx_.memo(identity(stream), [&] {
      const auto decoded = ctx_.decoded(stream);
      // Data that cannot be decoded is compared as it is stored.
      return hash128(decoded ? Bytes(*decoded) : stream.stored_data());
    });
    return hash_values(Kind::Stream, data, of_members(stream.dict(), depth, true));
  }

  Context& ctx_;
  std::map<std::pair<Identity, int>, Hash128> known_;
};

}  // namespace

Hash128 fingerprint(Context& ctx, const Object& object) {
  return ctx.shared<Fingerprints>().of_object(object, 0);
}

}  // namespace pdf_compliance::check
