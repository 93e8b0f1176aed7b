#include "edit/pdf-manip/merge/destinations.h"

#include <algorithm>

#include "edit/pdf-manip/merge/tree.h"

namespace pdf_manip::pages {

NamedDestinations::NamedDestinations(const Document& document) : document_(document) {
  const auto add = [&](const Lookup& key, const Object& value) {
    if (const auto name = key.string()) tree_.emplace(*name, document.lookup(value));
  };
  for_each_pair(document.lookup_catalog()["Names"]["Dests"], "Names", add);
}

void NamedDestinations::make_explicit(Dictionary& dict) const {
  const Lookup owner = document_.lookup(dict);
  const bool is_action = owner["S"].name() == "GoTo";
  if (!is_action && owner["Subtype"].name() != "Link") return;
  const std::string_view key = is_action ? "D" : "Dest";
  const auto name = owner[key].name() ? owner[key].name() : owner[key].string();
  if (!name) return;

  const auto in_tree = tree_.find(*name);
  Lookup target =
      in_tree != tree_.end() ? in_tree->second : document_.lookup_catalog()["Dests"][*name];
  if (target.dict()) target = target["D"];
  // A destination is a page and a few numbers, and one that held links might never end.
  const auto is_plain = [](const Object& value) {
    return !value.dict_or_stream_dict() && !value.is<Array>();
  };
  if (target.array() && target.size() <= 6 && std::ranges::all_of(*target.array(), is_plain)) {
    dict.set(key, *target.array());
  } else {
    dict.remove(key);
  }
}

}  // namespace pdf_manip::pages
