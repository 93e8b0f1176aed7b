/*
 * Parses the input as a content stream and visits each typed instruction in turn.
 */
#include "base/support/functional.h"
#include "model/pdf-syntax/content/typed_iter.h"
#include "model/pdf-syntax/object/object.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_syntax::content;
  // Reads what the operators borrow.
  const support::Overloaded touch{
      [](const ops::ShowTexts& op) {
        for (const Operand& element : op.elements) support::to_vector(element.bytes);
      },
      [](const ops::InlineImage& op) { support::to_vector(op.stream->stored_data()); },
      [](const ops::BeginMarkedContentWithProperties& op) { op.properties->to_dict(); },
      [](const auto&) {}};
  // The catch-all lambda keeps the visit exhaustive; for the three named operators, overload
  // resolution prefers the lambdas that are not templates.
  for (const TypedInstruction& instruction : TypedIter({data, size})) {
    std::visit(touch, instruction);
  }
}
