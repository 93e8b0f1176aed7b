// Binary data written as text (RFC 4648).
#pragma once

#include <string>

#include "base/support/bytes.h"

namespace support {

enum class Base64Alphabet {
  Standard,  // with "+", "/" and padding
  Url,       // with "-" and "_", unpadded
};

std::string to_base64(Bytes bytes, Base64Alphabet alphabet = Base64Alphabet::Standard);
// Padding is optional and ASCII white space is skipped; any other stray character gives nothing.
std::optional<ByteVector> from_base64(std::string_view text,
                                      Base64Alphabet alphabet = Base64Alphabet::Standard);

// Two lower-case digits per byte.
std::string to_hex(Bytes bytes);

}  // namespace support
