#include "edit/pdf-redact/scrub/structure.h"

#include <algorithm>
#include <ranges>

#include "edit/pdf-redact/visits.h"

namespace pdf_redact {
namespace {

// What an entry of a structure element's /K stands for, unless it is an element itself.
std::optional<ContentItem> content_item(const Lookup& kid, const Lookup& page) {
  if (const auto mcid = kid.integer()) return ContentItem::sequence(page, *mcid);
  if (kid["Obj"]) return ContentItem::whole(kid["Obj"]);
  const auto mcid = kid["MCID"].integer();
  if (!mcid) return std::nullopt;
  return ContentItem::sequence(kid["Stm"] ? kid["Stm"] : kid["Pg"] ? kid["Pg"] : page, *mcid);
}

// Whether a description is to go.
using IsToGo = support::FunctionRef<bool(const Lookup& description)>;

constexpr auto kAll = [](const Lookup&) { return true; };

void erase_descriptions(Document& document, const Lookup& from, IsToGo is_to_go) {
  for (const std::string_view key : description_keys(from)) {
    if (is_to_go(from[key])) document.to_change(from).set(key, Null());
  }
}

// Also what the element's attributes tell, such as the summary of a table, and the properties that
// a producer defined among them (ISO 32000-2, 14.7.6). None of these has a /Type, unlike the page
// that a damaged file can name there.
void scrub_element(Document& document, const Lookup& element, IsToGo is_to_go, Visits& visits) {
  const auto for_each_new = [&](const Lookup& value, auto visit) {
    for (const Lookup& dict : value.array() ? visits.new_elements(value) : std::vector{value}) {
      if (dict.dict() && !dict["Type"] && visits.is_new(dict)) visit(dict);
    }
  };
  for_each_new(element["A"], [&](const Lookup& attributes) {
    for_each_new(attributes["P"],
                 [&](const Lookup& property) { erase_descriptions(document, property, is_to_go); });
    erase_descriptions(document, attributes, is_to_go);
  });
  erase_descriptions(document, element, is_to_go);
}

}  // namespace

void erase_descriptions(Document& document, const Lookup& from) {
  erase_descriptions(document, from, kAll);
}

void scrub_structure(Document& document, const std::set<ContentItem>& items,
                     const std::unordered_set<ObjectId>& cut_pages,
                     const std::set<search_redact::TextMatcher>& matchers) {
  struct Element {
    Lookup dict;
    Lookup page;
    size_t parent = 0;
    bool owns_item = false;
  };
  std::vector<Element> elements = {{document.lookup_catalog()["StructTreeRoot"]}};
  std::unordered_set<const Dictionary*> seen = {elements[0].dict.dict()};
  std::vector<Lookup> cut_items;
  for (size_t i = 0; i < elements.size(); ++i) {
    const Lookup page = elements[i].page;
    for (const Lookup& kid : elements[i].dict["K"].each()) {
      if (const auto item = content_item(kid, page)) {
        const auto shown_on = (kid["Pg"] ? kid["Pg"] : page).id();
        // Where a page was cut from the file too, the items that it showed have none.
        const bool is_cut = shown_on ? cut_pages.contains(*shown_on) : !kid["Obj"];
        elements[i].owns_item |= is_cut || items.contains(*item);
        if (is_cut && kid.dict()) cut_items.push_back(kid);
      } else if (kid.dict() && seen.insert(kid.dict()).second) {
        elements.push_back({kid, kid["Pg"] ? kid["Pg"] : page, i});
      }
    }
  }

  const auto holds_match = [&](const Lookup& description) {
    const std::string text = text_of_description(description);
    return std::ranges::any_of(matchers, [&](const auto& matcher) { return matcher.is_in(text); });
  };
  Visits visits;
  Visits searched;
  for (const Element& element : std::views::reverse(elements)) {
    if (element.owns_item) {
      elements[element.parent].owns_item = true;
      scrub_element(document, element.dict, kAll, visits);
    } else if (element.dict["S"]) {  // a damaged tree can name a page, for one
      scrub_element(document, element.dict, holds_match, searched);
    }
  }
  // The form that such an item lies in, or is.
  for (const Lookup& item : cut_items) {
    for (const std::string_view key : {"Stm", "Obj"}) {
      if (item[key].stream()) document.to_change(item).remove(key);
    }
  }
}

}  // namespace pdf_redact
