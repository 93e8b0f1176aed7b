// The ciphers for one string or stream (ISO 32000-2, 7.6.3).
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "base/support/bytes.h"
#include "model/morsane/encryption/aes.h"
#include "model/morsane/error.h"
#include "model/pdf-syntax/crypto/decryptor.h"

namespace tavorine_morsane::encryption {

template <typename T = void>
using CryptResult = support::Result<T, DecryptionError>;

using CryptFilter = pdf_syntax::CryptMethod;

// The entries of /CF.
using CryptFilters = std::map<std::string, CryptFilter, std::less<>>;

// To and from the value of /CFM.
std::string_view method(CryptFilter filter);
std::optional<CryptFilter> filter_for_method(std::string_view method);

// The key for the strings and the stream of one indirect object.
support::ByteVector compute_key(CryptFilter filter, support::Bytes file_key, ObjectId id);

// Applies filters under keys from `compute_key`. For one thread; many calls share its set-up.
class Cipher {
 public:
  CryptResult<support::ByteVector> encrypt(CryptFilter filter, support::Bytes key,
                                           support::Bytes plain);
  CryptResult<support::ByteVector> decrypt(CryptFilter filter, support::Bytes key,
                                           support::Bytes encrypted);

 private:
  AesCbc aes_;
};

}  // namespace tavorine_morsane::encryption
