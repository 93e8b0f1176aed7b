/*
 * Finds a document's file key from its Encrypt dictionary and a password, then applies it to
 * single strings and streams. `get` reads the dictionary into a `Handler`, tries the forms of the
 * password that suit the revision, and hands methods and key to a `Decryptor`. Up to revision 4
 * the key is computed from the password and proven by recomputing U. From revision 5 on, the
 * password is checked against hashes in O and U, and the key is unwrapped from OE or UE. A
 * `PasswordProtected` error means that the next form may still fit, while other errors end the
 * search.
 */
#include "model/pdf-syntax/crypto/decryptor.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/enum_table.h"
#include "model/pdf-syntax/crypto/aes.h"
#include "model/pdf-syntax/crypto/password.h"
#include "model/pdf-syntax/crypto/rc4.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace crypto {
namespace {

using support::fail;
using enum DecryptionError;

template <typename T>
using Result = support::Result<T, DecryptionError>;

template <typename T>
Result<T> require(const Dict& encrypt, std::string_view key) {
  if (auto value = encrypt.get<T>(key)) return *std::move(value);
  return fail(InvalidEncryption);
}

bool starts_with(Bytes bytes, Bytes prefix) {
  return support::as_text(bytes).starts_with(support::as_text(prefix));
}

// The method of the crypt filter that `key`, StmF or StrF, selects.
Result<CryptMethod> read_method(const Dict& encrypt, std::string_view key) {
  const Name filter_name = encrypt.get<Name>(key).value_or(Name("Identity"));
  // A missing CF or filter is replaced by an empty dictionary, so the lookup carries on and ends
  // at Identity instead of failing. A method that is present but not listed below is refused.
  const auto filter = encrypt.get<Dict>("CF").value_or(Dict()).get<Dict>(filter_name);
  const auto method = filter.value_or(Dict()).get<Name>("CFM");
  if (!method || method == "None" || method == "Identity") return CryptMethod::Identity;
  if (method == "V2") return CryptMethod::Rc4;
  if (method == "AESV2") return CryptMethod::Aes128;
  if (method == "AESV3") return CryptMethod::Aes256;
  return fail(UnsupportedAlgorithm);
}

// What an Encrypt dictionary holds.
struct Handler {
  Dict dict;
  uint8_t version = 0;
  uint8_t revision = 0;
  // Not relied on: `file_key_sizes` makes candidate sizes from it, and the comparison with U
  // settles which one is right.
  std::optional<uint64_t> key_length;
  // Versions 1 and 2 have no crypt filters and keep these values. From version 4 on,
  // `read_handler` replaces both.
  DecryptorData data{CryptMethod::Rc4, CryptMethod::Rc4};
  String owner_value;
  String user_value;
  // Wide enough for P written as a signed or an unsigned 32-bit number. Narrowing it later makes
  // -4 and 4294967292 the same 0xFFFFFFFC.
  int64_t permissions = 0;
};

Result<Handler> read_handler(const Dict& encrypt) {
  TRY_ASSIGN(const Name name, require<Name>(encrypt, "Filter"));
  // Checked before V and R are required, so that another handler is reported as unsupported even
  // if it lacks them.
  if (name != "Standard") return fail(UnsupportedAlgorithm);
  Handler handler{encrypt};
  TRY_ASSIGN(handler.version, require<uint8_t>(encrypt, "V"));
  TRY_ASSIGN(handler.revision, require<uint8_t>(encrypt, "R"));
  if (handler.version < 1 || handler.version == 3 || handler.version > 5) {
    return fail(UnsupportedAlgorithm);
  }
  handler.key_length = encrypt.get<uint64_t>("Length");
  if (handler.version >= 4) {
    TRY_ASSIGN(handler.data.stream_method, read_method(encrypt, "StmF"));
    TRY_ASSIGN(handler.data.string_method, read_method(encrypt, "StrF"));
  }
  handler.data.encrypt_metadata = encrypt.get<bool>("EncryptMetadata").value_or(true);
  TRY_ASSIGN(handler.owner_value, require<String>(encrypt, "O"));
  TRY_ASSIGN(handler.user_value, require<String>(encrypt, "U"));
  TRY_ASSIGN(handler.permissions, require<int64_t>(encrypt, "P"));
  return handler;
}

Result<ByteVector> authenticate_user_password_rev234(const Handler& handler, Bytes id,
                                                     Bytes password) {
  if (handler.revision < 2) return fail(InvalidEncryption);
  const Bytes stored = handler.user_value.bytes();
  for (const size_t size : file_key_sizes(handler.key_length)) {
    ByteVector key =
        decryption_key_rev1234(password, {.revision = handler.revision,
                                          .key_size = size,
                                          .owner_value = handler.owner_value.bytes(),
                                          .permissions = static_cast<uint32_t>(handler.permissions),
                                          .id = id,
                                          .encrypt_metadata = handler.data.encrypt_metadata});
    const ByteVector expected = user_value_rev234(handler.revision, key, id);
    // Revision 2 compares the whole of U. Later revisions compare as many bytes as were computed,
    // since what follows the hash in U is arbitrary filler.
    const bool matches = handler.revision == 2 ? std::ranges::equal(stored, expected)
                                               : starts_with(stored, expected);
    if (matches) return key;
  }
  return fail(PasswordProtected);
}

// O and U each hold a hash, the salt it was made with, and the salt for unwrapping the file key.
Result<ByteVector> decryption_key_rev56(const Handler& handler, Bytes password) {
  const Bytes owner = handler.owner_value.bytes();
  const Bytes user = handler.user_value.bytes();
  // The layout is 32 bytes of hash, 8 of salt for checking at offset 32, and 8 of salt for
  // unwrapping at offset 40. Testing for 48 here keeps the `subspan` and `first` calls below in
  // range.
  if (owner.size() < 48 || user.size() < 48) return fail(InvalidEncryption);

  // The owner's hash also covers the first 48 bytes of U, the user's covers nothing more. The
  // owner comes first, so a password that fits both roles unwraps OE.
  const struct {
    Bytes value;
    Bytes hashed_with;
    std::string_view wrapped_key;
  } roles[] = {{owner, user.first(48), "OE"}, {user, {}, "UE"}};
  for (const auto& role : roles) {
    const auto hash_with_salt_at = [&](size_t offset) {
      return compute_hash_rev56(password, role.value.subspan(offset, 8), role.hashed_with,
                                handler.revision);
    };
    if (!starts_with(role.value, hash_with_salt_at(32))) continue;
    TRY_ASSIGN(const String wrapped, require<String>(handler.dict, role.wrapped_key));
    // The wrapped key is two whole blocks without padding. That is why it is decrypted with
    // `Padding::Keep`: key bytes that happen to look like padding must not be cut off.
    if (wrapped.size() != 32) return fail(InvalidEncryption);
    constexpr uint8_t kZeroVector[AESCipher::kBlockSize] = {};
    const AESCipher cipher = AESCipher::create(hash_with_salt_at(40)).value();
    return cipher.decrypt_cbc(wrapped.bytes(), kZeroVector, AESCipher::Padding::Keep);
  }
  return fail(PasswordProtected);
}

Result<ByteVector> find_file_key(const Handler& handler, Bytes id, Bytes password) {
  // The value returned if there is no form to try.
  Result<ByteVector> key = fail(PasswordProtected);
  for (const ByteVector& form : password_forms(support::as_text(password), handler.revision)) {
    key = handler.revision >= 5 ? decryption_key_rev56(handler, form)
                                : authenticate_user_password_rev234(handler, id, form);
    // Stops at the first key, and also at a malformed dictionary, which another form of the
    // password would not mend.
    if (key || key.error() != PasswordProtected) break;
  }
  return key;
}

// The data begin with their initialisation vector.
std::optional<ByteVector> decrypt_aes(Bytes key, size_t key_size, Bytes data) {
  constexpr size_t kVectorSize = AESCipher::kBlockSize;
  // The size test also guards `value()` below, as the callers ask for 16 or 32 bytes, the two
  // sizes `create` accepts. Data of exactly 16 bytes are a vector alone and decrypt to an empty
  // result, not to nothing.
  if (key.size() != key_size || data.size() < kVectorSize) return std::nullopt;
  return AESCipher::create(key).value().decrypt_cbc(
      data.subspan(kVectorSize), data.first<kVectorSize>(), AESCipher::Padding::Remove);
}

}  // namespace

