// The two layers of encryption in a Type 1 font (Adobe Type 1 Font Format, chapter 7).
#pragma once

#include <optional>
#include <string_view>

#include "base/support/bytes.h"

namespace pdf_font::font::type1 {

// The plaintext of an eexec section, binary or hexadecimal, without its four random bytes.
// `section` starts with the ciphertext. Nothing if it is shorter than four bytes.
std::optional<support::ByteVector> decrypt(std::string_view section);

// In place. The random bytes stay at the start.
void decrypt_charstring(support::MutableBytes charstring);

}  // namespace pdf_font::font::type1
