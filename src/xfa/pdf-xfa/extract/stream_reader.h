#pragma once

#include <optional>

#include "base/support/bytes.h"
#include "model/pdf-syntax/object/stream.h"

namespace pdf_xfa::extract {

// Decodes one stream after another, until they have cost too much.
class StreamReader {
 public:
  bool is_spent() const { return decoded_ >= kMaxDecoded; }
  void charge(size_t bytes) { decoded_ += bytes; }

  std::optional<support::ByteVector> read(const pdf_syntax::Stream& stream);

 private:
  static constexpr size_t kMaxDecoded = 256 << 20;

  size_t decoded_ = 0;
};

}  // namespace pdf_xfa::extract
