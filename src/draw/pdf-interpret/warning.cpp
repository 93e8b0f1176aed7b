#include "draw/pdf-interpret/warning.h"

#include "model/pdf-syntax/object/stream.h"

namespace pdf_interpret {

bool warn_if_too_large(const pdf_syntax::DecodeFailure& failure, const WarningSink& sink) {
  if (failure.kind != pdf_syntax::DecodeFailure::StreamTooLarge) return false;
  if (sink) sink({InterpreterWarning::StreamTooLarge, failure.observed, failure.limit});
  return true;
}

std::optional<support::ByteVector> decode_or_warn(const pdf_syntax::Stream& stream,
                                                  const WarningSink& sink) {
  auto decoded = stream.decoded();
  if (decoded) return *std::move(decoded);
  warn_if_too_large(decoded.error(), sink);
  return std::nullopt;
}

}  // namespace pdf_interpret
