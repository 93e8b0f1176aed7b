#pragma once

#include <optional>
#include <string_view>

#include "model/morsane/document.h"
#include "model/morsane/encryption/crypt_filter.h"

namespace tavorine_morsane::encryption {

// The parameters of the standard security handler, and what they make of a password
// (ISO 32000-2, 7.6.4).
struct PasswordAlgorithm {
  // From the document's encryption dictionary and /ID.
  static Result<PasswordAlgorithm> try_from(const Document& document);

  // The file's key, if the text is the user or the owner password. Fails with IncorrectPassword,
  // unless the parameters are at fault.
  CryptResult<ByteVector> compute_file_encryption_key(std::string_view password) const;

  // The user password, padded to 32 bytes, for what takes no other. Up to revision 4, the owner
  // password leads to it.
  std::optional<ByteVector> find_user_password(std::string_view owner_password) const;

  // A new encryption, once all but the five password strings are set. The passwords are in the form
  // that the revision stores. Revisions 2 to 4 derive the file key and return it; revisions 5 and 6
  // wrap the given one.
  CryptResult<ByteVector> set_passwords_r4(Bytes owner_password, Bytes user_password);
  CryptResult<> set_passwords_r6(Bytes file_key, Bytes owner_password, Bytes user_password);

  std::optional<uint64_t> length;   // of the key, in bits
  ByteVector owner_value;           // /O
  ByteVector owner_encrypted;       // /OE
  ByteVector user_value;            // /U
  ByteVector user_encrypted;        // /UE
  ByteVector permission_encrypted;  // /Perms
  int64_t version = 0;
  int64_t revision = 0;
  int64_t permissions = 0;
  bool encrypt_metadata = true;
  // The first string of /ID, on which the key depends up to revision 4.
  ByteVector file_id;
};

}  // namespace tavorine_morsane::encryption
