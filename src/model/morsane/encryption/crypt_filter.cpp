/*
 * Encrypts and decrypts the bytes of one string or stream, and maps the ciphers to their names in
 * a file. RC4 and AES-128 work with a key derived from the file key and the object's id, AES-256
 * with the file key itself. AES output is a random vector followed by padded blocks. Decryption is
 * left to the reader's code, and its result is then checked against the length of the input.
 */
#include "model/morsane/encryption/crypt_filter.h"

#include <array>

#include "base/support/digest.h"
#include "base/support/enum_table.h"
#include "model/pdf-syntax/crypto/aes.h"
#include "model/pdf-syntax/crypto/password.h"
#include "model/pdf-syntax/crypto/rc4.h"

namespace tavorine_morsane::encryption {
namespace {

using pdf_syntax::crypto::AESCipher;
using support::Bytes;
using support::ByteVector;

constexpr size_t kBlockSize = AESCipher::kBlockSize;
constexpr support::EnumTable<CryptFilter, std::string_view> kMethods = {
    {{CryptFilter::Identity, "Identity"},
     {CryptFilter::Rc4, "V2"},
     {CryptFilter::Aes128, "AESV2"},
     {CryptFilter::Aes256, "AESV3"}}};

// Under a fresh vector, which comes first, and with padding (PKCS #7).
ByteVector encrypt_aes(Bytes key, Bytes plain) {
  std::array<uint8_t, kBlockSize> vector;
  support::fill_with_random_bytes(vector);
  // Between 1 and 16: 15 bytes get 1 byte of padding, and 16 bytes get a whole block, so that the
  // end can be told from data.
  const size_t padding = kBlockSize - plain.size() % kBlockSize;
  ByteVector result;
  result.reserve(vector.size() + plain.size() + padding);
  support::append(result, vector);
  support::append(result, plain);
  result.insert(result.end(), padding, static_cast<uint8_t>(padding));
  // The vector itself stays in clear, since decryption has to start from it.
  AESCipher::create(key).value().encrypt_cbc(std::span(result).subspan(kBlockSize), vector);
  return result;
}

}  // namespace

std::string_view method(CryptFilter filter) { return kMethods[filter]; }

std::optional<CryptFilter> filter_for_method(std::string_view method) {
  // A second name for the identity, which the table, with one name for each cipher, can't hold.
  if (method == "None") return CryptFilter::Identity;
  return kMethods.find(method);
}

ByteVector encrypt(CryptFilter filter, Bytes file_key, ObjectId id, Bytes plain) {
  using pdf_syntax::crypto::object_key;
  switch (filter) {
    case CryptFilter::Identity: break;
    case CryptFilter::Rc4:
      return pdf_syntax::crypto::Rc4(object_key(file_key, id.number, id.generation, false))
          .apply(plain);
    case CryptFilter::Aes128:
      return encrypt_aes(object_key(file_key, id.number, id.generation, true), plain);
    case CryptFilter::Aes256: return encrypt_aes(file_key, plain);
  }
  return support::to_vector(plain);
}

std::optional<ByteVector> decrypt(CryptFilter filter, Bytes file_key, ObjectId id,
                                  Bytes encrypted) {
  // Empty data pass under AES too, though its own output has at least 32 bytes.
  if (encrypted.empty()) return ByteVector();
  auto plain = pdf_syntax::crypto::decrypt(filter, file_key, id.number, id.generation, encrypted);
  const bool is_aes = filter == CryptFilter::Aes128 || filter == CryptFilter::Aes256;
  if (!plain || !is_aes || encrypted.size() % kBlockSize == 0) return plain;

  // Some writers leave the padding out, and some count a line end in. But what has neither padding
  // nor whole blocks was stored in clear, or has lost a part.
  const size_t padded_size = (encrypted.size() / kBlockSize - 1) * kBlockSize;
  // For 50 bytes the limit is (3 - 1) * 16 = 32: a shorter result shows that padding was found and
  // removed, so the 2 extra bytes are harmless.
  return plain->size() < padded_size ? plain : std::nullopt;
}

}  // namespace tavorine_morsane::encryption
