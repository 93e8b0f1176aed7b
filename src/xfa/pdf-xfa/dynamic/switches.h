// The environment variables of the script phase, which are read at each use.
#pragma once

#include "base/support/environment.h"

namespace pdf_xfa::dynamic {

using support::is_switched_on;

inline bool runtime_diag_enabled() { return is_switched_on("XFA_RUNTIME_DIAG"); }

inline bool lifecycle_tracing_enabled() { return is_switched_on("XFA_FLATTEN_TRACE"); }

}  // namespace pdf_xfa::dynamic
