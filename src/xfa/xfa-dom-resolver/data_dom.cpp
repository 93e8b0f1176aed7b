/*
 * Flattens an XML document into a vector of nodes that refer to each other by index, then builds
 * an index from names to nodes. Nodes are appended in document order, and the index is filled
 * parent by parent, so each of its lists is sorted by parent. The lookups by name rely on that:
 * they cut a range of parents out of a list by binary search instead of walking the tree.
 */
#include "xfa/xfa-dom-resolver/data_dom.h"

#include <fmt/core.h>

#include <algorithm>

#include "xfa/xfa-dom-resolver/xhtml.h"

namespace xfa_dom_resolver::data_dom {
namespace {

bool is_schema_nil(const xml::Attribute& attribute) {
  return attribute.name == "nil" &&
         attribute.namespace_uri == "http://www.w3.org/2001/XMLSchema-instance";
}

void read_value(const xml::Node& element, DataNode& node) {
  // An element with child elements gets here only if its one child is an XHTML body, so its text
  // needs the layout rules of rich text.
  node.value = element.elements().empty() ? element.all_text() : xhtml::plain_text(element);
  node.content_type = element.attribute("contentType");
  node.is_nil = std::ranges::any_of(element.attributes(), [](const xml::Attribute& attribute) {
    return is_schema_nil(attribute) && attribute.value == "true";
  });
}

DataNodeId add_node(std::vector<DataNode>& nodes, std::optional<DataNodeId> parent,
                    std::string_view name, std::string_view namespace_uri) {
  const DataNodeId id = nodes.size();
  // Growing the vector can move the nodes, so callers hold ids, not references, across this call.
  DataNode& node = nodes.emplace_back();
  node.parent = parent;
  node.name = name;
  node.namespace_uri = namespace_uri;
  if (parent) nodes[*parent].children.push_back(id);
  return id;
}

}  // namespace

Result<DataDom> DataDom::from_xml(std::string_view text) {
  DataDom dom;
  TRY_ASSIGN(dom.document_, xml::Document::parse(text));
  dom.build_from_xml_node(dom.document_->root(), std::nullopt);
  dom.data_root_ = dom.find_data_root();
  // Parents are visited by rising id. The root is nobody's child and so is in no list.
  for (const DataNode& node : dom.nodes_) {
    for (const DataNodeId child : node.children) {
      dom.by_name_[dom.nodes_[child].name].push_back(child);
    }
  }
  return dom;
}

DataNodeId DataDom::build_from_xml_node(const xml::Node& element,
                                        std::optional<DataNodeId> parent) {
  const DataNodeId id = add_node(nodes_, parent, element.name(), element.namespace_uri());
  if (element.elements().empty() || xhtml::holds_body(element)) {
    read_value(element, nodes_[id]);
    return id;
  }

  nodes_[id].kind = DataNode::Kind::DataGroup;
  for (const xml::Attribute& attribute : element.attributes()) {
    // On a group the nil mark is no data, so it gets no node and doesn't shift the index of the
    // other children.
    if (is_schema_nil(attribute)) continue;
    add_node(nodes_, id, attribute.name, attribute.namespace_uri);
    nodes_.back().is_attribute = true;
    nodes_.back().value = attribute.value;
  }
  // Attributes were added first, so they come before the elements among the children.
  for (const xml::Node& child : element.elements()) build_from_xml_node(child, id);
  return id;
}

DataNodeId DataDom::find_data_root() const {
  DataNodeId current = 0;
  while (nodes_[current].name == "datasets" || nodes_[current].name == "data") {
    const auto& children = nodes_[current].children;
    // From "datasets" an empty "data" is accepted, but from "data" only a group is, so a plain
    // field called "data" inside a record doesn't become the root.
    const auto inner = std::ranges::find_if(children, [&](DataNodeId child) {
      // That of a blank form is empty, and what lies beside it is no data.
      return nodes_[child].name == "data" &&
             (nodes_[child].is_group() || nodes_[current].name == "datasets");
    });
    if (inner == children.end()) break;
    current = *inner;
  }
  return current;
}

Result<std::string_view> DataDom::value(DataNodeId id) const {
  if (id >= nodes_.size()) {
    return fail(XfaDomError{XfaDomError::Kind::NodeNotFound, fmt::format("DataNodeId({})", id)});
  }
  const DataNode& node = nodes_[id];
  if (node.is_group()) {
    return fail(XfaDomError{XfaDomError::Kind::InvalidNodeType,
                            fmt::format("expected DataValue, got DataGroup({})", node.name)});
  }
  return node.value;
}

std::span<const DataNodeId> DataDom::children_by_name(DataNodeId id, std::string_view name) const {
  // The range holds one parent. For the largest id the sum wraps to 0, and the empty range finds
  // nothing.
  return with_parent_in(id, id + 1, name);
}

std::span<const DataNodeId> DataDom::descendants_by_name(DataNodeId id,
                                                         std::string_view name) const {
  // An id outside the DOM gets an empty range, because subtree_end would index past the nodes.
  return with_parent_in(id, id < nodes_.size() ? subtree_end(id) : id, name);
}

// The last child of the last child, and so on down, has the highest id of the subtree; a node
// without children ends at its own id + 1.
DataNodeId DataDom::subtree_end(DataNodeId id) const {
  while (!nodes_[id].children.empty()) id = nodes_[id].children.back();
  return id + 1;
}

std::span<const DataNodeId> DataDom::with_parent_in(DataNodeId first, DataNodeId end,
                                                    std::string_view name) const {
  const auto found = by_name_.find(name);
  if (found == by_name_.end() || end <= first) return {};
  // Listed nodes were all reached as somebody's child, so the parent is set.
  const auto parent = [&](DataNodeId id) { return *nodes_[id].parent; };
  // With parents 2, 4, 4, 7 in the list, first 4 and end 5 give the two middle entries.
  return {std::ranges::lower_bound(found->second, first, {}, parent),
          std::ranges::lower_bound(found->second, end, {}, parent)};
}

}  // namespace xfa_dom_resolver::data_dom
