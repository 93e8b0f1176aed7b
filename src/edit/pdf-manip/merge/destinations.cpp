/*
 * Rewrites the destinations of links and GoTo actions as arrays that begin with a page reference.
 * The constructor indexes the name tree once; make_explicit then looks up names there, and after
 * that in the catalog's /Dests dictionary.
 */
#include "edit/pdf-manip/merge/destinations.h"

#include <algorithm>
#include <utility>

#include "edit/pdf-manip/merge/tree.h"

namespace pdf_manip::pages {

Destinations::Destinations(const Document& document, std::span<const ObjectId> pages)
    : document_(document), pages_(pages) {
  const auto add = [&](const Lookup& key, const Object& value) {
    // If a name occurs twice, the one visited first stays.
    if (const auto name = key.string()) named_.emplace(*name, document.lookup(value));
  };
  for_each_pair(document.lookup_catalog()["Names"]["Dests"], "Names", add);
}

void Destinations::make_explicit(Dictionary& dict) const {
  const Lookup owner = document_.lookup(dict);
  const bool is_action = owner["S"].name() == "GoTo";
  if (!is_action && owner["Subtype"].name() != "Link") return;
  const std::string_view key = is_action ? "D" : "Dest";
  Lookup target = owner[key];
  const auto name = target.name() ? target.name() : target.string();
  if (name) {
    const auto found = named_.find(*name);
    target = found != named_.end() ? found->second : document_.lookup_catalog()["Dests"][*name];
    // A named destination is either the array itself or a dictionary that holds it under /D.
    if (target.dict()) target = target["D"];
  }
  const auto number = target.at(0).integer();
  if (!name && !number) return;  // it refers to its page already

  // A destination is a page and a few numbers, and one that held links might never end.
  const auto is_plain = [](const Object& value) {
    return !value.dict_or_stream_dict() && !value.is<Array>();
  };
  // Page numbers count from 0, so with 3 pages 2 passes and 3 does not. A name that was not found
  // fails here too, having no array.
  const bool is_sound = target.array() && target.size() <= 6 &&
                        std::ranges::all_of(*target.array(), is_plain) &&
                        (!number || (*number >= 0 && std::cmp_less(*number, pages_.size())));
  if (!is_sound) {
    dict.remove(key);
    return;
  }
  // Works on a copy, as several links may share one named destination.
  Array destination = *target.array();
  if (number) destination.front() = pages_[*number];
  dict.set(key, std::move(destination));
}

}  // namespace pdf_manip::pages
