// Tells the page areas of a form from the body that flows over them.
#pragma once

#include <vector>

#include "xfa/xfa-layout-engine/layout/outline.h"

namespace xfa_layout_engine::layout {

struct PageAreaInfo {
  types::Size size;
  form::ContentArea content_area;       // the one that the body flows into
  std::vector<FormNodeId> fixed_nodes;  // shown on each of its pages
  bool runtime_instantiated = false;
};

struct PageStructure {
  std::vector<PageAreaInfo> page_areas;
  // A subform that holds page areas has no box: its children stand here in its place.
  std::vector<FormNodeId> content_ids;
};

PageStructure extract_page_structure(const Outline& outline, FormNodeId root);

// A page as large as the node, all of it content area, with nothing fixed on it.
PageAreaInfo bare_page(const form::FormNode& node);

}  // namespace xfa_layout_engine::layout
