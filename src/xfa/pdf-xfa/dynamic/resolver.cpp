/*
 * Answers the paths in FormCalc scripts from a form tree. Each path is parsed and matched against
 * the form's index, giving nodes and the property meant, which is then read or written. Lookups,
 * conversions and writes are charged to the budget that all scripts share; once it is empty,
 * lookups return nothing and values are no longer written. Only real changes add to the write
 * count, because the runner repeats scripts for as long as that count moves.
 */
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

// Further changes are still made, just not logged.
constexpr size_t kMaxPresenceRecords = 200;
// What costs about as much as one step of the interpreter.
constexpr size_t kPathBytesPerStep = 2;
// The division rounds down, so shorter texts cost nothing.
constexpr size_t kTextBytesPerStep = 64;

// Not a postcode, a phone number or the code of an article, which two equal numbers can tell apart.
bool is_plain_number(std::string_view text) {
  // No number that a script writes has more.
  constexpr auto kMaxDigits = std::numeric_limits<double>::max_exponent10 + 1;
  if (text.starts_with('-')) text.remove_prefix(1);
  const auto digits = std::ranges::count_if(text, support::is_ascii_digit);
  const auto points = std::ranges::count(text, '.');
  // The sum equals the length only if no other character occurs. "-0.5", ".5" and "0" pass; "007",
  // "1e5", "+5" and "." do not.
  return digits > 0 && digits <= kMaxDigits && points <= 1 &&
         static_cast<size_t>(digits + points) == text.size() &&
         !(text.size() > 1 && text[0] == '0' && text[1] != '.');
}

// Blank text gives an empty value. " 1.50 " becomes the number 1.5 along with its trimmed
// spelling; text that is no plain number keeps its surrounding spaces.
Value to_value(std::string_view text) {
  const std::string_view trimmed = support::trim(text);
  if (trimmed.empty()) return {};
  if (!is_plain_number(trimmed)) return text;
  return {support::parse_double(trimmed).value_or(0), trimmed};
}

// What rounding has left of a zero is written as one.
std::string to_text(const Value& value) {
  // A value that is no number counts as 1 here and so falls through to its own text. 0.1 + 0.2 -
  // 0.3 leaves about 5.6e-17, which is below epsilon (about 2.2e-16) and becomes "0".
  const double number = std::abs(value.as_number() != nullptr ? *value.as_number() : 1);
  if (number > 0 && number < std::numeric_limits<double>::epsilon()) return "0";
  return value.to_string_val();
}

// What scripts ask of a container, which has no children of these names.
bool is_container_property(std::string_view name) {
  constexpr std::string_view kNames[] = {"index", "instanceIndex", "instanceManager", "parent"};
  return std::ranges::find(kNames, name) != std::end(kNames);
}

}  // namespace

auto FormTreeSomResolver::resolve_path(std::string_view path) -> Result<std::optional<Value>> {
  // Nodes come first, so a node hides a variable of the same name.
  const Targets targets = find(path, 1);
  if (!targets.nodes.empty()) return read(targets.nodes[0], targets.property);
  if (const auto* variable = find_variable(path)) return to_value(variable->text);
  if (names_property(path)) {
    // Makes the runner leave the script out of both the run and the error counter.
    asked_for_unknown_ = true;
    return formcalc_interpreter::runtime_error(fmt::format("unknown property: '{}'", path));
  }
  LOG_DEBUG("SOM bridge: path not resolved: {}", support::debug_quoted(support::trim(path)));
  return std::nullopt;
}