std::optional<ByteVector> decrypt(CryptMethod method, Bytes file_key, uint32_t number,
                                  uint32_t generation, Bytes data) {
  switch (method) {
    case CryptMethod::Identity: break;
    case CryptMethod::Rc4: return Rc4(object_key(file_key, number, generation, false)).apply(data);
    case CryptMethod::Aes128:
      return decrypt_aes(object_key(file_key, number, generation, true), 16, data);
    // Uses the file key itself, so the object's number and generation play no part, unlike in the
    // two cases above.
    case CryptMethod::Aes256: return decrypt_aes(file_key, 32, data);
  }
  return support::to_vector(data);
}

bool is_clear_metadata(Bytes data) {
  constexpr size_t kEnough = 1024;  // to reach the root of the XMP data
  // Encrypted bytes are very unlikely to contain this text by chance. Data shorter than the limit
  // are searched whole.
  return support::contains(support::as_text(data).substr(0, kEnough), "rdf:RDF");
}

Result<Decryptor> get(const Dict& encrypt, Bytes id, Bytes password) {
  // Comes before any password is tried, so a missing entry such as P is reported as a malformed
  // dictionary and not as a wrong password.
  TRY_ASSIGN(Handler handler, read_handler(encrypt));
  TRY_ASSIGN(ByteVector key, find_file_key(handler, id, password));
  // Without crypt filters there is no way to leave the metadata out.
  if (handler.version < 4) handler.data.encrypt_metadata = true;
  return Decryptor(handler.data, std::move(key));
}

}  // namespace crypto

std::string_view message(DecryptionError error) {
  using enum DecryptionError;
  static constexpr support::EnumTable<DecryptionError, std::string_view> kNames = {
      {{MissingIDEntry, "MissingIDEntry"},
       {PasswordProtected, "PasswordProtected"},
       {InvalidEncryption, "InvalidEncryption"},
       {UnsupportedAlgorithm, "UnsupportedAlgorithm"}}};
  return kNames[error];
}

std::optional<ByteVector> Decryptor::decrypt(uint32_t number, uint32_t generation, Bytes data,
                                             bool is_stream) const {
  // A default `Decryptor` has Identity for both methods, so it returns a copy of the data without
  // asking whether the document is encrypted.
  return crypto::decrypt(is_stream ? data_.stream_method : data_.string_method, file_key_, number,
                         generation, data);
}

}  // namespace pdf_syntax
