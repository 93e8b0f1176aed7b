/*
 * Walks the form from its root and sorts what it finds into page areas and body content, both in
 * document order. Containers that hold pages are dissolved into their children, while other
 * content is listed whole by its id. Each page area is reduced to its size, one content area and
 * the nodes fixed on it.
 */
#include "xfa/xfa-layout-engine/layout/page_structure.h"

#include <algorithm>
#include <cmath>

namespace xfa_layout_engine::layout {
namespace {

using namespace form;

// The first that is nearly as large as the largest.
const ContentArea& primary_content_area(std::span<const ContentArea> areas) {
  const auto surface = [](const ContentArea& area) { return area.width * area.height; };
  double largest = surface(areas.front());
  for (const ContentArea& area : areas) largest = std::fmax(largest, surface(area));
  for (const ContentArea& area : areas) {
    // Of surfaces 92 and 100 the first is taken, since it reaches 90 percent of the largest. The
    // list must not be empty.
    if (surface(area) >= 0.9 * largest) return area;
  }
  return areas.front();
}

PageAreaInfo read_page_area(const Outline& outline, FormNodeId id) {
  const FormNode& node = outline.node(id);
  // A page area without content areas keeps the whole page as its content area.
  PageAreaInfo info = bare_page(node);
  info.runtime_instantiated = outline.meta(id).runtime_instantiated;
  if (const auto& areas = node.as<PageArea>()->content_areas; !areas.empty()) {
    info.content_area = primary_content_area(areas);
  }
  for (const FormNodeId child : node.children) {
    if (outline.meta(child).presence == Presence::Visible &&
        outline.node(child).is<Subform, Area, ExclGroup, Draw, Image, Field>()) {
      info.fixed_nodes.push_back(child);
    }
  }
  return info;
}

void add_page_areas(const Outline& outline, NodeIds ids, PageStructure& structure) {
  for (const FormNodeId id : ids) {
    if (outline.node(id).is<PageArea>()) {
      structure.page_areas.push_back(read_page_area(outline, id));
    }
  }
}

bool holds_page_set(const Outline& outline, const FormNode& node) {
  return std::ranges::any_of(node.children,
                             [&](FormNodeId child) { return outline.node(child).is<PageSet>(); });
}

void add_children(const Outline& outline, FormNodeId parent, PageStructure& structure) {
  for (const FormNodeId& id : outline.node(parent).children) {
    const FormNode& node = outline.node(id);
    if (node.is<PageSet, PageArea>()) {
      // Only page areas directly inside the set are taken. A lone page area is passed as a span of
      // one, which is why the loop holds `id` by reference.
      add_page_areas(outline, node.is<PageSet>() ? node.children : NodeIds(&id, 1), structure);
      continue;
    }
    if (node.is<SubformSet>() || (is_subform_like(node) && holds_page_set(outline, node))) {
      add_children(outline, id, structure);
      continue;
    }
    if (is_subform_like(node) && node.layout == types::LayoutStrategy::TopToBottom) {
      // Whether a vertical subform holds pages shows only after walking it. If the walk adds page
      // areas, the children it listed stay. If not, their ids are cut off again and the subform is
      // listed whole: a list of 4 that grew to 7 returns to 4 and ends at 5.
      const size_t page_areas = structure.page_areas.size();
      const size_t content_ids = structure.content_ids.size();
      add_children(outline, id, structure);
      if (structure.page_areas.size() > page_areas) continue;
      structure.content_ids.resize(content_ids);
    }
    structure.content_ids.push_back(id);
  }
}

}  // namespace

PageStructure extract_page_structure(const Outline& outline, FormNodeId root) {
  PageStructure structure;
  add_children(outline, root, structure);
  return structure;
}

PageAreaInfo bare_page(const FormNode& node) {
  PageAreaInfo info;
  // Width and height fall back to the default separately.
  info.size = {node.box_model.width.value_or(types::kDefaultPageSize.width),
               node.box_model.height.value_or(types::kDefaultPageSize.height)};
  info.content_area.width = info.size.width;
  info.content_area.height = info.size.height;
  return info;
}

}  // namespace xfa_layout_engine::layout
