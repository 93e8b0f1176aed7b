// Compares objects by value, however they are spelled and spread over the file.
#pragma once

#include "base/support/hash.h"
#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// References are resolved, 1 equals 1.0, and a stream counts by its decoded data and by the entries
// that say nothing of their encoding. Takes linear time on any graph, but ignores what lies very
// deep.
support::Hash128 fingerprint(Context& ctx, const Object& object);

}  // namespace pdf_compliance::check
