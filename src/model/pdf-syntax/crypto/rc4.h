#pragma once

#include <array>

#include "base/support/bytes.h"

namespace pdf_syntax::crypto {

// The RC4 stream cipher. Immutable: every call starts the key stream afresh.
class Rc4 {
 public:
  // Throws std::invalid_argument for an empty key.
  explicit Rc4(support::Bytes key);

  // Encrypting and decrypting are one operation.
  support::ByteVector apply(support::Bytes data) const;

 private:
  std::array<uint8_t, 256> permutation_;
};

}  // namespace pdf_syntax::crypto
