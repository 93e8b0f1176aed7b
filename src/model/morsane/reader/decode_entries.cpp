#include "model/morsane/reader/decode_entries.h"

#include <algorithm>

namespace tavorine_morsane::reader {
namespace {

// Each stream gets its own copy of an entry, so its size is bounded: in values, and in the bytes of
// a name or string.
constexpr size_t kMaxValues = 64;
constexpr size_t kMaxTextSize = 127;

bool holds_reference(const Object& value) {
  if (const Array* array = value.get_if<Array>()) {
    return std::ranges::any_of(*array, holds_reference);
  }
  if (const Dictionary* dict = value.get_if<Dictionary>()) {
    return std::ranges::any_of(*dict, holds_reference, &Dictionary::Entry::value);
  }
  return value.is<ObjectId>();
}

// Nothing when `values_left` runs out, as it does in a cycle.
std::optional<Object> resolved_copy(const Document& document, const Object& written,
                                    size_t& values_left) {
  if (values_left == 0) return std::nullopt;
  --values_left;
  const auto reached = document.dereference(written);
  if (!reached || reached->object->is<Stream>()) return written;
  const Lookup value = document.lookup(*reached->object);

  if (const Array* elements = value.array()) {
    Array copy;
    for (const Object& element : *elements) {
      auto resolved = resolved_copy(document, element, values_left);
      if (!resolved) return std::nullopt;
      copy.push_back(*std::move(resolved));
    }
    return copy;
  }
  if (const Dictionary* entries = value.dict()) {
    Dictionary copy;
    for (const auto& [key, entry] : *entries) {
      // The stream that this names may not have its data yet, and pass for a dictionary.
      auto resolved = key == "JBIG2Globals" && entry.is<ObjectId>()
                          ? entry
                          : resolved_copy(document, entry, values_left);
      if (!resolved || key.size() > kMaxTextSize) return std::nullopt;
      copy.set(key, *std::move(resolved));
    }
    return copy;
  }
  if (value.name().value_or(value.string().value_or("")).size() > kMaxTextSize) return std::nullopt;
  return *reached->object;
}

void inline_entry(const Document& document, Dictionary& dict, std::string_view key) {
  Object* entry = dict.find(key);
  if (!entry || !holds_reference(*entry)) return;
  size_t values_left = kMaxValues;
  if (auto copy = resolved_copy(document, *entry, values_left)) *entry = *std::move(copy);
}

}  // namespace

void inline_decode_entries(const Document& document, Dictionary& stream_dict, bool is_container) {
  inline_entry(document, stream_dict, "Filter");
  inline_entry(document, stream_dict, "DecodeParms");
  if (is_container) {
    inline_entry(document, stream_dict, "N");
    inline_entry(document, stream_dict, "First");
  }
}

}  // namespace tavorine_morsane::reader
