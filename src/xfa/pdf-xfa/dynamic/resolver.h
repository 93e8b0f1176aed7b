// How FormCalc scripts read and write a form tree.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "xfa/formcalc-interpreter/som_bridge.h"
#include "xfa/pdf-xfa/dynamic/outcome.h"
#include "xfa/pdf-xfa/dynamic/som_path.h"

namespace pdf_xfa::dynamic {

// What all the scripts of a form may spend together. Once either runs out, both have, and the form
// is shown without what the other scripts would have computed.
class ScriptBudget {
 public:
  uint64_t steps_left() const { return steps_; }
  bool is_exhausted() const { return steps_ == 0; }

  void charge_steps(uint64_t steps) { steps_ -= std::min(steps, steps_); }
  // For text that is written into the tree.
  void charge_text(uint64_t bytes) {
    if (bytes > text_) steps_ = 0;
    text_ -= std::min(bytes, text_);
  }

 private:
  uint64_t steps_ = 20'000'000;
  uint64_t text_ = 256 << 20;
};

// A form while its scripts run: they change its values and presences, never its shape.
struct ScriptedForm {
  ScriptedForm(FormTree& tree, FormNodeId root) : tree(tree), index(tree, root) {}

  FormTree& tree;
  FormIndex index;
  ScriptBudget budget;
  std::vector<PresenceMutationEntry>* presence_log = nullptr;  // null to keep none
};

// Serves one script of the node `current`. A path that names nothing is no error, but reading a
// property that is not known here is one; with the budget exhausted, nothing is found and nothing
// written.
class FormTreeSomResolver final : public formcalc_interpreter::som_bridge::SomResolver {
 public:
  using Value = formcalc_interpreter::Value;
  template <typename T>
  using Result = formcalc_interpreter::Result<T>;

  // Until the script writes to `current`, if that is a field, it reads `own_value` there.
  FormTreeSomResolver(ScriptedForm& form, FormNodeId current, std::string_view own_value)
      : form_(form), current_(current), own_value_(own_value) {}

  Result<std::optional<Value>> resolve_path(std::string_view path) override;
  Result<std::vector<Value>> resolve_all(std::string_view path) override;
  Result<bool> assign_path(std::string_view path, const Value& value) override;
  Result<size_t> count_path_matches(std::string_view path) override;

  // Sets the value of a field or an exclusion group. Other nodes have none.
  void write_raw_value(FormNodeId id, const Value& value);

  // The number of nodes changed so far.
  uint64_t writes() const { return writes_; }
  // Whether the script ended because it read a property that is not known here.
  bool asked_for_unknown() const { return asked_for_unknown_; }

 private:
  struct Targets {
    std::vector<FormNodeId> nodes;
    SomProperty property = SomProperty::RawValue;
  };

  Targets find(std::string_view text, size_t max_matches);
  // A text that the form declares, by its plain name. Null if none is in reach.
  const xfa_layout_engine::form::Variable* find_variable(std::string_view name);
  // Whether a path that names no node asks for a property that nodes do not have here.
  bool names_property(std::string_view text);
  Value read(FormNodeId id, SomProperty property);
  Value read_raw_value(FormNodeId id);
  std::string som_expression(FormNodeId id);
  void write_presence(FormNodeId id, const Value& value);

  ScriptedForm& form_;
  FormNodeId current_;
  std::optional<std::string_view> own_value_;
  uint64_t writes_ = 0;
  bool asked_for_unknown_ = false;
};

}  // namespace pdf_xfa::dynamic
