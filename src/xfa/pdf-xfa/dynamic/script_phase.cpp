/*
 * Runs a form's scripts and decides whether their changes stay. A snapshot is taken first, then
 * the hosted scripts run, then the FormCalc ones, and both add to one outcome. Its counters and
 * the state of the tree then choose between a rollback and keeping the changes, and the same
 * counters give the quality of the output.
 */
#include "xfa/pdf-xfa/dynamic/script_phase.h"

#include "xfa/pdf-xfa/dynamic/formcalc.h"
#include "xfa/pdf-xfa/dynamic/hosted_scripts.h"
#include "xfa/pdf-xfa/dynamic/snapshot.h"

namespace pdf_xfa::dynamic {
namespace {

bool has_only_formcalc(const FormTree& tree) {
  for (const auto& meta : tree.metas) {
    for (const auto& script : meta.event_scripts) {
      if (script.language != xfa_layout_engine::form::ScriptLanguage::FormCalc) return false;
    }
  }
  return true;
}

uint64_t host_failures(const js_runtime::RuntimeMetadata& counters) {
  return counters.js_runtime_errors + counters.js_timeouts + counters.js_oom +
         counters.js_binding_errors;
}

// formcalc_run includes the scripts that failed, hence the subtraction. A tie keeps the changes:
// one failure against one success is 1 > 1, which is false.
bool mostly_failed(const DynamicScriptOutcome& outcome) {
  const uint64_t failures = outcome.formcalc_errors + host_failures(outcome.metadata);
  const uint64_t successes =
      outcome.formcalc_run - outcome.formcalc_errors + outcome.metadata.js_executed;
  return failures > successes;
}

OutputQuality judge_quality(const DynamicScriptOutcome& outcome) {
  if (!outcome.js_present) {
    return outcome.other_skipped > 0 ? OutputQuality::BestEffort : OutputQuality::Exact;
  }
  const bool had_trouble =
      host_failures(outcome.metadata) > 0 || outcome.metadata.js_resolve_failures > 0;
  return had_trouble ? OutputQuality::BestEffort : OutputQuality::Sandboxed;
}

}  // namespace

Result<DynamicScriptOutcome> apply_dynamic_scripts_with_runtime(FormTree& tree, FormNodeId root,
                                                                ExecutionMode mode,
                                                                js_runtime::XfaJsRuntime& host) {
  // Scripts of every activity count here, even a click script that the phase would not run.
  if (mode == ExecutionMode::Strict && !has_only_formcalc(tree)) {
    return fail(XfaError::Kind::UnsupportedFeature, "javascript");
  }

  FormSnapshot snapshot(tree);
  DynamicScriptOutcome outcome;
  const auto occur_mutations = dispatch_hosted_scripts(
      tree, root, mode == ExecutionMode::Sandboxed ? &host : nullptr, outcome);
  const uint64_t writes = run_formcalc(tree, root, outcome);

  if (mostly_failed(outcome) || snapshot.is_mostly_emptied(tree)) {
    // The occurrence changes are applied only in the other branch, so a rollback drops them.
    std::move(snapshot).restore(tree);
  } else {
    outcome.total_writes =
        writes + outcome.metadata.js_mutations + outcome.metadata.js_instance_writes;
    apply_occur_mutations(tree, occur_mutations, outcome);
  }

  // judge_quality branches on js_present, so this must be set first.
  outcome.js_present = outcome.metadata.js_executed > 0 || outcome.js_skipped > 0;
  outcome.output_quality = judge_quality(outcome);
  return outcome;
}

}  // namespace pdf_xfa::dynamic
