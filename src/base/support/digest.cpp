#include "base/support/digest.h"

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <array>
#include <stdexcept>

#include "base/support/handle.h"
#include "base/support/work.h"

namespace support {
namespace {

void require(bool success, const char* failure) {
  if (success) return;
  ERR_clear_error();
  throw std::runtime_error(failure);
}

// Looking an algorithm up costs more than digesting a short key, so it is done once.
const EVP_MD* fetch(DigestAlgorithm algorithm) {
  const auto named = [](const char* name) { return EVP_MD_fetch(nullptr, name, nullptr); };
  static const std::array<const EVP_MD*, 5> algorithms = {
      named("MD5"), named("SHA1"), named("SHA256"), named("SHA384"), named("SHA512")};
  return algorithms[static_cast<size_t>(algorithm)];
}

}  // namespace

ByteVector digest(DigestAlgorithm algorithm, std::initializer_list<Bytes> pieces) {
  const EVP_MD* method = fetch(algorithm);
  const Handle<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
  require(method && context && EVP_DigestInit_ex2(context.get(), method, nullptr) == 1,
          "digest algorithm unavailable");
  constexpr uint64_t kWorkPerByte = 3;
  for (const Bytes piece : pieces) {
    spend_work(kWorkPerByte * piece.size());
    require(EVP_DigestUpdate(context.get(), piece.data(), piece.size()) == 1, "digest failed");
  }
  ByteVector result(EVP_MD_get_size(method));
  require(EVP_DigestFinal_ex(context.get(), result.data(), nullptr) == 1, "digest failed");
  return result;
}

void fill_with_random_bytes(MutableBytes out) {
  require(RAND_bytes_ex(nullptr, out.data(), out.size(), 0) == 1, "no secure random bytes");
}

}  // namespace support
