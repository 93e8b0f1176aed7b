// From passwords to keys: the algorithms of the standard security handler (ISO 32000-2, 7.6.4) on
// plain bytes, for reading and for writing. Safe to call from any thread.
#pragma once

#include <array>
#include <optional>
#include <string_view>
#include <vector>

#include "base/support/bytes.h"

namespace pdf_syntax::crypto {

// A password, given as UTF-8, in the form that the revision stores: PDFDocEncoding up to revision
// 4, SASLprep from 5 on. Nothing for text that has no such form.
std::optional<support::ByteVector> prepare_password(std::string_view password, int revision);

// All that a file may have been locked with when this is the password: not every writer prepares
// it, so it counts as it is too.
std::vector<support::ByteVector> password_forms(std::string_view password, int revision);

// Revisions 2 to 4.

// The password cut or filled to 32 bytes.
std::array<uint8_t, 32> pad_password(support::Bytes password);

// The sizes in bytes that the file key can have, by the Length of the Encrypt dictionary. Writers
// disagree on what that states (bits, bytes, or nothing that holds), so try each until U confirms a
// key.
std::array<size_t, 3> file_key_sizes(std::optional<uint64_t> length);

struct FileKeyInputs {
  int revision = 2;
  size_t key_size = 5;  // in bytes, at least 1; no more than 16 are used
  support::Bytes owner_value;
  uint32_t permissions = 0;
  support::Bytes id;  // the first string of the trailer's ID
  bool encrypt_metadata = true;
};

// The file key, if `password` is the user password (Algorithm 2).
support::ByteVector decryption_key_rev1234(support::Bytes password, const FileKeyInputs& inputs);

// How U starts under that file key: 32 bytes for revision 2, otherwise 16 (Algorithms 4 and 5).
support::ByteVector user_value_rev234(int revision, support::Bytes file_key, support::Bytes id);

// The RC4 passes that make O and U: one for revision 2, otherwise twenty. They undo themselves.
support::ByteVector rc4_passes(int revision, support::Bytes key, support::Bytes data);

// The key of one object under RC4 or AES-128 (Algorithm 1).
support::ByteVector object_key(support::Bytes file_key, uint32_t number, uint32_t generation,
                               bool for_aes);

// Revisions 5 and 6.

// Uses the first 127 bytes of the password. `user_value` is the 48 bytes of U for an owner
// password, and empty for a user password (Algorithm 2.B).
std::array<uint8_t, 32> compute_hash_rev56(support::Bytes password, support::Bytes salt,
                                           support::Bytes user_value, int revision);

}  // namespace pdf_syntax::crypto
