/*
 * Computes digests and random bytes through OpenSSL, and turns its failures into exceptions. The
 * first request of either kind looks up all five algorithms and keeps them for the life of the
 * process. A digest then feeds its pieces to one context in order, so "ab" and "c" give the same
 * result as "abc".
 */
#include "base/support/digest.h"

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <array>
#include <new>
#include <stdexcept>

#include "base/support/handle.h"
#include "base/support/openssl.h"
#include "base/support/thread_data.h"
#include "base/support/work.h"

namespace support {
namespace {

void free_context(EVP_MD_CTX* context) { OPENSSL(EVP_MD_CTX_free)(context); }

// Looking an algorithm up costs more than digesting a short key, so it is done once.
const EVP_MD* fetch(DigestAlgorithm algorithm) {
  const auto named = [](const char* name) { return OPENSSL(EVP_MD_fetch)(nullptr, name, nullptr); };
  static const std::array<const EVP_MD*, 5> algorithms = [&] {
    // Running out of memory while it starts would leave the library unusable for good.
    constexpr size_t kMemoryToStart = size_t{1} << 20;
    // If this throws, the static stays uninitialized and the next call tries again.
    expect_memory(kMemoryToStart);
    return std::array<const EVP_MD*, 5>{named("MD5"), named("SHA1"), named("SHA256"),
                                        named("SHA384"), named("SHA512")};
  }();
  // The enumerator is the index, so the array must keep the order of DigestAlgorithm.
  return algorithms[static_cast<size_t>(algorithm)];
}

}  // namespace

void require_crypto(bool success) {
  if (success) return;
  // OpenSSL queues errors per thread. Emptying the queue keeps a later caller from taking this one
  // for its own.
  OPENSSL(ERR_clear_error)();
  throw std::bad_alloc();
}

ByteVector digest(DigestAlgorithm algorithm, std::initializer_list<Bytes> pieces) {
  const EVP_MD* method = fetch(algorithm);
  if (!method) throw std::runtime_error("digest algorithm unavailable");
  const Handle<EVP_MD_CTX, free_context> context(OPENSSL(EVP_MD_CTX_new)());
  require_crypto(context && OPENSSL(EVP_DigestInit_ex2)(context.get(), method, nullptr) == 1);
  constexpr uint64_t kWorkPerByte = 3;
  for (const Bytes piece : pieces) {
    // Work is charged before the hashing, so a limit that is exceeded stops a large piece before
    // any time goes into it.
    spend_work(kWorkPerByte * piece.size());
    require_crypto(OPENSSL(EVP_DigestUpdate)(context.get(), piece.data(), piece.size()) == 1);
  }
  // The final step writes this many bytes, 32 for SHA-256, so the vector needs its full size
  // beforehand.
  ByteVector result(OPENSSL(EVP_MD_get_size)(method));
  require_crypto(OPENSSL(EVP_DigestFinal_ex)(context.get(), result.data(), nullptr) == 1);
  return result;
}

void fill_with_random_bytes(MutableBytes out) {
  fetch(DigestAlgorithm::Sha256);  // starts the library
  constexpr size_t kMemoryForGenerator = size_t{64} << 10;
  expect_memory(kMemoryForGenerator);
  if (OPENSSL(RAND_bytes_ex)(nullptr, out.data(), out.size(), 0) == 1) return;
  OPENSSL(ERR_clear_error)();
  throw std::runtime_error("no secure random bytes");
}

}  // namespace support
