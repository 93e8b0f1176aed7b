#include "model/morsane/encryption/crypt_filter.h"

#include <algorithm>
#include <array>

#include "base/support/digest.h"
#include "base/support/enum_table.h"
#include "model/pdf-syntax/crypto/password.h"
#include "model/pdf-syntax/crypto/rc4.h"

namespace tavorine_morsane::encryption {
namespace {

using support::Bytes;
using support::ByteVector;

constexpr size_t kBlockSize = AesCbc::kBlockSize;
constexpr support::EnumTable<CryptFilter, std::string_view> kMethods = {
    {{CryptFilter::Identity, "Identity"},
     {CryptFilter::Rc4, "V2"},
     {CryptFilter::Aes128, "AESV2"},
     {CryptFilter::Aes256, "AESV3"}}};

CryptResult<> check_key(CryptFilter filter, Bytes key) {
  const bool fits = filter == CryptFilter::Rc4
                        ? !key.empty()
                        : key.size() == (filter == CryptFilter::Aes128 ? 16 : 32);
  if (!fits) return fail(DecryptionError::InvalidKeyLength);
  return {};
}

// PKCS #7: the last n bytes all have the value n.
CryptResult<> remove_padding(ByteVector& plain) {
  const uint8_t count = plain.back();
  if (count == 0 || count > kBlockSize ||
      std::count(plain.end() - count, plain.end(), count) != count) {
    return fail(DecryptionError::Padding);
  }
  plain.resize(plain.size() - count);
  return {};
}

}  // namespace

std::string_view method(CryptFilter filter) { return kMethods[filter]; }

std::optional<CryptFilter> filter_for_method(std::string_view method) {
  if (method == "None") return CryptFilter::Identity;
  return kMethods.find(method);
}

ByteVector compute_key(CryptFilter filter, Bytes file_key, ObjectId id) {
  if (filter == CryptFilter::Identity || filter == CryptFilter::Aes256) {
    return support::to_vector(file_key);
  }
  return pdf_syntax::crypto::object_key(file_key, id.number, id.generation,
                                        filter == CryptFilter::Aes128);
}

CryptResult<ByteVector> Cipher::encrypt(CryptFilter filter, Bytes key, Bytes plain) {
  if (filter == CryptFilter::Identity) return support::to_vector(plain);
  TRY(check_key(filter, key));
  if (filter == CryptFilter::Rc4) return pdf_syntax::crypto::Rc4(key).apply(plain);

  std::array<uint8_t, kBlockSize> iv;
  support::fill_with_random_bytes(iv);
  const size_t padding = kBlockSize - plain.size() % kBlockSize;
  ByteVector result;
  result.reserve(iv.size() + plain.size() + padding);
  support::append(result, iv);
  support::append(result, plain);
  result.insert(result.end(), padding, static_cast<uint8_t>(padding));
  aes_.encrypt(key, iv, std::span(result).subspan(kBlockSize));
  return result;
}

CryptResult<ByteVector> Cipher::decrypt(CryptFilter filter, Bytes key, Bytes encrypted) {
  if (filter == CryptFilter::Identity || filter == CryptFilter::Rc4) {
    return encrypt(filter, key, encrypted);
  }
  TRY(check_key(filter, key));
  if (encrypted.size() % kBlockSize != 0) return fail(DecryptionError::InvalidCipherTextLength);
  if (encrypted.size() <= kBlockSize) return ByteVector();

  ByteVector plain = support::to_vector(encrypted.subspan(kBlockSize));
  aes_.decrypt(key, encrypted.first<kBlockSize>(), plain);
  TRY(remove_padding(plain));
  return plain;
}

}  // namespace tavorine_morsane::encryption
