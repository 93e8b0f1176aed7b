/*
 * Works out once, for each node of a form, how deep its subtree is, how often it occurs, how large
 * it becomes when repeated, and whether it shows anything. `create` examines the nodes by index,
 * and `examine` finishes the children before `summarise` combines their facts, so later queries
 * are mere lookups. Expansion and size checks use the same stored occurrence counts. `create` does
 * not check the expanded size; that takes a separate call to `check_size`.
 */
#include "xfa/xfa-layout-engine/layout/outline.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/unicode.h"
#include "xfa/xfa-layout-engine/layout.h"

namespace xfa_layout_engine::layout {
namespace {

using namespace form;

bool is_leaf(const FormNode& node) { return node.is<Field, Draw, Image>(); }

// Expects a leaf: what is neither field nor image is read as a draw. A draw that holds a figure
// instead of text is not blank.
bool leaf_is_blank(const FormNode& node) {
  if (const auto* field = node.as<Field>()) return field->value.empty();
  if (const auto* image = node.as<Image>()) return image->bytes().empty();
  const auto* text = std::get_if<Text>(&node.as<Draw>()->content);
  return text != nullptr && text->text.empty();
}

bool is_drawn(const BorderStyle& border) {
  // A fill is enough by itself, while a border needs both a thickness and a visible edge.
  return border.fill_color ||
         (border.border_thickness && std::ranges::count(border.edge_visible, true) > 0);
}

bool is_framed(const FormNodeStyle& style) {
  return is_drawn(style) || (style.widget_border && is_drawn(*style.widget_border));
}

// A field of spaces has no value here, although `leaf_is_blank` does not call it blank.
bool has_value(const FormNode& node) {
  return node.is<Field>() && !support::trim(node.as<Field>()->value).empty();
}

// Whether anything of it is to be seen, frames aside.
bool shows_content(const FormNode& node, const FormNodeMeta& meta) {
  if (!node.is<Field>()) return !leaf_is_blank(node);
  return has_value(node) || node.box_model.caption || meta.field_kind == FieldKind::CheckButton ||
         meta.field_kind == FieldKind::RadioButton;
}

bool takes_part_in_flow(const FormNode& node, const FormNodeMeta& meta) {
  constexpr double kBreakMarkerHeight = 50;
  const auto& height = node.box_model.height;
  // A node that only forces a break is left out of the flow if its fixed height is under the
  // limit: 20 is dropped, 50 stays.
  const bool is_marker = meta.break_before_content_area && height && *height < kBreakMarkerHeight;
  return takes_room(meta.presence) && !is_marker;
}

}  // namespace

Result<Outline> Outline::create(const FormTree& tree) {
  Outline outline(tree);
  for (FormNodeId id = 0; id < tree.nodes.size(); ++id) {
    if (!outline.examine(id, kMaxDepth)) {
      return fail(LayoutError{.detail = fmt::format("form is nested over {} deep", kMaxDepth)});
    }
    for (const FormNodeId child : tree.nodes[id].children) {
      // If several nodes list the same child, the one with the lowest index remains its parent.
      if (!outline.facts_[child].parent) outline.facts_[child].parent = id;
    }
  }
  return outline;
}

bool Outline::examine(FormNodeId id, size_t levels_left) {
  // A subtree examined earlier is judged by its stored depth: with three levels it fails where
  // only two are left.
  if (facts_[id].levels != 0) return facts_[id].levels <= levels_left;
  // Also ends a cycle, whose nodes have no stored depth yet and so use up the levels.
  if (levels_left == 0) return false;
  uint16_t below = 0;
  for (const FormNodeId child : node(id).children) {
    if (!examine(child, levels_left - 1)) return false;
    below = std::max(below, facts_[child].levels);
  }
  facts_[id].levels = below + 1;
  summarise(id);
  return true;
}

void Outline::summarise(FormNodeId id) {
  const FormNode& node = this->node(id);
  Facts& facts = facts_[id];
  if (is_leaf(node)) {
    facts.blank = leaf_is_blank(node);
    facts.has_leaf = true;
    facts.shows_value = has_value(node);
    facts.shows_anything = shows_content(node, meta(id));
  } else if (!node.is<PageSet, PageArea>()) {
    // Page sets and page areas do not pass on what they hold. A hidden child still counts for
    // `blank` and `has_leaf`, but its own `shows_` facts were cleared before.
    for (const FormNodeId child : node.children) {
      const Facts& inner = facts_[child];
      facts.blank &= inner.blank;
      facts.has_leaf |= inner.has_leaf;
      facts.shows_anything |= inner.shows_anything;
      facts.shows_value |= inner.shows_value;
    }
  }
  facts.shows_anything |= is_framed(*meta(id).style);
  facts.expanded_size = 1 + expanded_size(node.children);
  // Reads `blank` and `has_leaf`, so those must be complete by now.
  facts.occurrences = occurrences(id);
  if (facts.occurrences == 0 || meta(id).presence == Presence::Invisible) {
    facts.shows_anything = facts.shows_value = false;
  }
}

uint32_t Outline::occurrences(FormNodeId id) const {
  const FormNode& node = this->node(id);
  if (!takes_part_in_flow(node, meta(id))) return 0;

  const Facts& facts = facts_[id];
  const auto& [min, max, initial] = node.occur;
  const bool repeats = !max || *max >= 2;
  // Blank content that may repeat is cut to its minimum: with min 1 and initial 3 it occurs once,
  // but three times when filled in.
  const uint32_t count =
      repeats && facts.has_leaf && facts.blank ? std::min(min, initial) : initial;
  // An optional subform with something to show is shown once.
  return count == 0 && facts.has_leaf && is_subform_like(node) ? 1 : count;
}

uint64_t Outline::expanded_size(NodeIds ids) const {
  uint64_t size = 0;
  for (const FormNodeId id : ids) {
    size += facts_[id].expanded_size * facts_[id].occurrences;
    // Capping at each step keeps nested repeats from multiplying on. One above the limit is enough
    // for `check_size` to fail.
    size = std::min<uint64_t>(size, kMaxExpandedNodes + 1);
  }
  return size;
}

Result<> Outline::check_size(NodeIds ids) const {
  if (expanded_size(ids) <= kMaxExpandedNodes) return {};
  return fail(LayoutError{.detail = fmt::format("form has over {} nodes", kMaxExpandedNodes)});
}

bool Outline::lies_within(FormNodeId id, FormNodeId ancestor) const {
  for (std::optional<FormNodeId> at = id; at; at = parent(*at)) {
    if (*at == ancestor) return true;
  }
  return false;
}

size_t Outline::count_occurrences(NodeIds ids) const {
  size_t count = 0;
  for (const FormNodeId id : ids) count += facts_[id].occurrences;
  return count;
}

std::vector<FormNodeId> Outline::expand_occur(NodeIds ids) const {
  std::vector<FormNodeId> expanded;
  expanded.reserve(count_occurrences(ids));
  for (const FormNodeId id : ids) expanded.insert(expanded.end(), facts_[id].occurrences, id);
  return expanded;
}

}  // namespace xfa_layout_engine::layout
