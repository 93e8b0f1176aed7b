/*
 * Carries out the built-in functions that take a path as a value by passing them to a
 * `SomResolver`, and supplies that class's default answers. `call_som_builtin` finds the handler
 * by name and turns the first argument into text, which must look like a path. The handler then
 * gets the path and the full argument list, so its other arguments start at `args[1]`.
 */
#include "xfa/formcalc-interpreter/som_bridge.h"

#include <fmt/core.h>

#include "base/support/ascii.h"

namespace formcalc_interpreter::som_bridge {
namespace {

using Args = std::span<const Value>;

bool looks_like_som_path(std::string_view text) {
  // Text with a scheme often holds dots as well, so it is ruled out before they are looked for.
  if (support::contains(text, "://")) return false;
  return text.starts_with('$') || text.starts_with('!') || text == "this" ||
         text.find_first_of(".[") != std::string_view::npos;
}

Result<Value> som_get(SomResolver& resolver, std::string_view path, Args) {
  TRY_ASSIGN(auto value, resolver.resolve_path(path));
  // A path that finds nothing reads as null, whereas `som_set` treats it as an error.
  return std::move(value).value_or(Value());
}

Result<Value> som_set(SomResolver& resolver, std::string_view path, Args args) {
  // The path counts as an argument, so two means a path and a value.
  if (args.size() < 2) return fail(FormCalcError::arg_count("Set", "2", args.size()));
  TRY_ASSIGN(const bool taken, resolver.assign_path(path, args[1]));
  if (!taken) return runtime_error(fmt::format("Set: no node found for path '{}'", path));
  return args[1];
}

Result<Value> som_nodes(SomResolver& resolver, std::string_view path, Args) {
  TRY_ASSIGN(const size_t count, resolver.count_path_matches(path));
  return static_cast<double>(count);
}

Result<Value> som_exists(SomResolver& resolver, std::string_view path, Args) {
  return resolver.exists_path(path).map(Value::truth);
}

Result<Value> som_add_node(SomResolver& resolver, std::string_view path, Args args) {
  if (args.size() < 2) return fail(FormCalcError::arg_count("AddNode", "2-3", args.size()));
  TRY_ASSIGN(const bool added,
             resolver.add_node(path, args[1].to_string_val(), args.size() > 2 ? args[2] : Value()));
  if (!added) return runtime_error(fmt::format("AddNode: no parent found for path '{}'", path));
  return 1.0;
}

Result<Value> som_remove_node(SomResolver& resolver, std::string_view path, Args) {
  return resolver.remove_node(path).map(Value::truth);
}

constexpr std::pair<std::string_view, decltype(&som_get)> kBuiltins[] = {
    {"Get", som_get},       {"Set", som_set},          {"Nodes", som_nodes},
    {"Exists", som_exists}, {"AddNode", som_add_node}, {"RemoveNode", som_remove_node}};

}  // namespace

Result<std::vector<Value>> SomResolver::resolve_all(std::string_view path) {
  TRY_ASSIGN(auto value, resolve_path(path));
  return value ? std::vector{*std::move(value)} : std::vector<Value>();
}

Result<bool> SomResolver::exists_path(std::string_view path) {
  TRY_ASSIGN(const size_t count, count_path_matches(path));
  return count > 0;
}

// This answer makes `som_add_node` fail with a runtime error, while the one from `remove_node`
// reaches the script as 0.
Result<bool> SomResolver::add_node(std::string_view, std::string_view, const Value&) {
  return false;
}

Result<bool> SomResolver::remove_node(std::string_view) { return false; }

std::optional<Result<Value>> call_som_builtin(SomResolver& resolver, std::string_view name,
                                              Args args) {
  for (const auto& [known, call] : kBuiltins) {
    // Without arguments there is no path to test, so the result is the same as for an unknown
    // name.
    if (args.empty() || !support::equals_ignoring_ascii_case(name, known)) continue;
    // Handlers see this text through a view, so it has to outlive the call.
    const std::string path = args[0].to_string_val();
    if (looks_like_som_path(path)) return call(resolver, path, args);
  }
  return std::nullopt;
}

}  // namespace formcalc_interpreter::som_bridge
