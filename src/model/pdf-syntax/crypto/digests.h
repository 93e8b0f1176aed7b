// The digests of the password algorithms (RFC 1321, FIPS 180-4). They take no memory from the heap
// and need no library to be started, which would take longer than opening a document does.
#pragma once

#include <array>

#include "base/support/bytes.h"

namespace pdf_syntax::crypto {

std::array<uint8_t, 16> md5(support::Bytes data);
std::array<uint8_t, 32> sha256(support::Bytes data);
std::array<uint8_t, 48> sha384(support::Bytes data);
std::array<uint8_t, 64> sha512(support::Bytes data);

}  // namespace pdf_syntax::crypto
