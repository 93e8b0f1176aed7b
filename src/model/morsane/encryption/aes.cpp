/*
 * Runs AES over a buffer in place, through a cipher context that is kept between calls. Both
 * directions lead to `run`, which sets the key, vector and direction anew each time, so no call
 * continues the chain of the one before. The fetched algorithms are shared by all instances.
 */
#include "model/morsane/encryption/aes.h"

#include <openssl/evp.h>

#include <algorithm>
#include <stdexcept>

#include "base/support/digest.h"
#include "base/support/handle.h"

namespace tavorine_morsane::encryption {
namespace {

const EVP_CIPHER* fetch(const char* name) {
  const EVP_CIPHER* algorithm = EVP_CIPHER_fetch(nullptr, name, nullptr);
  support::require_crypto(algorithm);
  return algorithm;
}

// Looking an algorithm up costs more than encrypting a string, so it is done once.
const EVP_CIPHER* algorithm_for(size_t key_size) {
  // A fetch that throws leaves its static unset, so the next call tries again.
  static const EVP_CIPHER* const aes128 = fetch("AES-128-CBC");
  static const EVP_CIPHER* const aes256 = fetch("AES-256-CBC");
  if (key_size == 16) return aes128;
  if (key_size == 32) return aes256;
  throw std::invalid_argument("no such AES key");
}

}  // namespace

struct AesCbc::Context {
  support::Handle<EVP_CIPHER_CTX, EVP_CIPHER_CTX_free> handle{EVP_CIPHER_CTX_new()};
  const EVP_CIPHER* algorithm = nullptr;
};

// Defined here because the header only declares Context, and unique_ptr needs the whole type to
// delete it.
AesCbc::AesCbc() = default;
AesCbc::~AesCbc() = default;

void AesCbc::encrypt(support::Bytes key, Block iv, support::MutableBytes data) {
  run(true, key, iv, data);
}

void AesCbc::decrypt(support::Bytes key, Block iv, support::MutableBytes data) {
  run(false, key, iv, data);
}

void AesCbc::run(bool encrypting, support::Bytes key, Block iv, support::MutableBytes data) {
  if (!context_) context_ = std::make_unique<Context>();
  EVP_CIPHER_CTX* const handle = context_->handle.get();
  const EVP_CIPHER* const algorithm = algorithm_for(key.size());
  support::require_crypto(handle);

  // Naming the algorithm again would make the library build its state anew.
  const EVP_CIPHER* const change = algorithm == context_->algorithm ? nullptr : algorithm;
  // With padding on, decryption would hold back the last block, and `done` would fall short of
  // `size`.
  support::require_crypto(
      EVP_CipherInit_ex2(handle, change, key.data(), iv.data(), encrypting, nullptr) == 1 &&
      EVP_CIPHER_CTX_set_padding(handle, 0) == 1);
  context_->algorithm = algorithm;

  while (!data.empty()) {
    // The library counts in int. A piece of 2^30 bytes is a whole number of blocks, and the
    // context carries the chain over to the next piece.
    const auto size = static_cast<int>(std::min<size_t>(data.size(), 1 << 30));
    int done = 0;
    // An incomplete block at the end is held back: 20 bytes yield 16, and the call throws.
    support::require_crypto(EVP_CipherUpdate(handle, data.data(), &done, data.data(), size) == 1 &&
                            done == size);
    data = data.subspan(size);
  }
}

}  // namespace tavorine_morsane::encryption
