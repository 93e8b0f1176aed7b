// The shape of a form tree, arranged so that no step of a path has to scan for its matches.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "xfa/xfa-dom-resolver/som.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::dynamic {

// It borrows the tree, whose names and children must not change meanwhile. The stand-ins for
// subforms without an instance have parents, but are not found. For one thread.
class FormIndex {
 public:
  using Id = xfa_layout_engine::form::FormNodeId;
  using Selector = xfa_dom_resolver::som::SomSelector;
  // In document order. They last as long as the index.
  using Nodes = std::span<const Id>;

  FormIndex(const xfa_layout_engine::form::FormTree& tree, Id root);

  Id root() const { return root_; }
  std::optional<Id> parent(Id id) const { return places_[id].parent; }
  bool matches(Id id, const Selector& selector) const;
  // How many earlier siblings have the node's name.
  size_t position_by_name(Id id);

  // If no child has a name, it is looked for inside the nameless subforms and the areas.
  Nodes children(Id id, const Selector& selector);
  // The node and its descendants; with `position`, those that are the n-th such child of a parent.
  Nodes subtree(Id id, const Selector& selector, std::optional<size_t> position);

 private:
  struct Place {
    std::optional<Id> parent;
    Id scope = 0;  // the nearest ancestor that names are not looked through
    // The subtree, in document order. Empty for a node that the root does not reach.
    size_t begin = 0;
    size_t end = 0;
  };

  // Nodes sorted by a key, and by document order among equal keys.
  struct Table {
    std::vector<size_t> keys;
    std::vector<Id> nodes;

    Table() = default;
    Table(Nodes ordered, const std::vector<size_t>& their_keys);
    Nodes find(size_t key) const;
  };

  // The nodes that one selector matches. The tables are built when first needed.
  struct Selection {
    std::vector<Id> all;
    bool has_tables = false;
    Table by_parent;
    Table by_scope;
    Table by_position;
  };

  void place_nodes();
  void leave_out_stand_ins();
  bool is_transparent(Id id) const;
  const Selection& select(const Selector& selector);
  void build_tables(Selection& selection) const;
  Nodes within(Id id, Nodes nodes) const;

  const xfa_layout_engine::form::FormTree& tree_;
  Id root_;
  std::vector<Place> places_;
  std::unordered_map<std::string_view, Selection> by_name_;
  std::unordered_map<std::string_view, Selection> by_class_;
  Selection everything_;
  Selection nothing_;
};

}  // namespace pdf_xfa::dynamic
