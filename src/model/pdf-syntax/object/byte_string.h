#pragma once

#include "base/support/small_string.h"

namespace pdf_syntax {

// The bytes of a Name or a String. As many lie inline as fit without making an Object larger than
// an Array makes it.
using ByteString = support::SmallString<39>;

}  // namespace pdf_syntax
