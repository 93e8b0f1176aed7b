/*
 * Turns dictionaries of named values into lists that the context keeps, and hands out spans and
 * references into them. A lookup passes two caches: nested_dict keeps the dictionary found under a
 * holder's key, and entries() keeps the list read from that dictionary under its identity. The
 * first keeps a direct dictionary from being parsed again, so that its identity can serve as the
 * key of the second. The lists of forms and of appearances are built on top of these and cached in
 * turn.
 */
#include "verify/pdf-compliance/check/resources.h"

#include <map>

namespace pdf_compliance::check {
namespace {

// A direct dictionary is parsed anew by every lookup, and resources may be large and shared.
struct NestedDicts : std::map<std::pair<Identity, Name>, std::optional<Dict>> {};

// A missing dictionary is remembered too, as an empty optional. The returned reference survives
// later insertions because the nodes of a std::map do not move.
const std::optional<Dict>& nested_dict(Context& ctx, const Dict& holder, std::string_view key) {
  const auto [entry, is_new] = ctx.shared<NestedDicts>().try_emplace({identity(holder), Name(key)});
  spend_work(kWorkPerNamedLookup);
  if (is_new) {
    entry->second = ctx.get<Dict>(holder, key);
    // A miss is charged only for its place in the map, a hit for the dictionary that is now kept.
    spend_memory(entry->second ? kDictBytes : sizeof(*entry));
  }
  return entry->second;
}

std::vector<Entry<Stream>> forms_among(Entries<Stream> xobjects) {
  std::vector<Entry<Stream>> forms;
  for (const Entry<Stream>& entry : xobjects) {
    if (entry.value.dict().get<Name>("Subtype") == "Form") forms.push_back(entry);
  }
  return forms;
}

// One entry of an AP dictionary. Its streams stay in the list that all annotations share.
struct AppearanceEntry {
  std::string_view key;
  const Stream* stream;  // null if it has states instead
  Entries<Stream> states;
};

std::vector<AppearanceEntry> read_appearances(Context& ctx, const Dict& annotation) {
  std::vector<AppearanceEntry> found;
  if (!annotation.contains_key("AP")) return found;
  const Dict appearance = nested_dict(ctx, annotation, "AP").value_or(Dict());
  const auto streams = entries<Stream>(ctx, appearance);
  // A key leads to a stream or to a dictionary of states, and is left out if it has neither. An AP
  // of "/N 5 0 R /D << /On 6 0 R /Off 7 0 R >>" gives N with its stream and D with two states, if
  // all three references lead to streams.
  for (const std::string_view key : {"N", "R", "D"}) {
    if (const Stream* stream = find(streams, key)) {
      found.push_back({key, stream, {}});
    } else if (const auto states = entries<Stream>(ctx, appearance, key); !states.empty()) {
      found.push_back({key, nullptr, states});
    }
  }
  return found;
}

}  // namespace

template <typename T>
Entries<T> entries(Context& ctx, const Dict& dict) {
  // This comes before the identity is taken, because callers may pass a Dict() made on the spot
  // for a missing dictionary.
  if (dict.empty()) return {};
  return ctx.memo(identity(dict), [&] {
    std::vector<Entry<T>> list;
    spend_memory(dict.size() * sizeof(Entry<Object>));  // before they are all copied
    // The order of the dictionary is kept, and the binary search in find_entry depends on it being
    // ascending.
    for (auto& [name, written] : dict.entries()) {
      // References are resolved before the type is tested. An entry of another type is dropped, so
      // it can be absent here and still be in the list of Objects.
      if (auto value = read_as<T>(ctx.resolve(written))) {
        list.push_back({std::move(name), *std::move(value)});
      }
    }
    return list;
  });
}

template <typename T>
Entries<T> entries(Context& ctx, const Dict& holder, std::string_view key) {
  if (!holder.contains_key(key)) return {};
  const std::optional<Dict>& dict = nested_dict(ctx, holder, key);
  return dict ? entries<T>(ctx, *dict) : Entries<T>();
}

// The templates are defined in this source file, so a type that is not listed here fails to link.
template Entries<Object> entries(Context&, const Dict&);
template Entries<Object> entries(Context&, const Dict&, std::string_view);
template Entries<Dict> entries(Context&, const Dict&);
template Entries<Dict> entries(Context&, const Dict&, std::string_view);
template Entries<Stream> entries(Context&, const Dict&);
template Entries<Stream> entries(Context&, const Dict&, std::string_view);
template Entries<Array> entries(Context&, const Dict&);
template Entries<Array> entries(Context&, const Dict&, std::string_view);
template Entries<Name> entries(Context&, const Dict&);
template Entries<Name> entries(Context&, const Dict&, std::string_view);

const std::optional<Dict>& own_resources(Context& ctx, const Dict& holder) {
  return nested_dict(ctx, holder, "Resources");
}

const Dict& resources_in_force(Context& ctx, const Dict& holder, const Dict& outer) {
  const std::optional<Dict>& own = own_resources(ctx, holder);
  // An empty Resources dictionary still hides the outer one. The result may refer to `outer`
  // itself, which must then outlive it.
  return own ? *own : outer;
}

Entries<Stream> form_xobjects(Context& ctx, const Dict& resources) {
  const auto xobjects = entries<Stream>(ctx, resources, "XObject");
  // The address of the cached list is the key, so resource dictionaries that share one XObject
  // dictionary share the result.
  return ctx.memo(xobjects.data(), [&] { return forms_among(xobjects); });
}

void for_each_appearance(Context& ctx, const Dict& annotation,
                         support::FunctionRef<void(const Appearance& appearance)> visitor) {
  const auto read = [&] { return read_appearances(ctx, annotation); };
  for (const auto& [key, stream, states] : ctx.memo(identity(annotation), read)) {
    spend_work(kWorkPerVisit * states.size());
    // A null state marks a stream that stands directly under its key. An entry has either a stream
    // or states, so only one of these two lines visits anything.
    if (stream) visitor({key, nullptr, *stream});
    for (const Entry<Stream>& state : states) visitor({key, &state.name, state.value});
  }
}

}  // namespace pdf_compliance::check
