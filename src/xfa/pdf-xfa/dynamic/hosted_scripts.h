// The scripts of a form that are not FormCalc.
#pragma once

#include <span>
#include <vector>

#include "xfa/pdf-xfa/dynamic/outcome.h"

namespace pdf_xfa::dynamic {

// Hands the JavaScript that runs on opening to `host`, and counts all else as skipped. Without a
// host everything is skipped. Returns the occurrence changes that the scripts asked for.
std::vector<js_runtime::OccurMutation> dispatch_hosted_scripts(FormTree& tree, FormNodeId root,
                                                               js_runtime::XfaJsRuntime* host,
                                                               DynamicScriptOutcome& outcome);

// Under XFA_OCCUR_APPLY, makes those changes. Under XFA_PRESENCE_RETRY too, it then reveals what is
// hidden in the changed containers.
void apply_occur_mutations(FormTree& tree, std::span<const js_runtime::OccurMutation> mutations,
                           DynamicScriptOutcome& outcome);

}  // namespace pdf_xfa::dynamic
