#pragma once

#include <array>
#include <optional>

#include "base/support/bytes.h"

namespace pdf_syntax::crypto {

// AES-128 or AES-256 (FIPS 197) in CBC mode. Immutable, so any thread may use it.
class AESCipher {
 public:
  static constexpr size_t kBlockSize = 16;
  using Block = std::span<const uint8_t, kBlockSize>;

  enum class Engine { Fastest, Tables };
  enum class Padding { Keep, Remove };

  // Nothing unless the key has 16 or 32 bytes. The fastest engine is the processor's own
  // instructions, where it has them.
  static std::optional<AESCipher> create(support::Bytes key, Engine engine = Engine::Fastest);

  // A partial last block is ignored. Padding (PKCS #7) that does not check is kept.
  support::ByteVector decrypt_cbc(support::Bytes data, Block iv, Padding padding) const;

  // Encrypts the whole blocks of `data` in place, and adds no padding.
  void encrypt_cbc(support::MutableBytes data, Block iv) const;

 private:
  // A column of the state in each word, its first byte lowest.
  using RoundKey = std::array<uint32_t, 4>;

  AESCipher() = default;

  std::array<RoundKey, 15> round_keys_{};
  size_t key_count_ = 0;
  bool use_instructions_ = false;
};

}  // namespace pdf_syntax::crypto
