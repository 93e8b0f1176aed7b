/*
 * Walks the tree with a stack of its own and takes each array once, so that nodes that form a
 * cycle still come to an end.
 */
#include "edit/pdf-manip/merge/tree.h"

#include <unordered_set>

namespace pdf_manip::pages {

void for_each_pair(const Lookup& root, std::string_view pairs,
                   support::FunctionRef<void(const Lookup& key, const Object& value)> visit) {
  std::unordered_set<const Array*> visited;
  std::vector<Lookup> pending = {root};
  while (!pending.empty()) {
    const Lookup node = pending.back();
    pending.pop_back();
    const Lookup leaves = node[pairs];
    if (visited.insert(leaves.array()).second) {
      // A last key without a value is left out.
      for (size_t i = 0; i + 1 < leaves.size(); i += 2) {
        visit(leaves.at(i), (*leaves.array())[i + 1]);
      }
    }
    const Lookup kids = node["Kids"];
    if (visited.insert(kids.array()).second) {
      // Kids come off the stack in reverse, so callers must not count on the order of keys.
      for (const Lookup& kid : kids.elements()) pending.push_back(kid);
    }
  }
}

}  // namespace pdf_manip::pages
