// Form trees written as nested expressions.
#pragma once

#include <string>
#include <vector>

#include "xfa/xfa-layout-engine/form.h"

namespace xfa_layout_engine::testing {

struct Sketch {
  form::FormNode node;
  form::FormNodeMeta meta;
  std::vector<Sketch> children;

  Sketch&& at(double x, double y) &&;
  Sketch&& margins(double inset) &&;
  Sketch&& times(uint32_t count) &&;
  Sketch&& span(int32_t columns) &&;
  Sketch&& aligned(types::TextAlign align) &&;

  // `with(&FormNodeMeta::break_before_page, true)`, and the same for the box.
  template <typename T, typename Value>
  Sketch&& with(T form::FormNodeMeta::*member, Value value) && {
    meta.*member = value;
    return std::move(*this);
  }
  template <typename T, typename Value>
  Sketch&& with(T types::BoxModel::*member, Value value) && {
    node.box_model.*member = value;
    return std::move(*this);
  }

  // Adds the children and then the node.
  form::FormNodeId add_to(form::FormTree& tree) const;
};

// An empty field of a fixed size.
Sketch block(std::string name, double width, double height);
// A growable field in 10-point Courier: characters are 6 points wide, and lines 12 high.
Sketch field(std::string name, std::string value);
Sketch subform(std::string name, types::LayoutStrategy layout, std::vector<Sketch> children);
Sketch flow(std::string name, std::vector<Sketch> children);
Sketch row(std::string name, std::vector<Sketch> cells);
Sketch table(std::string name, std::vector<double> columns, std::vector<Sketch> rows);

// Its content area has the given size, lies at the origin and is an inch smaller than the page.
Sketch page_area(double width, double height, std::vector<Sketch> fixed = {});
// The root, over a subform that holds a page set and the body.
Sketch document(std::vector<Sketch> page_areas, std::vector<Sketch> body);

}  // namespace xfa_layout_engine::testing
