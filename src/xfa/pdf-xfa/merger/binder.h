// Which data go with which part of a template.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "base/support/work.h"
#include "xfa/pdf-xfa/merger/blueprint.h"
#include "xfa/xfa-dom-resolver/data_dom.h"

namespace pdf_xfa::merger {

using xfa_dom_resolver::data_dom::DataDom;
using xfa_dom_resolver::data_dom::DataNodeId;

// One instance of a repeated container, while it is being merged.
struct Instance {
  std::string_view record_name;      // of the data nodes that its siblings stand for
  std::optional<DataNodeId> record;  // absent if the data had none left for it
  const Instance* outer = nullptr;
};

// Where in the data a node is merged.
struct Scope {
  std::optional<DataNodeId> context;
  const Instance* instance = nullptr;  // the innermost
};

struct Binding {
  std::optional<DataNodeId> context;  // for the node's children
  OptionalText value = {};            // of a field or an exclusion group
};

// Is asked about the nodes of one merge, in document order: siblings of one name take the data
// nodes of that name in turn. It borrows the data.
class Binder {
 public:
  explicit Binder(const DataDom& data);

  // Of a field or a container that does not repeat.
  Binding bind(const Blueprint& blueprint, Scope scope);
  // Of one instance of a repeated container, which `scope.instance` describes.
  Binding bind_instance(const Blueprint& blueprint, Scope scope);
  // The data nodes for which a repeated container makes instances. They last as long as the binder.
  std::span<const DataNodeId> records(const Blueprint& blueprint, Scope scope);
  static std::string_view record_name(const Blueprint& blueprint);

  // What a value named "presence" in the context itself says.
  std::optional<form::Presence> presence(Scope scope) const;

 private:
  using Matches = std::span<const DataNodeId>;
  using Key = std::pair<const Blueprint*, DataNodeId>;

  Matches resolve_ref(const Blueprint& blueprint, Scope scope);
  Matches resolve_from(const Blueprint& blueprint, DataNodeId start);
  std::optional<DataNodeId> take_next(Matches matches, Scope scope);
  std::optional<DataNodeId> take_by_name(std::string_view name, Scope scope);

  OptionalText value_of(std::optional<DataNodeId> id) const;
  OptionalText lookup_value_by_name(const Blueprint& blueprint, Scope scope);
  OptionalText find_value_in_descendants(const Blueprint& blueprint, DataNodeId group, Scope scope);
  bool is_record_name(std::string_view name, Scope scope);

  const DataDom& data_;
  std::optional<DataNodeId> first_record_;
  // How many of a list of matches are taken, by its first.
  std::unordered_map<DataNodeId, size_t> taken_;
  // Rows ask the same of the nodes that they share.
  std::map<Key, std::vector<DataNodeId>> resolved_;
  std::map<Key, OptionalText> searched_;
  support::WorkTally work_;
};

}  // namespace pdf_xfa::merger
