// The data of a form: groups and values read from its datasets packet.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "xfa/xfa-dom-resolver/error.h"
#include "xfa/xfa-dom-resolver/xml.h"

namespace xfa_dom_resolver::data_dom {

// An index into `DataDom::nodes()`.
using DataNodeId = size_t;

// An element with child elements is a group. Any other, and an attribute of a group, is a value;
// so is rich text, as its plain words. The views live as long as the DOM.
struct DataNode {
  enum class Kind : uint8_t { DataGroup, DataValue };

  Kind kind = Kind::DataValue;
  bool is_attribute = false;
  bool is_nil = false;
  std::optional<DataNodeId> parent;
  std::string_view name;
  std::string_view namespace_uri;
  std::vector<DataNodeId> children;  // of a group: its attributes, then its elements
  std::string value;
  std::optional<std::string_view> content_type;

  bool is_group() const { return kind == Kind::DataGroup; }
};

// Constant once built: safe to read from any thread.
class DataDom {
 public:
  // No data: no nodes and no root.
  DataDom() = default;

  // Fails as `xml::Document::parse` does.
  static Result<DataDom> from_xml(std::string_view text);

  // The node under which bound data lives: the innermost "data" below "datasets", or else the
  // document element.
  std::optional<DataNodeId> data_root() const { return data_root_; }
  // In document order, so a subtree has consecutive ids.
  std::span<const DataNode> nodes() const { return nodes_; }

  // Fails for a group and for an id outside the DOM.
  Result<std::string_view> value(DataNodeId id) const;
  // None for a value and for an id outside the DOM.
  std::span<const DataNodeId> children_by_name(DataNodeId id, std::string_view name) const;
  // In the order of a search that looks at a group's own children before it enters any of them.
  std::span<const DataNodeId> descendants_by_name(DataNodeId id, std::string_view name) const;
  // The id after that of the last descendant of `id`, which is in the DOM.
  DataNodeId subtree_end(DataNodeId id) const;

 private:
  DataNodeId build_from_xml_node(const xml::Node& element, std::optional<DataNodeId> parent);
  DataNodeId find_data_root() const;
  std::span<const DataNodeId> with_parent_in(DataNodeId first, DataNodeId end,
                                             std::string_view name) const;

  std::optional<xml::Document> document_;
  std::optional<DataNodeId> data_root_;
  std::vector<DataNode> nodes_;
  std::unordered_map<std::string_view, std::vector<DataNodeId>> by_name_;  // sorted by parent
};

}  // namespace xfa_dom_resolver::data_dom
