/*
 * Parses a dictionary operand afresh from its source text; other kinds give nothing.
 */
#include "model/pdf-syntax/content/operand.h"

#include "model/pdf-syntax/object/dict.h"

namespace pdf_syntax::content {

std::optional<Dict> Operand::to_dict() const {
  if (kind != Kind::Dict) return std::nullopt;
  return Reader(bytes).read_without_context<Dict>();
}

}  // namespace pdf_syntax::content
