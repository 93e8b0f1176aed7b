// The standard security handler, as a document sees it. To write an encrypted file:
//
//   TRY_ASSIGN(const auto state, encryption::aes256_encryption_state(owner, user, 0xF3C));
//   TRY(document.encrypt(state));
//   TRY(document.save(path));
#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "model/morsane/encryption/password_algorithm.h"

namespace tavorine_morsane::encryption {

// What a new encryption grants to whom. The passwords are UTF-8, and are only borrowed. An empty
// owner password would open the file to everyone, so the user password takes its place.
struct Access {
  std::string_view owner_password;
  std::string_view user_password;
  uint64_t permissions = 0;  // the bits of /P; the reserved ones need not be set
};

// Which cipher applies to what, from version 4 on.
struct FilterChoice {
  CryptFilters crypt_filters;
  std::string stream_filter;
  std::string string_filter;
};

// RC4 with 40 bits.
struct V1 {
  const Document& document;
  Access access;
};
// RC4 with 40 to 128 bits.
struct V2 {
  const Document& document;
  Access access;
  uint64_t key_length = 128;
};
// Crypt filters under a key of 128 bits.
struct V4 {
  const Document& document;
  Access access;
  FilterChoice filters;
  bool encrypt_metadata = true;
};
// Crypt filters under the caller's random key of 256 bits.
struct V5 {
  Bytes file_encryption_key;
  Access access;
  FilterChoice filters;
  bool encrypt_metadata = true;
};
// The same with the weaker password hash of revision 5.
struct R5 : V5 {};

using EncryptionVersion = std::variant<V1, V2, V4, R5, V5>;

// All it takes to encrypt or decrypt a document. It holds the file key but no password, and any
// number of threads may use it.
struct EncryptionState {
  // A new encryption. Up to version 4, a password outside PDFDocEncoding is CharacterEncoding.
  static Result<EncryptionState> try_from(const EncryptionVersion& version);
  // That of an encrypted document, given its user or owner password; any other is
  // DecryptionError::IncorrectPassword. Only the trailer, the encryption dictionary and what
  // these two refer to need be there.
  static Result<EncryptionState> decode(const Document& document, std::string_view password);

  // The encryption dictionary.
  Dictionary encode() const;

  // UnsupportedEncryption for a name that is neither predefined nor in the table, and
  // InvalidKeyLength for a cipher that the file key does not suit.
  CryptResult<CryptFilter> get_filter(std::string_view name) const;
  CryptResult<CryptFilter> get_stream_filter() const;
  CryptResult<CryptFilter> get_string_filter() const;

  PasswordAlgorithm parameters;
  ByteVector file_encryption_key;
  FilterChoice filters;
};

// Version 5, revision 6, under a fresh random key.
Result<EncryptionState> aes256_encryption_state(std::string_view owner_password,
                                                std::string_view user_password,
                                                uint64_t permissions);

// The usable entries of the encryption dictionary's /CF.
CryptFilters get_crypt_filters(const Document& document);

// Every string and the stream data of the indirect object `id`, in place. A failure changes
// nothing. Decrypting removes a stream's /Crypt filter, and leaves a string as it is that can't be
// decrypted.
CryptResult<> decrypt_object(const EncryptionState& state, ObjectId id, Object& object);
CryptResult<> encrypt_object(const EncryptionState& state, ObjectId id, Object& object);

}  // namespace tavorine_morsane::encryption