auto FormTreeSomResolver::resolve_all(std::string_view path) -> Result<std::vector<Value>> {
  // The interpreter refuses more.
  const Targets targets = find(path, formcalc_interpreter::Budget::kMaxWork + 1);
  std::vector<Value> values;
  for (const FormNodeId id : targets.nodes) {
    // The list is then cut short, but the runner fails any script that ends with the budget
    // exhausted.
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
  // True means that the target was found, not that it changed: a path to a SOM expression gets
  // here without a write.
  return true;
}

auto FormTreeSomResolver::count_path_matches(std::string_view path) -> Result<size_t> {
  return find(path, SIZE_MAX).nodes.size();
}

auto FormTreeSomResolver::find(std::string_view text, size_t max_matches) -> Targets {
  ScriptBudget& budget = form_.budget;
  // Charged before parsing, so that a very long path costs something even if it is malformed.
  budget.charge_steps(text.size() / kPathBytesPerStep);
  const auto path = budget.is_exhausted() ? std::nullopt : parse_som_path(text);
  if (!path) return {};

  PathMatches matches =
      find_matches(form_.index, *path, current_, max_matches, budget.steps_left());
  budget.charge_steps(matches.visited);
  // Drops matches already found, since the search may have stopped early and the list be
  // incomplete.
  if (budget.is_exhausted()) return {};
  return {std::move(matches.nodes), path->property};
}

const form::Variable* FormTreeSomResolver::find_variable(std::string_view name) {
  const auto& variables = form_.tree.variables;
  const form::Variable* found = nullptr;
  // Goes outwards from the current node, so the innermost scope wins. Within one scope the loop
  // does not stop at a match, so the last declaration wins.
  for (std::optional scope = current_; scope && !found; scope = form_.index.parent(*scope)) {
    form_.budget.charge_steps(variables.size());
    if (form_.budget.is_exhausted()) return nullptr;
    const bool is_outermost = scope == form_.index.root();
    for (const form::Variable& variable : variables) {
      if (variable.name != name) continue;
      // A variable with a scope belongs to an ancestor of that name, or to the current node
      // itself; one without is found only at the root.
      if (variable.scope ? variable.scope == form_.tree.nodes[*scope].name : is_outermost) {
        found = &variable;
      }
    }
  }
  return found;
}

bool FormTreeSomResolver::names_property(std::string_view text) {
  auto path = parse_som_path(text);
  // Drops steps from the end until the rest names a node; the step dropped last is what was asked
  // of it. For "Total.color" with a field Total that is "color", so the answer is yes. For
  // "Page.Missing.color" with a subform Page it is "Missing", which is merely an absent child, so
  // the answer is no.
  while (path && !path->steps.empty()) {
    const SomPath::Step step = std::move(path->steps.back());
    path->steps.pop_back();
    // A bare name has no owner that it could be a property of.
    if (path->steps.empty() && path->start == SomPath::Start::Nearest) return false;
    const PathMatches owners =
        find_matches(form_.index, *path, current_, 1, form_.budget.steps_left());
    form_.budget.charge_steps(owners.visited);
    if (owners.nodes.empty()) continue;
    const form::FormNode& owner = form_.tree.nodes[owners.nodes[0]];
    return !step.descends && (owner.is<form::Field, form::Draw>() ||
                              is_container_property(step.segment.selector.text));
  }
  return false;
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
  const auto convert = [&](std::string_view text) {
    form_.budget.charge_steps(text.size() / kTextBytesPerStep);
    return to_value(text);
  };
  if (const auto* field = tree.nodes[id].as<form::Field>()) {
    // The field may still hold the result of the script's previous run, so the script is shown its
    // original input instead.
    return convert(id == current_ && own_value_ ? *own_value_ : field->value);
  }
  if (!tree.metas[id].is_excl_group) return {};

  form_.budget.charge_steps(tree.nodes[id].children.size());
  // The first member with a value speaks for the group. Its first item text, if it has one, is
  // preferred to the value it holds.
  for (const FormNodeId member : tree.nodes[id].children) {
    const auto* field = tree.nodes[member].as<form::Field>();
    if (field == nullptr || field->value.empty()) continue;
    const auto& on_value = tree.metas[member].first_item_text;
    return convert(on_value ? *on_value : field->value);
  }
  return {};
}

std::string FormTreeSomResolver::som_expression(FormNodeId id) {
  std::vector<FormNodeId> ancestry;
  // Collected from the node up to the root, hence reversed below.
  for (std::optional node = id; node; node = form_.index.parent(*node)) ancestry.push_back(*node);

  std::string text = "$form";
  for (const FormNodeId node : std::views::reverse(ancestry)) {
    const std::string& name = form_.tree.nodes[node].name;
    // Nameless nodes are left out. The third Row gives "Row[2]", as in
    // "$form.form1[0].Row[2].Price[0]".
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
  // Must come before the comparison below. If the input was 5, the field still holds 6 from the
  // last run and the script writes 6, nothing changes, yet its later reads must give 6 and not 5.
  if (id == current_) own_value_.reset();
  // Not counting an unchanged value is what lets the passes of the runner come to rest.
  if (field != nullptr && field->value == text) return;
  // A group is charged as if every member took the text: 10 bytes for 3 members cost 30. A field
  // without children is charged once.
  form_.budget.charge_text(text.size() * std::max<size_t>(node.children.size(), 1));
  if (form_.budget.is_exhausted()) return;

  if (field != nullptr) {
    field->value = std::move(text);
    ++writes_;
  } else {
    // Adds the count that the call returns, which may differ from 1.
    writes_ += merger::apply_exclusive_choice_value(form_.tree, node.children, text);
  }
}

void FormTreeSomResolver::write_presence(FormNodeId id, const Value& value) {
  const std::string word = support::to_ascii_lower(support::trim(value.to_string_val()));
  const auto wanted = word == "open" ? Presence::Visible : form::parse_presence(word);
  Presence& presence = form_.tree.metas[id].presence;
  // Unknown words are ignored without an error, and setting the same presence again is not a
  // change.
  if (!wanted || wanted == presence) return;

  // Has to precede the assignment, as the entry records the old presence.
  if (auto* log = form_.presence_log; log != nullptr && log->size() < kMaxPresenceRecords) {
    log->push_back({id, form_.tree.nodes[id].name, presence, *wanted});
  }
  presence = *wanted;
  ++writes_;
}

}  // namespace pdf_xfa::dynamic
