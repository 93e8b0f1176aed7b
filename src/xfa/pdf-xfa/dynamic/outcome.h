// What the script phase ran, skipped and changed.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "xfa/pdf-xfa/js_runtime/runtime.h"

namespace pdf_xfa::dynamic {

using xfa_layout_engine::form::FormNodeId;
using xfa_layout_engine::form::FormTree;
using xfa_layout_engine::form::Presence;

// What became of a script that is not FormCalc.
struct ScriptLifecycleEntry {
  size_t script_idx = 0;  // among such scripts
  FormNodeId node_id = 0;
  std::string node_name;
  std::string activity;
  std::string_view lang;     // "javascript" or "other"
  std::string_view outcome;  // "executed", "error", "timeout", "skipped_activity", "skipped_mode"
};

struct PresenceMutationEntry {
  FormNodeId node_id = 0;
  std::string node_name;
  Presence before = Presence::Visible;
  Presence after = Presence::Visible;
};

struct SkippedActivities {
  uint64_t initialize = 0;
  uint64_t calculate = 0;
  uint64_t click = 0;
  uint64_t doc_ready = 0;
  uint64_t layout_ready = 0;
  uint64_t other = 0;
};

enum class OutputQuality : uint8_t { Exact, BestEffort, Sandboxed };

struct DynamicScriptOutcome {
  uint64_t total_writes = 0;  // changes of value and presence; 0 after a rollback
  uint64_t js_skipped = 0;
  uint64_t other_skipped = 0;
  // Scripts, not runs: the last one counts. Those that ask for a property that is not known here
  // are in neither.
  uint64_t formcalc_run = 0;
  uint64_t formcalc_errors = 0;
  js_runtime::RuntimeMetadata metadata;  // all zero unless the mode is Sandboxed
  bool js_present = false;
  OutputQuality output_quality = OutputQuality::Exact;

  // Filled under XFA_FLATTEN_TRACE.
  std::vector<ScriptLifecycleEntry> lifecycle;
  SkippedActivities skipped_activities;

  // Filled under XFA_RUNTIME_DIAG.
  std::vector<js_runtime::SomFailEntry> som_failures;
  std::vector<js_runtime::InstanceWriteEntry> instance_writes;
  std::vector<PresenceMutationEntry> presence_mutations;

  // Filled under XFA_OCCUR_APPLY with XFA_PRESENCE_RETRY.
  bool presence_retry_enabled = false;
  uint64_t presence_retry_candidates = 0;
  uint64_t presence_retry_admitted = 0;
  uint64_t presence_retry_skipped = 0;
  uint64_t presence_retry_nodes_under_admitted = 0;
  uint64_t presence_retry_text_nodes_admitted = 0;
};

}  // namespace pdf_xfa::dynamic
