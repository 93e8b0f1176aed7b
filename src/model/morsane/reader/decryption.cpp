#include "model/morsane/reader/decryption.h"

#include "base/support/log.h"
#include "model/morsane/encryption/state.h"

namespace tavorine_morsane::reader {
namespace {

using encryption::EncryptionState;

bool is_rejected(const Result<EncryptionState>& state) {
  return !state && state.error() == DecryptionError::IncorrectPassword;
}

Result<EncryptionState> authenticate(const Document& document, std::string_view password) {
  auto state = EncryptionState::decode(document, "");
  if (is_rejected(state) && !password.empty()) state = EncryptionState::decode(document, password);
  if (!is_rejected(state)) return state;
  LOG_WARN("{}", password.empty() ? "PDF is encrypted and requires a password"
                                  : "Invalid password provided for encrypted PDF");
  return fail(Error::InvalidPassword);
}

}  // namespace

Result<> unlock(Document& document, std::string_view password) {
  Object* entry = document.trailer.find("Encrypt");
  if (!entry) return {};
  if (entry->is<Dictionary>()) *entry = document.add_object(std::move(*entry));

  const auto reached = document.dereference(*entry);
  if (!reached || !reached->object->is<Null>()) {
    if (!document.is_encrypted()) return fail(DecryptionError::MissingEncryptDictionary);
    TRY_ASSIGN(EncryptionState state, authenticate(document, password));
    document.encryption_state = std::make_shared<const EncryptionState>(std::move(state));
    objects_of(document).erase(*reached->id);
  }
  document.trailer.remove("Encrypt");
  return {};
}

Result<> decrypt(const Document& document, ObjectId id, Object& object) {
  TRY(encryption::decrypt_object(*document.encryption_state, id, object));
  return {};
}

}  // namespace tavorine_morsane::reader
