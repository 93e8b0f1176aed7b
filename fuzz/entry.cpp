// Linked into every fuzzer. A tight limit of work keeps inputs quick, and shows that being stopped
// at any point leaks and breaks nothing.

#include <cstddef>
#include <cstdint>

#include "base/support/work.h"

// The one function that a fuzzer defines.
void fuzz_one(const uint8_t* data, size_t size);

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  try {
    const support::WorkLimit limit(500'000'000);
    fuzz_one(data, size);
  } catch (const support::WorkLimitExceeded&) {
    return -1;  // not worth keeping
  }
  return 0;
}
