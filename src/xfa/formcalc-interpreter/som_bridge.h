// How a script reaches the data of its form.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "xfa/formcalc-interpreter/error.h"
#include "xfa/formcalc-interpreter/value.h"

namespace formcalc_interpreter::som_bridge {

// Paths are SOM text as the script wrote it, with computed indexes filled in: "a.b[2]..c".
class SomResolver {
 public:
  virtual ~SomResolver() = default;

  // Nothing if the path names nothing that can be read.
  virtual Result<std::optional<Value>> resolve_path(std::string_view path) = 0;
  // The values of all matches of a path with "[*]". By default, the answer of `resolve_path`.
  virtual Result<std::vector<Value>> resolve_all(std::string_view path);
  // Whether some node took the value.
  virtual Result<bool> assign_path(std::string_view path, const Value& value) = 0;
  virtual Result<size_t> count_path_matches(std::string_view path) = 0;
  virtual Result<bool> exists_path(std::string_view path);
  // By default these two change nothing, and say so.
  virtual Result<bool> add_node(std::string_view parent, std::string_view name, const Value& value);
  virtual Result<bool> remove_node(std::string_view path);
};

// Get, Set, Nodes, Exists, AddNode and RemoveNode, which take their path as a value. Nothing for
// any other name, and when the first argument does not look like a path.
std::optional<Result<Value>> call_som_builtin(SomResolver& resolver, std::string_view name,
                                              std::span<const Value> args);

}  // namespace formcalc_interpreter::som_bridge
