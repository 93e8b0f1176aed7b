// The FormCalc scripts of a form.
#pragma once

#include <cstdint>

#include "xfa/pdf-xfa/dynamic/outcome.h"

namespace pdf_xfa::dynamic {

// Runs the initialize scripts and then the calculate scripts, leaving out those inside a container
// that is not visible. Fills the outcome's FormCalc counters and its presence mutations, and
// returns the number of changes.
uint64_t run_formcalc(FormTree& tree, FormNodeId root, DynamicScriptOutcome& outcome);

}  // namespace pdf_xfa::dynamic
