/*
 * Runs the input, read as text, as a FormCalc script.
 */
#include "base/support/bytes.h"
#include "xfa/formcalc-interpreter/testing/run.h"

void fuzz_one(const uint8_t* data, size_t size) {
  formcalc_interpreter::run(support::as_text({data, size}));
}
