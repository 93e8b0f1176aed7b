// The host to which the script phase hands a form's JavaScript if asked to run it. The only one,
// NullRuntime, runs nothing.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/support/result.h"
#include "xfa/xfa-dom-resolver/data_dom.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::js_runtime {

using xfa_layout_engine::form::FormNodeId;
using xfa_layout_engine::form::FormTree;

struct SandboxError {
  enum class Kind : uint8_t {
    NotCompiledIn,
    ScriptTooLarge,
    TimeBudgetExceeded,
    MemoryBudgetExceeded,
    StackOverflow,
    ActivityDenied,
    NoHostBindings,
    Panic,
    Script,
    RegexRejected,
    WallTimeFallback,
  };

  Kind kind;
  std::string detail = {};  // of ActivityDenied and of the last four

  std::string message() const;
};

using Status = support::Result<void, SandboxError>;

// What a host counts.
struct RuntimeMetadata {
  uint64_t js_executed = 0;
  uint64_t js_runtime_errors = 0;
  uint64_t js_timeouts = 0;
  uint64_t js_oom = 0;
  uint64_t js_host_calls = 0;
  uint64_t js_mutations = 0;
  uint64_t js_instance_writes = 0;
  uint64_t js_list_writes = 0;
  uint64_t js_binding_errors = 0;
  uint64_t js_resolve_failures = 0;
  uint64_t js_data_reads = 0;
  uint64_t js_unsupported_host_calls = 0;
  uint64_t js_probe_skips = 0;

  uint64_t variables_scripts_collected = 0;
  uint64_t variables_data_items_collected = 0;
  uint64_t script_objects_registered = 0;
  uint64_t script_objects_register_failed = 0;
  uint64_t script_objects_subform_scoped = 0;

  uint64_t som_lookups_total = 0;
  uint64_t som_lookup_successes = 0;
  uint64_t som_lookup_failures = 0;
  uint64_t som_lookup_ambiguous = 0;
  uint64_t som_subform_scripts_exposed = 0;
  uint64_t som_occur_path_refs = 0;

  uint64_t occur_lookups_total = 0;
  uint64_t occur_lookup_successes = 0;
  uint64_t occur_lookup_failures = 0;
  uint64_t occur_property_reads = 0;
  uint64_t occur_property_writes = 0;
  uint64_t occur_min_writes = 0;
  uint64_t occur_max_writes = 0;
  uint64_t occur_mutations_captured = 0;

  // Counted by the script phase.
  uint64_t occur_mutations_applied = 0;
  uint64_t occur_mutations_skipped = 0;
  uint64_t occur_application_ambiguous = 0;
  uint64_t occur_application_targets = 0;
};

// A change to a node's occurrence rule that a script asked for.
struct OccurMutation {
  std::string property;  // only "min" is acted on
  FormNodeId node = 0;
  int64_t value = 0;
};

struct SomFailEntry {
  std::string path;
  std::string node_name;
  std::string activity;
  uint64_t count = 0;
};

struct InstanceWriteEntry {
  std::string operation;
  std::string node_name;
  std::string activity;
  FormNodeId node_id = 0;
  uint64_t script_idx = 0;
  uint64_t count_before = 0;
  uint64_t count_after = 0;
};

struct RuntimeDiagLogs {
  std::vector<SomFailEntry> som_failures;
  std::vector<InstanceWriteEntry> instance_writes;
};

using Activity = std::optional<std::string_view>;

// Used by one thread at a time.
class XfaJsRuntime {
 public:
  virtual ~XfaJsRuntime() = default;

  virtual Status init() = 0;
  virtual Status reset_for_new_document() = 0;
  // The host may change the tree until it is given null.
  virtual Status set_form_handle(FormTree* /*tree*/, FormNodeId /*root*/) { return {}; }
  virtual void set_data_handle(const xfa_dom_resolver::data_dom::DataDom* /*data*/) {}
  virtual void set_declared_subform_names(std::set<std::string>&& /*names*/) {}
  virtual Status reset_per_script(FormNodeId /*owner*/, Activity) { return {}; }
  virtual Status set_static_page_count(size_t /*pages*/) { return {}; }
  virtual void set_presave_gate(bool /*open*/) {}
  virtual Status execute_script(Activity activity, std::string_view script) = 0;

  // Each hands over what has gathered since it was last called.
  virtual RuntimeMetadata take_metadata() = 0;
  virtual std::vector<OccurMutation> take_occur_mutations() { return {}; }
  virtual RuntimeDiagLogs take_diag_logs() { return {}; }
};

// Fails every script with NotCompiledIn, and counts it as a runtime error.
class NullRuntime final : public XfaJsRuntime {
 public:
  Status init() override { return {}; }
  Status reset_for_new_document() override;
  Status execute_script(Activity activity, std::string_view script) override;
  RuntimeMetadata take_metadata() override;

 private:
  RuntimeMetadata metadata_;
};

// Whether scripts of that activity run while a form is opened, with nobody at it.
bool activity_allowed_for_sandbox(Activity activity);

}  // namespace pdf_xfa::js_runtime
