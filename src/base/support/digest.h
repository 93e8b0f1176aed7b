// Cryptographic digests and random bytes, from OpenSSL. Safe to call from any thread. A failure
// inside the library is thrown as std::runtime_error.
#pragma once

#include <initializer_list>

#include "base/support/bytes.h"

namespace support {

enum class DigestAlgorithm { Md5, Sha1, Sha256, Sha384, Sha512 };

// The digest of the pieces, one after another.
ByteVector digest(DigestAlgorithm algorithm, std::initializer_list<Bytes> pieces);

void fill_with_random_bytes(MutableBytes out);

// For each step of OpenSSL. What it refuses to do with sound arguments, it lacks memory for, so a
// failure throws std::bad_alloc.
void require_crypto(bool success);

}  // namespace support
