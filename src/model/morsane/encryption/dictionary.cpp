// Reading and writing the encryption dictionary (ISO 32000-2, 7.6.2 and 7.6.4.2).

#include "model/morsane/encryption/state.h"

namespace tavorine_morsane::encryption {
namespace {

using enum DecryptionError;

// Tells a missing entry, for which the caller picks the error, from one of the wrong type.
CryptResult<int64_t> read_integer(const Lookup& value, DecryptionError if_missing) {
  if (!value) return fail(if_missing);
  if (!value.integer()) return fail(InvalidType);
  return *value.integer();
}

// A missing /Length is no error and stays unset; `decode` later sets it from the actual key.
Result<std::optional<uint64_t>> read_length(const Lookup& value) {
  if (!value) return std::nullopt;
  TRY_ASSIGN(const int64_t length, value.object()->as_integer());
  if (length < 0) return fail(Error(Error::TryFromInt));
  return length;
}

// Lets 1, 2, 4 and 5 through. Numbers outside 0 to 5 count as unsupported, while 0 and 3 lie
// within the range but can't be used.
CryptResult<> check_version(int64_t version) {
  if (version < 0 || version > 5) return fail(UnsupportedVersion);
  if (version == 0 || version == 3) return fail(InvalidVersion);
  return {};
}

// /O or /U, which some writers pad.
CryptResult<ByteVector> read_hash(const Lookup& value, int64_t revision,
                                  DecryptionError if_missing) {
  if (!value) return fail(if_missing);
  const auto bytes = value.string();
  if (!bytes) return fail(InvalidType);
  // Up to revision 4 the value has 32 bytes, afterwards 48: a hash of 32 and two salts of 8. What
  // goes beyond is cut off, so a 127-byte /U of revision 6 keeps its first 48, and a shorter one
  // is refused.
  const size_t size = revision <= 4 ? 32 : 48;
  if (bytes->size() < size) return fail(InvalidHashLength);
  return support::to_vector(bytes->substr(0, size));
}

// /OE, /UE or /Perms, which are needed from revision 5 on.
CryptResult<ByteVector> read_cipher_text(const Lookup& value, int64_t revision, size_t size) {
  // A missing entry or one of another type reads as empty. That passes up to revision 4, and from
  // 5 on fails as a wrong length.
  const std::string_view bytes = value.string().value_or("");
  if (revision >= 5 && bytes.size() != size) return fail(InvalidCipherTextLength);
  return support::to_vector(bytes);
}

CryptResult<ByteVector> read_file_id(const Document& document) {
  const Lookup ids = document.lookup(document.trailer)["ID"];
  // A file without /ID goes on with an empty identifier, but an /ID whose first element is no
  // string is an error.
  if (!ids) return ByteVector();
  const auto first = ids.at(0).string();
  if (!first) return fail(InvalidType);
  return support::to_vector(*first);
}

Dictionary encode_crypt_filters(const CryptFilters& filters) {
  Dictionary table;
  for (const auto& [name, filter] : filters) {
    // Other readers know the identity as a method only by this name.
    const std::string_view cfm = filter == CryptFilter::Identity ? "None" : method(filter);
    Dictionary entry{{"Type", "CryptFilter"}, {"CFM", Name(cfm)}};
    // Given in bytes here, whereas /Length in the encryption dictionary itself counts bits.
    if (filter == CryptFilter::Aes128) entry.set("Length", 16);
    if (filter == CryptFilter::Aes256) entry.set("Length", 32);
    table.set(name, std::move(entry));
  }
  return table;
}

// An empty name stands for a filter that was not set, which in a file is the identity.
Name filter_name(std::string_view name) { return Name(name.empty() ? "Identity" : name); }

}  // namespace

Result<PasswordAlgorithm> PasswordAlgorithm::try_from(const Document& document) {
  const auto found = document.get_encrypted();
  if (!found) return fail(MissingEncryptDictionary);
  const Lookup dict = document.lookup(**found);

  PasswordAlgorithm p;
  if (const Lookup flag = dict["EncryptMetadata"]) {
    if (!flag.boolean()) return fail(InvalidType);
    p.encrypt_metadata = *flag.boolean();
  }
  TRY_ASSIGN(p.length, read_length(dict["Length"]));
  TRY_ASSIGN(p.version, read_integer(dict["V"], MissingVersion));
  TRY(check_version(p.version));
  // Read before the hashes and cipher texts, because their lengths depend on it.
  TRY_ASSIGN(p.revision, read_integer(dict["R"], MissingRevision));
  TRY_ASSIGN(p.owner_value, read_hash(dict["O"], p.revision, MissingOwnerPassword));
  TRY_ASSIGN(p.owner_encrypted, read_cipher_text(dict["OE"], p.revision, 32));
  TRY_ASSIGN(p.user_value, read_hash(dict["U"], p.revision, MissingUserPassword));
  TRY_ASSIGN(p.user_encrypted, read_cipher_text(dict["UE"], p.revision, 32));
  TRY_ASSIGN(p.permissions, read_integer(dict["P"], MissingPermissions));
  TRY_ASSIGN(p.permission_encrypted, read_cipher_text(dict["Perms"], p.revision, 16));
  // The identifier goes into the key up to revision 4 only, so later revisions don't fail over a
  // malformed /ID.
  if (p.revision <= 4) {
    TRY_ASSIGN(p.file_id, read_file_id(document));
  }
  return p;
}

// Collects what can be used and reports no error. An entry of another /Type or with an unknown
// method is left out, so it fails only once a stream or string asks for it. An entry without /CFM
// counts as the identity.
CryptFilters get_crypt_filters(const Document& document) {
  CryptFilters filters;
  const auto dict = document.get_encrypted();
  const Dictionary* table = dict ? document.lookup(**dict)["CF"].dict() : nullptr;
  if (!table) return filters;
  for (const auto& [name, value] : *table) {
    const Lookup entry = document.lookup(value);
    if (!entry.dict() || (entry["Type"] && entry["Type"].name() != "CryptFilter")) continue;
    if (const auto filter = filter_for_method(entry["CFM"].name().value_or("None"))) {
      filters[name.to_string()] = *filter;
    }
  }
  return filters;
}

// Checks the handler first, since the other entries have their meaning only under the standard
// one. The password is tested by deriving the key, and a wrong one ends the decoding there.
Result<EncryptionState> EncryptionState::decode(const Document& document,
                                                std::string_view password) {
  const auto found = document.get_encrypted();
  if (!found) return fail(Error(Error::NotEncrypted));
  const Lookup dict = document.lookup(**found);
  const auto handler = dict["Filter"].name();
  if (!handler) return fail(Error(Error::DictKey, "Filter"));
  if (handler != "Standard") return fail(Error(Error::UnsupportedSecurityHandler, *handler));

  EncryptionState state;
  TRY_ASSIGN(state.parameters, PasswordAlgorithm::try_from(document));
  TRY_ASSIGN(state.file_encryption_key, state.parameters.compute_file_encryption_key(password));
  // The length of the derived key replaces what the file states: 16 bytes become 128 bits.
  // `encode` then writes the true value.
  state.parameters.length = 8 * state.file_encryption_key.size();
  // Below version 4 there are no named filters, so the names stay empty.
  if (state.parameters.version >= 4) {
    state.filters = {get_crypt_filters(document), std::string(dict["StmF"].name().value_or("")),
                     std::string(dict["StrF"].name().value_or(""))};
  }
  // The results are dropped. The calls make an unusable filter fail here, before any object is
  // touched.
  TRY(state.get_stream_filter());
  TRY(state.get_string_filter());
  return state;
}

// Writes the stored values as they are, without needing a password. The file key is not among
// them.
Dictionary EncryptionState::encode() const {
  const PasswordAlgorithm& p = parameters;
  Dictionary dict{{"Filter", "Standard"}, {"V", p.version}, {"R", p.revision}};
  if (p.length) dict.set("Length", *p.length);
  if (p.version >= 4) dict.set("EncryptMetadata", p.encrypt_metadata);
  dict.set("O", String(p.owner_value));
  dict.set("U", String(p.user_value));
  dict.set("P", p.permissions);
  if (p.revision >= 4) {
    dict.set("CF", encode_crypt_filters(filters.crypt_filters));
    dict.set("StmF", filter_name(filters.stream_filter));
    dict.set("StrF", filter_name(filters.string_filter));
  }
  // These hold the file key encrypted under each password, and the permissions encrypted under the
  // file key. Older revisions derive the key directly and have no such entries.
  if (p.revision >= 5) {
    dict.set("OE", String(p.owner_encrypted));
    dict.set("UE", String(p.user_encrypted));
    dict.set("Perms", String(p.permission_encrypted));
  }
  return dict;
}

}  // namespace tavorine_morsane::encryption
