/*
 * Walks the form's nodes by id and gives every script that is not FormCalc to a dispatcher, which
 * has the JavaScript host execute it or records why it did not run. The host holds the tree only
 * during that walk; its metadata, occurrence changes and logs are collected after the tree has
 * been taken back. The occurrence changes are applied in a second call, which validates each one,
 * adjusts the container's limits and, if switched on, makes hidden nodes below the changed
 * containers visible.
 */
#include "xfa/pdf-xfa/dynamic/hosted_scripts.h"

#include <algorithm>
#include <cstdio>
#include <set>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "base/support/unicode.h"
#include "xfa/pdf-xfa/dynamic/switches.h"

namespace pdf_xfa::dynamic {
namespace {

namespace form = xfa_layout_engine::form;
using form::EventScript;
using form::ScriptLanguage;
using js_runtime::Activity;
using js_runtime::SandboxError;

// Bounds the trace only; the counters go on beyond it.
constexpr size_t kMaxLifecycleRecords = 500;

// A script without an activity equals none of the names and lands in `other`.
uint64_t& counter_of(SkippedActivities& counters, Activity activity) {
  if (activity == "initialize") return counters.initialize;
  if (activity == "calculate") return counters.calculate;
  if (activity == "click") return counters.click;
  if (activity == "docReady") return counters.doc_ready;
  if (activity == "layoutReady") return counters.layout_ready;
  return counters.other;
}

void report_error(Activity activity, const SandboxError& error) {
  const std::string text = "sandbox script error on activity=" +
                           (activity ? "Some(" + support::debug_quoted(*activity) + ")" : "None") +
                           ": " + error.message();
  LOG_DEBUG("{}", text);
  if (is_switched_on("XFA_JS_DEBUG")) std::fputs(("XFA_JS_DEBUG " + text + "\n").c_str(), stderr);
}

class Dispatcher {
 public:
  Dispatcher(js_runtime::XfaJsRuntime* host, bool presave_gate, DynamicScriptOutcome& outcome)
      : host_(host), presave_gate_(presave_gate), outcome_(outcome) {}

  void dispatch(const FormTree& tree, FormNodeId node, const EventScript& script) {
    const bool is_javascript = script.language == ScriptLanguage::JavaScript;
    const std::string_view result = is_javascript ? run(node, script) : "skipped_mode";
    // Errors and timeouts add to js_skipped as well, since anything but "executed" does.
    if (result != "executed") ++(is_javascript ? outcome_.js_skipped : outcome_.other_skipped);
    if (!is_tracing_) return;

    // Errors and timeouts are left out here, so these counters can add up to less than js_skipped.
    if (is_javascript && result.starts_with("skipped")) {
      ++counter_of(outcome_.skipped_activities, script.activity);
    }
    auto& records = outcome_.lifecycle;
    if (records.size() >= kMaxLifecycleRecords) return;
    // The index is the size before the insertion, so it matches the position in the list. The
    // language and the result are string literals, which is why the entry can hold them as views.
    records.push_back({records.size(), node, tree.nodes[node].name, script.activity.value_or(""),
                       is_javascript ? "javascript" : "other", result});
  }

 private:
  std::string_view run(FormNodeId node, const EventScript& script) {
    if (host_ == nullptr) return "skipped_mode";
    const Activity activity = script.activity;
    // With the gate on, preSave passes even if the sandbox's own list does not allow it.
    if (!js_runtime::activity_allowed_for_sandbox(activity) &&
        !(presave_gate_ && activity == "preSave")) {
      return "skipped_activity";
    }

    (void)host_->reset_per_script(node, activity);
    const js_runtime::Status status = host_->execute_script(activity, script.script);
    if (status) return "executed";
    if (status.error().kind == SandboxError::Kind::TimeBudgetExceeded) return "timeout";
    // Exceeding the memory budget still yields "error", but is not reported, just as a timeout is
    // not.
    if (status.error().kind != SandboxError::Kind::MemoryBudgetExceeded) {
      report_error(activity, status.error());
    }
    return "error";
  }

