// The standard security handler (ISO 32000-2, 7.6.4), for reading. Permissions are not enforced.
#pragma once

#include <optional>
#include <string_view>

#include "base/support/bytes.h"
#include "base/support/result.h"

namespace pdf_syntax {

class Dict;

enum class DecryptionError : uint8_t {
  MissingIDEntry,
  PasswordProtected,     // the password is not accepted
  InvalidEncryption,     // the Encrypt dictionary is malformed
  UnsupportedAlgorithm,  // another handler, version or crypt filter method
};

// The enumerator's name.
std::string_view message(DecryptionError error);

enum class CryptMethod : uint8_t { Identity, Rc4, Aes128, Aes256 };

struct DecryptorData {
  CryptMethod stream_method = CryptMethod::Identity;
  CryptMethod string_method = CryptMethod::Identity;
  bool encrypt_metadata = true;
};

// Decrypts the strings and streams of one document. Immutable, so any thread may call it.
class Decryptor {
 public:
  // For a document that is not encrypted.
  Decryptor() = default;
  Decryptor(DecryptorData data, support::ByteVector file_key)
      : data_(data), file_key_(std::move(file_key)) {}

  bool is_encrypted() const { return !file_key_.empty(); }
  const support::ByteVector& file_key() const { return file_key_; }
  // The same document's, had its key been filled up with zeros to `size` bytes.
  Decryptor with_key_of_size(size_t size) const {
    Decryptor other = *this;
    other.file_key_.resize(size);
    return other;
  }
  // False if the document's metadata streams are stored in clear.
  bool encrypts_metadata() const { return data_.encrypt_metadata; }

  // See crypto::decrypt.
  std::optional<support::ByteVector> decrypt(uint32_t number, uint32_t generation,
                                             support::Bytes data, bool is_stream) const;

 private:
  DecryptorData data_;
  support::ByteVector file_key_;
};

namespace crypto {

// A string or the stream of the indirect object that `number` and `generation` identify. Nothing
// for AES data too short to hold a vector, or a key that does not suit the cipher. A partial last
// block is ignored, and padding may be missing.
std::optional<support::ByteVector> decrypt(CryptMethod method, support::Bytes file_key,
                                           uint32_t number, uint32_t generation,
                                           support::Bytes data);

// Whether the data of a metadata stream are not encrypted, whatever the document says. Some writers
// leave them in clear.
bool is_clear_metadata(support::Bytes data);

// `id` is the first string of the trailer's ID, or empty. The password may be prepared or not.
// Up to revision 4 only the user password is accepted.
support::Result<Decryptor, DecryptionError> get(const Dict& encrypt, support::Bytes id,
                                                support::Bytes password);

}  // namespace crypto
}  // namespace pdf_syntax
