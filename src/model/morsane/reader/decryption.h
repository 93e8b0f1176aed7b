// What loading adds to the security handler.
#pragma once

#include <string_view>

#include "model/morsane/document.h"
#include "model/pdf-syntax/crypto/decryptor.h"

namespace tavorine_morsane::reader {

// If the trailer names an encryption dictionary, finds the file's key with the empty password or
// else with `password`, sets `encryption_state`, and takes the dictionary out of the document.
// `file` is what the document is read from.
Result<> unlock(Document& document, const SharedBytes& file, std::string_view password);

// For reading more of an unlocked document's file with pdf-syntax, which takes fewer passwords.
pdf_syntax::Decryptor decryptor_of(const Document& document);

// Decrypts an object of an unlocked document. A string that cannot be decrypted stays as stored,
// but such a stream is an error.
Result<> decrypt(const Document& document, ObjectId id, Object& object);

}  // namespace tavorine_morsane::reader
