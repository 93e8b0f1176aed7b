// The ciphers for one string or stream (ISO 32000-2, 7.6.3).
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "base/support/bytes.h"
#include "model/morsane/error.h"
#include "model/morsane/object_id.h"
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

// These take a string or the stream of the indirect object `id`. For AES-256 the key has 32 bytes.
support::ByteVector encrypt(CryptFilter filter, support::Bytes file_key, ObjectId id,
                            support::Bytes plain);
// Gives what reading gives, but nothing for data that AES can't have made.
std::optional<support::ByteVector> decrypt(CryptFilter filter, support::Bytes file_key, ObjectId id,
                                           support::Bytes encrypted);

}  // namespace tavorine_morsane::encryption
