#pragma once

#include <memory>

#include "base/support/bytes.h"

namespace tavorine_morsane::encryption {

// OpenSSL's AES in CBC mode, without padding. For one thread; many calls share one context, which
// the first of them makes. A failure inside the library is thrown as std::runtime_error.
class AesCbc {
 public:
  static constexpr size_t kBlockSize = 16;
  using Block = std::span<const uint8_t, kBlockSize>;

  AesCbc();
  ~AesCbc();

  // The key has 16 or 32 bytes, and the data, which are changed in place, are whole blocks.
  void encrypt(support::Bytes key, Block iv, support::MutableBytes data);
  void decrypt(support::Bytes key, Block iv, support::MutableBytes data);

 private:
  struct Context;

  void run(bool encrypting, support::Bytes key, Block iv, support::MutableBytes data);

  std::unique_ptr<Context> context_;
};

}  // namespace tavorine_morsane::encryption
