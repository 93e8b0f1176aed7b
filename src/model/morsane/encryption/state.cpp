/*
 * Builds the state for a new encryption and tells which cipher applies to strings and streams.
 * Each version is first turned into parameters without a key; then the key is either derived from
 * the passwords, up to version 4, or taken from the caller. Only with the key in place are the
 * chosen filters checked, so a state that try_from returns has filters that can be resolved.
 */
#include "model/morsane/encryption/state.h"

#include <array>

#include "base/support/digest.h"
#include "base/support/functional.h"
#include "model/pdf-syntax/crypto/password.h"

namespace tavorine_morsane::encryption {
namespace {

// Without a length, set_passwords_r4 takes 40 bits.
struct Scheme {
  int version;
  int revision;
  std::optional<uint64_t> length;
};

EncryptionState without_key(const Scheme& scheme, const Access& access, FilterChoice filters = {},
                            bool encrypt_metadata = true) {
  constexpr uint64_t kCallersBits = 0xF3F;
  EncryptionState state;
  state.parameters.version = scheme.version;
  state.parameters.revision = scheme.revision;
  state.parameters.length = scheme.length;
  // The bits outside 0xF3F are set whatever the caller passes: 0xF3C becomes -4, and 0 becomes
  // -3904.
  state.parameters.permissions = static_cast<int64_t>(access.permissions | ~kCallersBits);
  state.parameters.encrypt_metadata = encrypt_metadata;
  state.filters = std::move(filters);
  return state;
}

// For a document without /ID the state brings its own, which Document::encrypt stores.
Result<EncryptionState> with_derived_key(EncryptionState state, const Document& document,
                                         const Access& access) {
  const auto owner = pdf_syntax::crypto::prepare_password(access.owner_password, 4);
  const auto user = pdf_syntax::crypto::prepare_password(access.user_password, 4);
  if (!owner || !user) return fail(Error(Error::CharacterEncoding));

  // The key is computed from the ID, so this must be filled before set_passwords_r4 runs.
  ByteVector& id = state.parameters.file_id;
  if (const auto first = document.lookup(document.trailer)["ID"].at(0).string()) {
    id = support::to_vector(*first);
  } else {
    id.resize(16);
    support::fill_with_random_bytes(id);
  }
  TRY_ASSIGN(state.file_encryption_key,
             state.parameters.set_passwords_r4(owner->empty() ? *user : *owner, *user));
  return state;
}

Result<EncryptionState> with_given_key(const V5& v, int revision) {
  // Checked before the passwords are prepared, so a key of the wrong size is reported first.
  if (v.file_encryption_key.size() != 32) return fail(DecryptionError::InvalidKeyLength);
  EncryptionState state = without_key({5, revision, 256}, v.access, v.filters, v.encrypt_metadata);
  const auto owner = pdf_syntax::crypto::prepare_password(v.access.owner_password, revision);
  const auto user = pdf_syntax::crypto::prepare_password(v.access.user_password, revision);
  if (!owner || !user) return fail(DecryptionError::StringPrep);
  TRY(state.parameters.set_passwords_r6(v.file_encryption_key, owner->empty() ? *user : *owner,
                                        *user));
  // The caller's key is only borrowed, so the state keeps a copy.
  state.file_encryption_key = support::to_vector(v.file_encryption_key);
  return state;
}

}  // namespace

Result<EncryptionState> EncryptionState::try_from(const EncryptionVersion& version) {
  // R5 is also a V5, but the overload for its exact type is the better match, so it gets revision
  // 5.
  const support::Overloaded build{
      [](const V1& v) {
        return with_derived_key(without_key({1, 2, std::nullopt}, v.access), v.document, v.access);
      },
      [](const V2& v) {
        return with_derived_key(without_key({2, 3, v.key_length}, v.access), v.document, v.access);
      },
      [](const V4& v) {
        return with_derived_key(without_key({4, 4, 128}, v.access, v.filters, v.encrypt_metadata),
                                v.document, v.access);
      },
      [](const R5& v) { return with_given_key(v, 5); },
      [](const V5& v) { return with_given_key(v, 6); }};
  TRY_ASSIGN(EncryptionState state, std::visit(build, version));
  // A name that is missing from the table fails here and not at the first object. These calls need
  // the finished key, as get_filter compares its size with the cipher.
  TRY(state.get_stream_filter());
  TRY(state.get_string_filter());
  return state;
}

CryptResult<CryptFilter> EncryptionState::get_filter(std::string_view name) const {
  // The predefined name comes before the table, so an entry called Identity there has no effect.
  if (name.empty() || name == "Identity") return CryptFilter::Identity;
  const auto found = filters.crypt_filters.find(name);
  if (found == filters.crypt_filters.end()) return fail(DecryptionError::UnsupportedEncryption);
  if (found->second == CryptFilter::Aes256 && file_encryption_key.size() != 32) {
    return fail(DecryptionError::InvalidKeyLength);
  }
  return found->second;
}

CryptResult<CryptFilter> EncryptionState::get_stream_filter() const {
  // Versions below 4 know no crypt filters, so whatever `filters` holds is ignored.
  return parameters.version < 4 ? CryptFilter::Rc4 : get_filter(filters.stream_filter);
}

CryptResult<CryptFilter> EncryptionState::get_string_filter() const {
  return parameters.version < 4 ? CryptFilter::Rc4 : get_filter(filters.string_filter);
}

Result<EncryptionState> aes256_encryption_state(std::string_view owner_password,
                                                std::string_view user_password,
                                                uint64_t permissions) {
  // This array ends with the function, which is fine because try_from copies the key before it
  // returns.
  std::array<uint8_t, 32> key;
  support::fill_with_random_bytes(key);
  return EncryptionState::try_from(V5{key,
                                      {owner_password, user_password, permissions},
                                      {{{"StdCF", CryptFilter::Aes256}}, "StdCF", "StdCF"}});
}

}  // namespace tavorine_morsane::encryption
