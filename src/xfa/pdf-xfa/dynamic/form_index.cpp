#include "xfa/pdf-xfa/dynamic/form_index.h"

#include <algorithm>
#include <numeric>
#include <ranges>

#include "base/support/ascii.h"

namespace pdf_xfa::dynamic {
namespace {

namespace form = xfa_layout_engine::form;

constexpr size_t kNoParent = SIZE_MAX;

// In lower case; empty for a kind that no class selects.
std::string_view class_name(const form::FormNode& node) {
  if (node.is<form::Field>()) return "field";
  if (node.is<form::Draw, form::Image>()) return "draw";
  if (node.is<form::Subform, form::Root>()) return "subform";
  if (node.is<form::PageSet>()) return "pageset";
  if (node.is<form::PageArea>()) return "pagearea";
  return {};
}

constexpr std::string_view kExclusionGroupClass = "exclgroup";

}  // namespace

// Sorts by key and then by original position, so nodes with equal keys form one run still in
// preorder, as `within` needs. Keys 5, 2, 5 for nodes a, b, c give 2, 5, 5 and b, a, c.
FormIndex::Table::Table(Nodes ordered, const std::vector<size_t>& their_keys) {
  std::vector<size_t> order(ordered.size());
  std::iota(order.begin(), order.end(), size_t{0});
  std::sort(order.begin(), order.end(), [&](size_t a, size_t b) {
    return std::pair(their_keys[a], a) < std::pair(their_keys[b], b);
  });
  for (const size_t i : order) {
    keys.push_back(their_keys[i]);
    nodes.push_back(ordered[i]);
  }
}

FormIndex::Nodes FormIndex::Table::find(size_t key) const {
  const auto [first, last] = std::equal_range(keys.begin(), keys.end(), key);
  return Nodes(nodes).subspan(first - keys.begin(), last - first);
}

FormIndex::FormIndex(const form::FormTree& tree, Id root)
    : tree_(tree), root_(root), places_(tree.nodes.size()) {
  place_nodes();
  leave_out_stand_ins();
  for (const Id id : everything_.all) {
    by_name_[tree.nodes[id].name].all.push_back(id);
    by_class_[class_name(tree.nodes[id])].all.push_back(id);
    if (tree.metas[id].is_excl_group) by_class_[kExclusionGroupClass].all.push_back(id);
  }
}

void FormIndex::place_nodes() {
  std::vector<Id>& order = everything_.all;
  places_[root_].scope = root_;
  for (std::vector<Id> stack = {root_}; !stack.empty();) {
    const Id id = stack.back();
    stack.pop_back();
    places_[id].begin = order.size();
    order.push_back(id);
    places_[id].end = order.size();

    // Pushed in reverse so that the first child is popped first, which makes the order preorder.
    for (const Id child : std::views::reverse(tree_.nodes[id].children)) {
      Place& place = places_[child];
      // A node keeps the first parent that reaches it, so a shared child or a cycle is not walked
      // twice.
      if (place.parent || child == root_) continue;
      place.parent = id;
      // The scope is the nearest ancestor that is not transparent, or else the root.
      place.scope = is_transparent(id) ? places_[id].scope : id;
      stack.push_back(child);
    }
  }
  // Going backwards meets children before their parents, so an end is final when it is passed up.
  // In a chain of three, the ends 1, 2, 3 all become 3.
  for (auto id = order.rbegin(); *id != root_; ++id) {
    Place& parent = places_[*places_[*id].parent];
    parent.end = std::max(parent.end, places_[*id].end);
  }
}

void FormIndex::leave_out_stand_ins() {
  size_t end = 0;  // of the last stand-in
  std::erase_if(everything_.all, [&](Id id) {
    if (tree_.metas[id].zero_instance_placeholder) end = std::max(end, places_[id].end);
    return places_[id].begin < end;
  });
}

bool FormIndex::is_transparent(Id id) const {
  const form::FormNode& node = tree_.nodes[id];
  return node.is<form::Area>() || tree_.metas[id].is_area ||
         (node.is<form::Subform>() && node.name.empty());
}

bool FormIndex::matches(Id id, const Selector& selector) const {
  const auto is_class = [&](std::string_view name) {
    return support::equals_ignoring_ascii_case(selector.text, name);
  };
  switch (selector.kind) {
    case Selector::Kind::Name: return tree_.nodes[id].name == selector.text;
    case Selector::Kind::Class:
      return is_class(class_name(tree_.nodes[id])) ||
             (tree_.metas[id].is_excl_group && is_class(kExclusionGroupClass));
    case Selector::Kind::AllChildren: break;
  }
  return true;
}

size_t FormIndex::position_by_name(Id id) {
  if (!parent(id)) return 0;
  const Nodes siblings = children(*parent(id), {Selector::Kind::Name, tree_.nodes[id].name});
  // The cut starts at the node itself, so its distance from the first sibling is the count of
  // namesakes before it: 2 for the third.
  return within(id, siblings).data() - siblings.data();
}

FormIndex::Nodes FormIndex::children(Id id, const Selector& selector) {
  const Selection& selection = select(selector);
  const Nodes direct = selection.by_parent.find(id);
  if (!direct.empty() || selector.kind != Selector::Kind::Name) return direct;

  // With no direct child of that name, looks through transparent containers. The scope list may
  // reach beyond a transparent `id`, so `within` narrows it.
  const Nodes inside =
      within(id, selection.by_scope.find(is_transparent(id) ? places_[id].scope : id));
  // The node can be in its own list, since the root is its own scope and a transparent node shares
  // the scope of its contents.
  return inside.subspan(!inside.empty() && inside.front() == id ? 1 : 0);
}

FormIndex::Nodes FormIndex::subtree(Id id, const Selector& selector,
                                    std::optional<size_t> position) {
  const Selection& selection = select(selector);
  // Includes `id` itself if it matches. A position counts from 0 among the matches under the same
  // parent, not across the subtree.
  return within(id, position ? selection.by_position.find(*position) : Nodes(selection.all));
}

const FormIndex::Selection& FormIndex::select(const Selector& selector) {
  const auto find = [&](auto& selections, std::string_view key) {
    const auto found = selections.find(key);
    return found != selections.end() ? &found->second : &nothing_;
  };
  Selection* selection = &everything_;
  if (selector.kind == Selector::Kind::Name) selection = find(by_name_, selector.text);
  if (selector.kind == Selector::Kind::Class) {
    // Class keys are in lower case, while names must match exactly.
    selection = find(by_class_, support::to_ascii_lower(selector.text));
  }
  if (!selection->has_tables) build_tables(*selection);
  return *selection;
}

void FormIndex::build_tables(Selection& selection) const {
  std::vector<size_t> parents, scopes, positions;
  std::unordered_map<size_t, size_t> children_seen;
  for (const Id id : selection.all) {
    parents.push_back(places_[id].parent.value_or(kNoParent));
    scopes.push_back(places_[id].scope);
    // Numbers the matches under each parent: parents a, a, b give 0, 1, 0.
    positions.push_back(children_seen[parents.back()]++);
  }
  selection.by_parent = Table(selection.all, parents);
  selection.by_scope = Table(selection.all, scopes);
  selection.by_position = Table(selection.all, positions);
  selection.has_tables = true;
}

// Needs `nodes` in preorder. Keeps those that begin inside the range of `id`, with `id` included.
FormIndex::Nodes FormIndex::within(Id id, Nodes nodes) const {
  const auto order = [&](Id node) { return places_[node].begin; };
  return {std::ranges::lower_bound(nodes, places_[id].begin, {}, order),
          std::ranges::lower_bound(nodes, places_[id].end, {}, order)};
}

}  // namespace pdf_xfa::dynamic
