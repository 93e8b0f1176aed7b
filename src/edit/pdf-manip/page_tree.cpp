/*
 * Walks the page tree once, from the catalog's /Pages down through /Kids, so that later queries
 * only read what was stored. The constructor takes the page list from the document, then notes the
 * parent of nodes with an object id and whether a node outside that list has content.
 */
#include "edit/pdf-manip/page_tree.h"

#include <fmt/core.h>

#include <unordered_set>

namespace pdf_manip {

Result<ObjectId> page_id(const Document& document, uint32_t page_number) {
  const std::vector<ObjectId> pages = document.page_ids();
  if (page_number == 0 || page_number > pages.size()) {
    return fail(
        ManipError(ManipError::PageOutOfRange, fmt::format("{} of {}", page_number, pages.size())));
  }
  return pages[page_number - 1];
}

bool has_page_content(const Lookup& node) {
  return node["Contents"].stream() || node["Contents"].size() > 0 || node["Annots"].size() > 0;
}

PageTree::PageTree(const Document& document) : pages_(document.page_ids()) {
  std::unordered_set<const Dictionary*> known;
  for (const ObjectId page : pages_) known.insert(document.lookup(page).dict());

  std::vector<Lookup> pending = {document.lookup_catalog()["Pages"]};
  std::unordered_set<const Dictionary*> seen = {pending[0].dict()};
  std::unordered_set<const Array*> lists;
  while (!pending.empty()) {
    const Lookup node = pending.back();
    pending.pop_back();
    has_other_content_ |= !known.contains(node.dict()) && has_page_content(node);
    // Dictionaries that share one /Kids array have it walked once, for the first of them to be
    // taken.
    if (!lists.insert(node["Kids"].array()).second) continue;
    for (const Lookup& kid : node["Kids"].elements()) {
      // A node that is reached twice keeps its first parent, and a cycle in /Kids ends here.
      if (!kid.dict() || !seen.insert(kid.dict()).second) continue;
      if (kid.id() && node.id()) parents_.emplace(*kid.id(), *node.id());
      pending.push_back(kid);
    }
  }
}

std::optional<ObjectId> PageTree::parent_of(ObjectId node) const {
  const auto found = parents_.find(node);
  return found != parents_.end() ? std::optional(found->second) : std::nullopt;
}

}  // namespace pdf_manip
