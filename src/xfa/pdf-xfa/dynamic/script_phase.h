// Running a form's scripts, between the merge and the layout:
//
//   js_runtime::NullRuntime host;
//   TRY(dynamic::apply_dynamic_scripts_with_runtime(tree, root, ExecutionMode::BestEffort, host));
#pragma once

#include <cstdint>

#include "xfa/pdf-xfa/dynamic/outcome.h"
#include "xfa/pdf-xfa/error.h"
#include "xfa/pdf-xfa/js_runtime/runtime.h"

namespace pdf_xfa::dynamic {

// What happens to JavaScript.
enum class ExecutionMode : uint8_t {
  Strict,      // it fails the phase with UnsupportedFeature, before anything has changed
  BestEffort,  // it is skipped
  Sandboxed,   // it is handed to the host
};

// Runs the FormCalc initialize scripts once, then the calculate scripts until nothing changes, up
// to a limit. A script that fails is only counted, and all of them share one budget of work. Every
// change is undone if more scripts fail than succeed, or if they empty most of the filled fields.
//
// The calling thread needs a few MiB of stack.
Result<DynamicScriptOutcome> apply_dynamic_scripts_with_runtime(FormTree& tree, FormNodeId root,
                                                                ExecutionMode mode,
                                                                js_runtime::XfaJsRuntime& host);

}  // namespace pdf_xfa::dynamic