  js_runtime::XfaJsRuntime* host_;
  bool presave_gate_;
  // Read once, so that one walk is traced either as a whole or not at all.
  bool is_tracing_ = lifecycle_tracing_enabled();
  DynamicScriptOutcome& outcome_;
};

void increase(uint64_t& counter, uint64_t amount = 1) {
  counter = support::saturating_add(counter, amount);
}

// Each node once.
std::set<FormNodeId> nodes_under(const FormTree& tree, std::vector<FormNodeId> stack) {
  // Holds the starting nodes too. It also keeps overlapping subtrees, such as a target inside
  // another target, from being walked twice.
  std::set<FormNodeId> visited;
  while (!stack.empty()) {
    const FormNodeId id = stack.back();
    stack.pop_back();
    const auto& children = tree.nodes[id].children;
    if (visited.insert(id).second) stack.insert(stack.end(), children.begin(), children.end());
  }
  return visited;
}

void retry_presence(FormTree& tree, const std::set<FormNodeId>& targets,
                    DynamicScriptOutcome& outcome) {
  outcome.presence_retry_enabled = true;
  // The list is complete before any presence changes, so nodes inside a hidden or inactive one are
  // still judged on their own.
  for (const FormNodeId id : nodes_under(tree, {targets.begin(), targets.end()})) {
    Presence& presence = tree.metas[id].presence;
    if (presence == Presence::Visible) continue;
    ++outcome.presence_retry_candidates;
    // Inactive nodes are counted as candidates but keep their presence.
    if (presence == Presence::Inactive) {
      ++outcome.presence_retry_skipped;
      continue;
    }
    presence = Presence::Visible;
    ++outcome.presence_retry_admitted;
    // Counted for each admitted node, so nested ones count repeatedly. A hidden subform with one
    // hidden field gives 2 for the subform and 1 for the field: 3 in all, of which 2 are text
    // nodes.
    for (const FormNodeId inner : nodes_under(tree, {id})) {
      ++outcome.presence_retry_nodes_under_admitted;
      if (tree.nodes[inner].is<form::Draw, form::Field>()) {
        ++outcome.presence_retry_text_nodes_admitted;
      }
    }
  }
}

}  // namespace

std::vector<js_runtime::OccurMutation> dispatch_hosted_scripts(FormTree& tree, FormNodeId root,
                                                               js_runtime::XfaJsRuntime* host,
                                                               DynamicScriptOutcome& outcome) {
  const bool presave_gate = host != nullptr && is_switched_on("XFA_PRESAVE_DURING_FLATTEN");
  if (host != nullptr) {
    // A host that cannot start fails its scripts, which is counted.
    (void)host->init();
    (void)host->reset_for_new_document();
    (void)host->set_form_handle(&tree, root);
    host->set_presave_gate(presave_gate);
  }

  Dispatcher dispatcher(host, presave_gate, outcome);
  // The count is taken before the first script runs, so the scripts of nodes that the host adds
  // are not dispatched.
  for (FormNodeId id = 0, count = tree.metas.size(); id < count; ++id) {
    // Copies, since the host may add nodes and so move the originals.
    for (const EventScript& script : std::vector(tree.metas[id].event_scripts)) {
      if (script.language != ScriptLanguage::FormCalc) dispatcher.dispatch(tree, id, script);
    }
  }
  // The outcome's metadata and logs stay as they were.
  if (host == nullptr) return {};

  (void)host->set_form_handle(nullptr, root);
  outcome.metadata = host->take_metadata();
  auto mutations = host->take_occur_mutations();
  if (runtime_diag_enabled()) {
    js_runtime::RuntimeDiagLogs logs = host->take_diag_logs();
    outcome.som_failures = std::move(logs.som_failures);
    outcome.instance_writes = std::move(logs.instance_writes);
  }
  return mutations;
}

void apply_occur_mutations(FormTree& tree, std::span<const js_runtime::OccurMutation> mutations,
                           DynamicScriptOutcome& outcome) {
  if (!is_switched_on("XFA_OCCUR_APPLY")) return;

  js_runtime::RuntimeMetadata& counters = outcome.metadata;
  std::set<FormNodeId> targets;
  for (const auto& [property, id, value] : mutations) {
    // The check of the id must come before the node is looked up below; the `||` there keeps an id
    // beyond the end from being used.
    const bool is_valid = property == "min" && value >= 0 && id < tree.nodes.size();
    if (!is_valid || !tree.nodes[id].is<form::Subform, form::Area, form::ExclGroup>()) {
      // A sound request for a node of another kind, such as a field, counts as both ambiguous and
      // skipped; an invalid one only as skipped.
      if (is_valid) increase(counters.occur_application_ambiguous);
      increase(counters.occur_mutations_skipped);
      continue;
    }
    form::Occur& occur = tree.nodes[id].occur;
    occur.min = support::saturate_cast<uint32_t>(value);
    // Keeps min <= initial and min <= max. With min 0, initial 1 and max 2, a value of 3 makes all
    // three 3. Lowering min leaves the others alone, and an absent max stays absent.
    occur.initial = std::max(occur.initial, occur.min);
    if (occur.max) occur.max = std::max(*occur.max, occur.min);
    targets.insert(id);
    increase(counters.occur_mutations_applied);
  }
  // Distinct containers: two changes to the same one count as two applied but one target.
  increase(counters.occur_application_targets, targets.size());
  // Comes after all changes, so that a container changed several times is handled once.
  if (!targets.empty() && is_switched_on("XFA_PRESENCE_RETRY")) {
    retry_presence(tree, targets, outcome);
  }
}

}  // namespace pdf_xfa::dynamic
