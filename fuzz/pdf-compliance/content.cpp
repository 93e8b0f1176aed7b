/*
 * Parses the input as page content and calls the same accessors on every token and operation,
 * whatever its kind.
 */
#include "verify/pdf-compliance/check/content.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const pdf_compliance::check::Content content({data, data + size});
  for (const auto& token : content.tokens()) {
    token.number();
    token.string();
  }
  for (const auto& operation : content.operations()) {
    operation.dict_operand();
    operation.inline_image();
  }
}
