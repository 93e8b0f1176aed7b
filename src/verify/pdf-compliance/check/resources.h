// Walks over dictionaries of named values, resources above all. Each list is read once per
// validation, and lives as long as the context. Values resolve as with `Context::get`.
#pragma once

#include <algorithm>

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

template <typename T>
struct Entry {
  Name name;
  T value;
};

// In ascending byte order of the names.
template <typename T>
using Entries = std::span<const Entry<T>>;

// The entries of `dict` that are a T: an Object, Dict, Stream, Array or Name. The dictionary must
// be the document's, not one out of a content stream.
template <typename T>
Entries<T> entries(Context& ctx, const Dict& dict);

// The same for the dictionary under `key`. None if there is no such dictionary.
//
//   for (const auto& [name, state] : entries<Dict>(ctx, page.resources, "ExtGState")) ...
template <typename T>
Entries<T> entries(Context& ctx, const Dict& holder, std::string_view key);

// Both are null if there is no such entry.
template <typename T>
const Entry<T>* find_entry(Entries<T> list, std::string_view name) {
  const auto found = std::partition_point(list.begin(), list.end(),
                                          [&](const auto& e) { return e.name.view() < name; });
  return found != list.end() && found->name == name ? &*found : nullptr;
}
template <typename T>
const T* find(Entries<T> list, std::string_view name) {
  const Entry<T>* entry = find_entry(list, name);
  return entry ? &entry->value : nullptr;
}

// The Resources entry of a form, pattern, appearance or Type 3 font.
const std::optional<Dict>& own_resources(Context& ctx, const Dict& holder);
// The same, or `outer` if it has none.
const Dict& resources_in_force(Context& ctx, const Dict& holder, const Dict& outer);

// The form XObjects in a resource dictionary.
Entries<Stream> form_xobjects(Context& ctx, const Dict& resources);

struct Appearance {
  std::string_view key;  // "N", "R" or "D"
  const Name* state;     // for a member of a dictionary of states
  const Stream& stream;
};

// Visits all appearance streams of an annotation, in the order N, R, D.
void for_each_appearance(Context& ctx, const Dict& annotation,
                         support::FunctionRef<void(const Appearance& appearance)> visitor);

}  // namespace pdf_compliance::check
