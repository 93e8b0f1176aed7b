// What the interpreter tells its caller about content that it could not use.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "base/support/bytes.h"

namespace pdf_syntax {
class Stream;
struct DecodeFailure;
}  // namespace pdf_syntax

namespace pdf_interpret {

struct InterpreterWarning {
  enum class Kind : uint8_t {
    UnsupportedFont,     // a substitute stands in for a font
    ImageDecodeFailure,  // an image is left out
    StreamTooLarge,      // a stream is left out because it decodes to more than the limit
  };
  using enum Kind;

  Kind kind = UnsupportedFont;
  // For StreamTooLarge, in bytes.
  uint64_t observed = 0;
  uint64_t limit = 0;

  friend bool operator==(const InterpreterWarning&, const InterpreterWarning&) = default;
};

// May be called from several threads at once.
using WarningSink = std::function<void(const InterpreterWarning&)>;

inline void ignore_warning(const InterpreterWarning&) {}

// Reports a failure that comes from the size limit, and says whether it did.
bool warn_if_too_large(const pdf_syntax::DecodeFailure& failure, const WarningSink& sink);

// The stream's decoded bytes. Of the ways to fail, only the size limit is reported.
std::optional<support::ByteVector> decode_or_warn(const pdf_syntax::Stream& stream,
                                                  const WarningSink& sink);

}  // namespace pdf_interpret
