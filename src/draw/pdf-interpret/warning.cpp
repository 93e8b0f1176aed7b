/*
 * Decodes streams and turns one kind of failure, an exceeded size limit, into a warning for the
 * caller's sink.
 */
#include "draw/pdf-interpret/warning.h"

#include "base/support/work.h"
#include "model/pdf-syntax/object/stream.h"

namespace pdf_interpret {

bool warn_if_too_large(const pdf_syntax::DecodeFailure& failure, const WarningSink& sink) {
  if (failure.kind != pdf_syntax::DecodeFailure::StreamTooLarge) return false;
  // With an empty sink nothing is reported, but the result still tells the cause.
  if (sink) sink({InterpreterWarning::StreamTooLarge, failure.observed, failure.limit});
  return true;
}

std::optional<support::ByteVector> decode_or_warn(const pdf_syntax::Stream& stream,
                                                  const WarningSink& sink) {
  auto decoded = stream.decoded();
  if (!decoded) {
    warn_if_too_large(decoded.error(), sink);
    return std::nullopt;
  }
  // Charged after decoding, by the decoded size.
  support::spend_memory(decoded->size());
  return *std::move(decoded);
}

}  // namespace pdf_interpret
