/*
 * Words the sandbox errors, implements the host that refuses scripts, and lists the activities
 * open to a sandbox. The host's only state is its counters, which grow with each refused script
 * and go back to zero when taken or when a new document starts.
 */
#include "xfa/pdf-xfa/js_runtime/runtime.h"

#include <utility>

#include "base/support/checked.h"
#include "base/support/unicode.h"

namespace pdf_xfa::js_runtime {

std::string SandboxError::message() const {
  switch (kind) {
    case Kind::NotCompiledIn: return "sandboxed runtime not compiled in";
    case Kind::ScriptTooLarge: return "script body exceeds size cap";
    case Kind::TimeBudgetExceeded: return "script time budget exceeded";
    case Kind::MemoryBudgetExceeded: return "document memory budget exceeded";
    case Kind::StackOverflow: return "call stack overflow";
    case Kind::ActivityDenied:
      return "activity " + support::debug_quoted(detail) + " denied for sandbox dispatch";
    case Kind::NoHostBindings: return "no host bindings registered (Phase B skeleton)";
    case Kind::Panic: return "sandbox panic captured: " + detail;
    case Kind::Script: return "script error: " + detail;
    case Kind::RegexRejected: return "regex rejected by ReDoS guard: " + detail;
    case Kind::WallTimeFallback: return "wall-time fallback fired: elapsed " + detail;
  }
  return detail;
}

Status NullRuntime::reset_for_new_document() {
  metadata_ = {};
  return {};
}

Status NullRuntime::execute_script(Activity, std::string_view) {
  // Saturates, so that a very long run of failures cannot wrap the count back to zero.
  metadata_.js_runtime_errors = support::saturating_add(metadata_.js_runtime_errors, 1);
  return support::fail(SandboxError{SandboxError::Kind::NotCompiledIn});
}

RuntimeMetadata NullRuntime::take_metadata() { return std::exchange(metadata_, {}); }

// An absent activity equals none of these names and is refused. The comparison is exact, so
// "docready" is refused too.
bool activity_allowed_for_sandbox(Activity activity) {
  return activity == "initialize" || activity == "calculate" || activity == "validate" ||
         activity == "docReady" || activity == "layoutReady";
}

}  // namespace pdf_xfa::js_runtime
