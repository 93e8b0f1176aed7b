/*
 * Finds the key of an encrypted file while its document is loaded, and decrypts objects with it.
 * Unlocking tries the passwords, settles the key and only then stores the state in the document,
 * where the later functions read it. It therefore has to run before them.
 */
#include "model/morsane/reader/decryption.h"

#include "base/support/log.h"
#include "model/morsane/encryption/state.h"
#include "model/pdf-syntax/xref/chain.h"
#include "model/pdf-syntax/xref/encryption.h"

namespace tavorine_morsane::reader {
namespace {

using encryption::EncryptionState;

bool is_rejected(const Result<EncryptionState>& state) {
  return !state && state.error() == DecryptionError::IncorrectPassword;
}

Result<EncryptionState> authenticate(const Document& document, std::string_view password) {
  auto state = EncryptionState::decode(document, "");
  // Only a rejected password leads to a second try; other errors are returned as they are.
  if (is_rejected(state) && !password.empty()) state = EncryptionState::decode(document, password);
  if (!is_rejected(state)) return state;
  LOG_WARN("{}", password.empty() ? "PDF is encrypted and requires a password"
                                  : "Invalid password provided for encrypted PDF");
  return fail(Error::InvalidPassword);
}

pdf_syntax::Decryptor make_decryptor(const EncryptionState& state) {
  return {{.stream_method = state.get_stream_filter().value(),
           .string_method = state.get_string_filter().value(),
           .encrypt_metadata = state.parameters.version < 4 || state.parameters.encrypt_metadata},
          state.file_encryption_key};
}

void settle_short_key(EncryptionState& state, const SharedBytes& file) {
  // Only version 4 keys shorter than 16 bytes are reconsidered. If the chain cannot be read, the
  // key stays as it was.
  if (state.parameters.version != 4 || state.file_encryption_key.size() >= 16) return;
  const auto chain = pdf_syntax::xref::read_chain(file.bytes());
  if (!chain) return;
  state.file_encryption_key =
      pdf_syntax::xref::settle_short_key(file, chain->map, make_decryptor(state)).file_key();
}

}  // namespace

Result<> unlock(Document& document, const SharedBytes& file, std::string_view password) {
  Object* entry = document.trailer.find("Encrypt");
  if (!entry) return {};
  // A direct dictionary becomes an object first, so that both forms have an identifier to erase
  // below.
  if (entry->is<Dictionary>()) *entry = document.add_object(std::move(*entry));

  const auto reached = document.dereference(*entry);
  // A reference to null counts as no encryption, and just the trailer entry is dropped.
  if (!reached || !reached->object->is<Null>()) {
    if (!document.is_encrypted()) return fail(DecryptionError::MissingEncryptDictionary);
    TRY_ASSIGN(EncryptionState state, authenticate(document, password));
    settle_short_key(state, file);
    document.encryption_state = std::make_shared<const EncryptionState>(std::move(state));
    // The strings of this dictionary are stored unencrypted, so it must be gone before the caller
    // lists the objects to decrypt.
    objects_of(document).erase(*reached->id);
  }
  document.trailer.remove("Encrypt");
  return {};
}

pdf_syntax::Decryptor decryptor_of(const Document& document) {
  const auto& state = document.encryption_state;
  return state ? make_decryptor(*state) : pdf_syntax::Decryptor();
}

Result<> decrypt(const Document& document, ObjectId id, Object& object) {
  // Call this only when `encryption_state` is set, since it is dereferenced here.
  TRY(encryption::decrypt_object(*document.encryption_state, id, object));
  return {};
}

}  // namespace tavorine_morsane::reader
