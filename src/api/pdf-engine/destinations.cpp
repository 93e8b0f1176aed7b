/*
 * Resolves bookmarks to page indices. `page_of` takes the destination from the Dest entry or the
 * action, `resolve` looks it up if it is a name, and `resolve_explicit` turns the array or
 * dictionary into an index. References to pages are matched against identifiers gathered in the
 * constructor. The table of names is read at the first lookup and kept, which is why the lookups
 * are not const.
 */
#include "api/pdf-engine/destinations.h"

#include <unordered_set>

#include "base/support/work.h"

namespace pdf_engine {

using namespace pdf_syntax;

Destinations::Destinations(const Pdf& pdf)
    : pdf_(pdf), older_names_(pdf.xref().catalog().get<Dict>("Dests").value_or(Dict())) {
  for (size_t index = 0; index < pdf.pages().size(); ++index) {
    const Dict& page = pdf.pages()[index].dict();
    // A page without an identifier cannot be the target of a reference. If one object is listed
    // twice, say as pages 2 and 5, `emplace` keeps 2.
    if (page.is_indirect_object()) page_index_.emplace(*page.obj_id(), index);
  }
}

std::optional<size_t> Destinations::page_of(const Dict& bookmark) {
  if (const auto destination = bookmark.get("Dest")) return resolve(*destination);
  const Dict action = bookmark.get<Dict>("A").value_or(Dict());
  const auto type = action.get<Name>("S");
  if (type == "GoTo") return resolve(action.get("D").value_or(Object()));
  const size_t page_count = pdf_.pages().size();
  // The test for an empty document also keeps `page_count - 1` below from wrapping.
  if (type != "Named" || page_count == 0) return std::nullopt;
  const auto name = action.get<Name>("N");
  if (name == "FirstPage") return 0;
  return name == "LastPage" ? std::optional(page_count - 1) : std::nullopt;
}

std::optional<size_t> Destinations::resolve(const Object& destination) {
  const auto* name = destination.get_if<Name>();
  const auto* text = destination.get_if<String>();
  if (!name && !text) return resolve_explicit(destination);

  const std::string key = name ? std::string(*name) : text->to_string();
  if (const auto found = named_pages().find(key); found != named_pages().end()) {
    return found->second;
  }
  // Goes to `resolve_explicit`, not back to `resolve`, so a name that stands for another name
  // leads nowhere and cannot cause a loop.
  return resolve_explicit(older_names_.get(key).value_or(Object()));
}

// An array that starts with the page, or a dictionary that holds one.
std::optional<size_t> Destinations::resolve_explicit(const Object& destination) const {
  std::optional<Array> target;
  if (const auto* dict = destination.get_if<Dict>()) target = dict->get<Array>("D");
  if (const auto* array = destination.get_if<Array>()) target = *array;
  // Reads the entry raw, since the identifier in the reference is what `page_index_` is keyed by.
  const auto page = target ? target->flex_iter().next_raw<size_t>() : std::nullopt;
  if (!page) return std::nullopt;
  // Some writers number the pages, as is only proper for those of another file.
  if (const size_t* index = page->direct()) {
    // Counts from 0: among three pages 2 is the last, and 3 gives nothing.
    return *index < pdf_.pages().size() ? std::optional(*index) : std::nullopt;
  }
  const auto found = page_index_.find(*page->ref());
  return found == page_index_.end() ? std::nullopt : std::optional(found->second);
}

const Destinations::NamedPages& Destinations::named_pages() {
  if (named_pages_) return *named_pages_;
  named_pages_.emplace();
  const Dict names = pdf_.xref().catalog().get<Dict>("Names").value_or(Dict());
  std::vector<Dict> pending{names.get<Dict>("Dests").value_or(Dict())};
  std::unordered_set<const uint8_t*> visited;
  // Walks the tree with a stack of its own, so deep nesting does not deepen the call stack. Nodes
  // are recognized by the address of their text, which ends cycles.
  while (!pending.empty()) {
    const Dict node = std::move(pending.back());
    pending.pop_back();
    if (!visited.insert(node.raw_text().data()).second) continue;
    for (const Dict& kid : node.get<Array>("Kids").value_or(Array()).filter<Dict>()) {
      pending.push_back(kid);
    }
    FlexArrayIter entries = node.get<Array>("Names").value_or(Array()).flex_iter();
    while (!entries.at_end()) {
      const auto name = entries.next<String>();
      // Steps over an entry that is not a string, so the next read still takes its partner and the
      // pairs stay aligned.
      if (!name) entries.skip();
      const auto destination = entries.next<Object>();
      if (!name || !destination) continue;
      support::spend_memory(name->size());
      // A name that leads to no page is stored too, and then hides one of the same spelling in
      // `older_names_`. Of duplicates the first one read stays.
      named_pages_->emplace(name->to_string(), resolve_explicit(*destination));
    }
  }
  return *named_pages_;
}

}  // namespace pdf_engine
