#include "xfa/pdf-xfa/dynamic/resolver.h"

#include <fmt/core.h>

#include <cmath>
#include <limits>
#include <ranges>

#include "base/support/ascii.h"
#include "base/support/log.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "xfa/formcalc-interpreter/budget.h"
#include "xfa/pdf-xfa/merger/exclusion_group.h"

namespace pdf_xfa::dynamic {
namespace {

namespace form = xfa_layout_engine::form;
using formcalc_interpreter::Value;

constexpr size_t kMaxPresenceRecords = 200;
// What costs about as much as one step of the interpreter.
constexpr size_t kPathBytesPerStep = 2;
constexpr size_t kTextBytesPerStep = 64;

// A postcode, an account number or a name, which would not survive being a number.
bool is_only_text(std::string_view number) {
  constexpr auto kExactDigits = std::numeric_limits<double>::digits10;
  if (number.starts_with('+') || number.starts_with('-')) number.remove_prefix(1);
  const auto digits = std::ranges::count_if(number, support::is_ascii_digit);
  return digits == 0 || digits > kExactDigits ||
         (number.size() > 1 && number[0] == '0' && support::is_ascii_digit(number[1]));
}

Value to_value(std::string_view text, bool is_text_edit) {
  const std::string_view trimmed = support::trim(text);
  if (trimmed.empty()) return {};
  const auto number = support::parse_double(trimmed);
  if (!number || !std::isfinite(*number) || (is_text_edit && is_only_text(trimmed))) return text;
  return *number;
}

// What rounding has left of a zero is written as one.
std::string to_text(const Value& value) {
  const double* number = value.as_number();
  if (number != nullptr && std::abs(*number) < std::numeric_limits<double>::epsilon()) return "0";
  return value.to_string_val();
}

}  // namespace

auto FormTreeSomResolver::resolve_path(std::string_view path) -> Result<std::optional<Value>> {
  const Targets targets = find(path, 1);
  if (!targets.nodes.empty()) return read(targets.nodes[0], targets.property);
  LOG_DEBUG("SOM bridge: path not resolved: {}", support::debug_quoted(support::trim(path)));
  return std::nullopt;
}

auto FormTreeSomResolver::resolve_all(std::string_view path) -> Result<std::vector<Value>> {
  // The interpreter refuses more.
  const Targets targets = find(path, formcalc_interpreter::Budget::kMaxWork + 1);
  std::vector<Value> values;
  for (const FormNodeId id : targets.nodes) {
    if (form_.budget.is_exhausted()) break;
    values.push_back(read(id, targets.property));
  }
  return values;
}

auto FormTreeSomResolver::assign_path(std::string_view path, const Value& value) -> Result<bool> {
  const Targets targets = find(path, 1);
  if (targets.nodes.empty()) {
    LOG_DEBUG("SOM bridge: assignment target not found: {}",
              support::debug_quoted(support::trim(path)));
    return false;
  }
  if (targets.property == SomProperty::RawValue) write_raw_value(targets.nodes[0], value);
  if (targets.property == SomProperty::Presence) write_presence(targets.nodes[0], value);
  return true;
}

auto FormTreeSomResolver::count_path_matches(std::string_view path) -> Result<size_t> {
  return find(path, SIZE_MAX).nodes.size();
}

auto FormTreeSomResolver::find(std::string_view text, size_t max_matches) -> Targets {
  ScriptBudget& budget = form_.budget;
  budget.charge_steps(text.size() / kPathBytesPerStep);
  const auto path = budget.is_exhausted() ? std::nullopt : parse_som_path(text);
  if (!path) return {};

  PathMatches matches =
      find_matches(form_.index, *path, current_, max_matches, budget.steps_left());
  budget.charge_steps(matches.visited);
  if (budget.is_exhausted()) return {};
  return {std::move(matches.nodes), path->property};
}

Value FormTreeSomResolver::read(FormNodeId id, SomProperty property) {
  switch (property) {
    case SomProperty::Presence: return form::presence_name(form_.tree.metas[id].presence);
    case SomProperty::SomExpression: return som_expression(id);
    case SomProperty::RawValue: break;
  }
  return read_raw_value(id);
}

Value FormTreeSomResolver::read_raw_value(FormNodeId id) {
  const FormTree& tree = form_.tree;
  const auto convert = [&](std::string_view text, FormNodeId field) {
    form_.budget.charge_steps(text.size() / kTextBytesPerStep);
    return to_value(text, tree.metas[field].field_kind == form::FieldKind::TextEdit);
  };
  if (const auto* field = tree.nodes[id].as<form::Field>()) return convert(field->value, id);
  if (!tree.metas[id].is_excl_group) return {};

  form_.budget.charge_steps(tree.nodes[id].children.size());
  for (const FormNodeId member : tree.nodes[id].children) {
    const auto* field = tree.nodes[member].as<form::Field>();
    if (field == nullptr || field->value.empty()) continue;
    const auto& on_value = tree.metas[member].first_item_text;
    return convert(on_value ? *on_value : field->value, member);
  }
  return {};
}

std::string FormTreeSomResolver::som_expression(FormNodeId id) {
  std::vector<FormNodeId> ancestry;
  for (std::optional node = id; node; node = form_.index.parent(*node)) ancestry.push_back(*node);

  std::string text = "$form";
  for (const FormNodeId node : std::views::reverse(ancestry)) {
    const std::string& name = form_.tree.nodes[node].name;
    if (!name.empty()) text += fmt::format(".{}[{}]", name, form_.index.position_by_name(node));
  }
  form_.budget.charge_steps(ancestry.size() + text.size() / kPathBytesPerStep);
  return text;
}

void FormTreeSomResolver::write_raw_value(FormNodeId id, const Value& value) {
  form::FormNode& node = form_.tree.nodes[id];
  auto* field = node.as<form::Field>();
  if (field == nullptr && !form_.tree.metas[id].is_excl_group) return;

  std::string text = to_text(value);
  form_.budget.charge_steps(node.children.size() + text.size() / kTextBytesPerStep);
  if (field != nullptr && field->value == text) return;
  form_.budget.charge_text(text.size() * std::max<size_t>(node.children.size(), 1));
  if (form_.budget.is_exhausted()) return;

  if (field != nullptr) {
    field->value = std::move(text);
    ++writes_;
  } else {
    writes_ += merger::apply_exclusive_choice_value(form_.tree, node.children, text);
  }
}

void FormTreeSomResolver::write_presence(FormNodeId id, const Value& value) {
  const std::string word = support::to_ascii_lower(support::trim(value.to_string_val()));
  const auto wanted = word == "open" ? Presence::Visible : form::parse_presence(word);
  Presence& presence = form_.tree.metas[id].presence;
  if (!wanted || wanted == presence) return;

  if (auto* log = form_.presence_log; log != nullptr && log->size() < kMaxPresenceRecords) {
    log->push_back({id, form_.tree.nodes[id].name, presence, *wanted});
  }
  presence = *wanted;
  ++writes_;
}

}  // namespace pdf_xfa::dynamic
