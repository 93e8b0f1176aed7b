#include "base/support/bytes.h"
#include "xfa/formcalc-interpreter/testing/run.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  formcalc_interpreter::run(support::as_text({data, size}));
  return 0;
}
