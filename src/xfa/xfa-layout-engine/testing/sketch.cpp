/*
 * Builds small form trees for tests from nested values. The functions make a sketch of a node with
 * its children, the chained methods adjust it, and adding the outermost sketch to a tree copies
 * the whole structure in. A sketch stays usable afterwards and can be added again.
 */
#include "xfa/xfa-layout-engine/testing/sketch.h"

namespace xfa_layout_engine::testing {
namespace {

using types::LayoutStrategy;

Sketch sketch(std::string name, form::FormNodeType type, std::vector<Sketch> children = {}) {
  Sketch made;
  made.node.name = std::move(name);
  made.node.node_type = std::move(type);
  made.children = std::move(children);
  return made;
}

}  // namespace

// Works on temporaries, so a named sketch is copied first, as in `Sketch(part).at(0, 50)`. The
// reference returned is to the same object and must be used within the expression.
Sketch&& Sketch::at(double x, double y) && {
  node.box_model.x = x;
  node.box_model.y = y;
  return std::move(*this);
}

Sketch&& Sketch::margins(double inset) && {
  types::BoxModel& box = node.box_model;
  box.top_inset = box.right_inset = box.bottom_inset = box.left_inset = inset;
  return std::move(*this);
}

Sketch&& Sketch::times(uint32_t count) && {
  node.occur = {count, count, count};
  return std::move(*this);
}

Sketch&& Sketch::span(int32_t columns) && {
  node.column_span = columns;
  return std::move(*this);
}

Sketch&& Sketch::aligned(types::TextAlign align) && {
  // The style may be shared with other nodes, so a copy is changed and put in its place.
  auto style = std::make_shared<form::FormNodeStyle>(*meta.style);
  style->h_align = align;
  meta.style = std::move(style);
  return std::move(*this);
}

form::FormNodeId Sketch::add_to(form::FormTree& tree) const {
  form::FormNode added = node;
  // Children go in first, because the parent stores their ids. The outermost sketch therefore
  // becomes the last node.
  for (const Sketch& child : children) added.children.push_back(child.add_to(tree));
  return tree.add_node_with_meta(std::move(added), meta);
}

Sketch block(std::string name, double width, double height) {
  // A field without a value takes up room but has no text.
  return field(std::move(name), "")
      .with(&types::BoxModel::width, width)
      .with(&types::BoxModel::height, height);
}

Sketch field(std::string name, std::string value) {
  Sketch made = sketch(std::move(name), form::Field{std::move(value)});
  made.node.font_metrics.family = text::FontFamily::Monospace;
  return made;
}

Sketch subform(std::string name, LayoutStrategy layout, std::vector<Sketch> children) {
  Sketch made = sketch(std::move(name), form::Subform{}, std::move(children));
  made.node.layout = layout;
  return made;
}

Sketch flow(std::string name, std::vector<Sketch> children) {
  return subform(std::move(name), LayoutStrategy::TopToBottom, std::move(children));
}

Sketch row(std::string name, std::vector<Sketch> cells) {
  return subform(std::move(name), LayoutStrategy::Row, std::move(cells));
}

Sketch table(std::string name, std::vector<double> columns, std::vector<Sketch> rows) {
  Sketch made = subform(std::move(name), LayoutStrategy::Table, std::move(rows));
  made.node.column_widths = std::move(columns);
  return made;
}

Sketch page_area(double width, double height, std::vector<Sketch> fixed) {
  form::ContentArea area;
  area.width = width;
  area.height = height;
  // The page is 72 points larger than its content area each way: 200 by 100 gives 272 by 172.
  return sketch("", form::PageArea{{area}}, std::move(fixed))
      .with(&types::BoxModel::width, width + 72)
      .with(&types::BoxModel::height, height + 72);
}

Sketch document(std::vector<Sketch> page_areas, std::vector<Sketch> body) {
  // The page set goes before the body, inside the same subform.
  body.insert(body.begin(), sketch("", form::PageSet{}, std::move(page_areas)));
  Sketch root = sketch("root", form::Root{});
  root.children.push_back(flow("form", std::move(body)));
  return root;
}

}  // namespace xfa_layout_engine::testing
