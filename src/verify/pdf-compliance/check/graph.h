// Walks over linked dictionaries: fields, actions, bookmarks, structure elements, name trees.
#pragma once

#include <unordered_set>

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

class VisitedSet {
 public:
  // True the first time. Takes a dictionary, an array or a stream.
  template <typename T>
  bool insert(const T& value) {
    return seen_.insert(identity(value)).second;
  }

 private:
  std::unordered_set<Identity> seen_;
};

// What `key` links to: one dictionary, or the dictionaries of an array, whatever lies between them.
std::vector<Dict> linked_dicts(Context& ctx, const Dict& holder, std::string_view key);

struct GraphNode {
  const Dict& dict;
  const Dict* parent;  // null for a root
  size_t depth;        // 0 for a root
};

struct GraphShape {
  // Links one level down, as "Kids", "K", "First" or the "Next" of an action.
  std::string_view children;
  // Links on at the same level, as the "Next" of a bookmark. May be empty.
  std::string_view sibling = {};
};

// Visits each node that can be reached from the roots once, before its children. It does not
// recurse, and takes linear time on any graph.
//
//   walk_graph(ctx, linked_dicts(ctx, acro_form, "Fields"), {.children = "Kids"}, ...);
void walk_graph(Context& ctx, std::span<const Dict> roots, const GraphShape& shape,
                support::FunctionRef<void(const GraphNode& node)> visitor);

}  // namespace pdf_compliance::check
