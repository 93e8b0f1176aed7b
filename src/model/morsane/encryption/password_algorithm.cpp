/*
 * Finds the encryption key that a password opens, and computes the password strings for a new
 * encryption. The member functions at the end check the revision and pick one of two families of
 * helpers: revisions 2 to 4 derive the key from the password, 5 and 6 unwrap a stored one. For
 * reading, the forms of a password are tried as user and then as owner password, and a guess
 * counts only if it reproduces a stored hash. For writing, the order is fixed, as later strings
 * take in earlier ones.
 */
#include "model/morsane/encryption/password_algorithm.h"

#include <algorithm>
#include <array>

#include "base/support/digest.h"
#include "model/pdf-syntax/crypto/aes.h"
#include "model/pdf-syntax/crypto/digests.h"
#include "model/pdf-syntax/crypto/password.h"

namespace tavorine_morsane::encryption {
namespace {

namespace crypto = pdf_syntax::crypto;
using crypto::AESCipher;
using enum DecryptionError;

// With it, CBC on a single block is ECB.
constexpr std::array<uint8_t, AESCipher::kBlockSize> kZeroIv{};

ByteVector encrypt_blocks(Bytes key, Bytes plain) {
  ByteVector result = support::to_vector(plain);
  // No padding is added, so callers pass whole blocks: the 32 bytes of a file key or the 16 of
  // /Perms. value() relies on a key of a valid AES length.
  AESCipher::create(key).value().encrypt_cbc(result, kZeroIv);
  return result;
}

ByteVector decrypt_blocks(Bytes key, Bytes encrypted) {
  return AESCipher::create(key).value().decrypt_cbc(encrypted, kZeroIv, AESCipher::Padding::Keep);
}

bool uses_md5(const PasswordAlgorithm& p) { return p.revision >= 2 && p.revision <= 4; }
bool uses_sha(const PasswordAlgorithm& p) { return p.revision == 5 || p.revision == 6; }
int revision_of(const PasswordAlgorithm& p) { return static_cast<int>(p.revision); }

// A longer stored string passes, as /U may carry filling after its hash. A shorter one is a fault
// of the file and not of the password, hence the other error.
CryptResult<> require_prefix(Bytes stored, Bytes expected) {
  if (stored.size() < expected.size()) return fail(InvalidHashLength);
  if (!std::ranges::equal(stored.first(expected.size()), expected)) return fail(IncorrectPassword);
  return {};
}

void append_random(ByteVector& out, size_t count) {
  out.resize(out.size() + count);
  support::fill_with_random_bytes(std::span(out).last(count));
}

// Revisions 2 to 4.

// Algorithm 2.
ByteVector file_key_r4(const PasswordAlgorithm& p, size_t size, Bytes user_password) {
  // The permissions enter as 32 bits, so -4 and 4294967292 lead to the same key.
  return crypto::decryption_key_rev1234(user_password,
                                        {.revision = revision_of(p),
                                         .key_size = size,
                                         .owner_value = p.owner_value,
                                         .permissions = static_cast<uint32_t>(p.permissions),
                                         .id = p.file_id,
                                         .encrypt_metadata = p.encrypt_metadata});
}

constexpr size_t kDigestSize = 16;

// Turns the padded user password into /O, and back (Algorithms 3 and 7). Each round hashes the
// first `hashed_size` bytes of the digest before.
ByteVector apply_owner_cipher(const PasswordAlgorithm& p, size_t size, Bytes owner_password,
                              Bytes data, size_t hashed_size = kDigestSize) {
  // RC4 is an exclusive or with a key stream, so the same passes applied again restore the data,
  // and one function serves both directions. Revision 2 hashes once, later ones 51 times in all.
  // The key is cut from a digest of 16 bytes, so `size` must not exceed 16.
  auto digest = crypto::md5(crypto::pad_password(owner_password));
  for (int i = 0; p.revision > 2 && i < 50; ++i) {
    digest = crypto::md5(Bytes(digest).first(hashed_size));
  }
  return crypto::rc4_passes(revision_of(p), Bytes(digest).first(size), data);
}

// Algorithm 6.
CryptResult<ByteVector> key_of_size(const PasswordAlgorithm& p, size_t size, Bytes user_password) {
  ByteVector key = file_key_r4(p, size, user_password);
  TRY(require_prefix(p.user_value, crypto::user_value_rev234(revision_of(p), key, p.file_id)));
  return key;
}

CryptResult<ByteVector> key_from_user_r4(const PasswordAlgorithm& p, Bytes password) {
  CryptResult<ByteVector> key = fail(IncorrectPassword);
  for (const size_t size : crypto::file_key_sizes(p.length)) {
    if (!key) key = key_of_size(p, size, password);
  }
  return key;
}

// Algorithm 7. The result is padded.
std::optional<ByteVector> user_from_owner_r4(const PasswordAlgorithm& p, Bytes password) {
  for (const size_t size : crypto::file_key_sizes(p.length)) {
    // Some writers hash no more than what the key will have.
    for (const size_t hashed_size : {kDigestSize, size}) {
      ByteVector user = apply_owner_cipher(p, size, password, p.owner_value, hashed_size);
      // A wrong owner password also yields bytes, only meaningless ones, so a candidate has to
      // reproduce /U before it is returned.
      if (key_of_size(p, size, user)) return user;
    }
  }
  return std::nullopt;
}

// The user password is by far the commoner one, so it is tried first.
CryptResult<ByteVector> key_from_either_r4(const PasswordAlgorithm& p, Bytes password) {
  auto key = key_from_user_r4(p, password);
  if (key) return key;
  const auto user = user_from_owner_r4(p, password);
  // The recovered password is padded already, and padding it again changes nothing. Without one,
  // the error of the first attempt stands.
  return user ? key_from_user_r4(p, *user) : key;
}

// Revisions 5 and 6, which treat both passwords alike. /U and /O hold a hash, the salt for that
// hash, and the salt for the key that wraps the file key. The owner's hashes also cover /U.

constexpr size_t kHashSize = 32;
constexpr size_t kSaltSize = 8;

// What one password opens. These are views into a PasswordAlgorithm, which must outlive them;
// `user_value` is empty in the user's own lock.
struct Lock {
  Bytes value;
  Bytes wrapped_key;
  Bytes user_value;
};

Lock user_lock(const PasswordAlgorithm& p) { return {p.user_value, p.user_encrypted, {}}; }
Lock owner_lock(const PasswordAlgorithm& p) {
  return {p.owner_value, p.owner_encrypted, p.user_value};
}

// Algorithms 11 and 12.
CryptResult<> authenticate_r6(const Lock& lock, Bytes password, int revision) {
  // Exactly 48 bytes: the hash in 0 to 31, its salt in 32 to 39, the key salt in 40 to 47.
  // unwrap_key counts on this when it takes the last 8.
  if (lock.value.size() != kHashSize + 2 * kSaltSize) return fail(InvalidHashLength);
  const Bytes salt = lock.value.subspan(kHashSize, kSaltSize);
  return require_prefix(lock.value,
                        crypto::compute_hash_rev56(password, salt, lock.user_value, revision));
}

// Algorithm 2.A.
CryptResult<ByteVector> unwrap_key(const Lock& lock, Bytes password, int revision) {
  TRY(authenticate_r6(lock, password, revision));
  if (lock.wrapped_key.size() != 32) return fail(InvalidCipherTextLength);
  const Bytes salt = lock.value.last(kSaltSize);
  return decrypt_blocks(crypto::compute_hash_rev56(password, salt, lock.user_value, revision),
                        lock.wrapped_key);
}

// The value and the wrapped key of a new lock (Algorithms 8 and 9).
std::pair<ByteVector, ByteVector> make_lock(Bytes file_key, Bytes password, Bytes user_value,
                                            int revision) {
  std::array<uint8_t, 2 * kSaltSize> salts;
  support::fill_with_random_bytes(salts);
  const auto hash = [&](Bytes salt) {
    return crypto::compute_hash_rev56(password, salt, user_value, revision);
  };
  // This makes 32 + 16 = 48 bytes, the length that authenticate_r6 demands. The first salt must go
  // with the stored hash and the second with the wrapped key, as that is how they are read.
  ByteVector value = support::to_vector(hash(Bytes(salts).first(kSaltSize)));
  support::append(value, salts);
  return {std::move(value), encrypt_blocks(hash(Bytes(salts).last(kSaltSize)), file_key)};
}

// /Perms before encryption, without its four random bytes.
ByteVector permissions_block(const PasswordAlgorithm& p) {
  ByteVector block;
  support::append_big_endian(block, p.permissions);
  // The lowest byte comes first: -4 becomes FC and seven times FF. With the four letters that is
  // 12 bytes, and compute_permissions adds 4 to fill a block.
  std::ranges::reverse(block);
  support::append(block, p.encrypt_metadata ? "Tadb" : "Fadb");
  return block;
}

// Algorithm 10.
ByteVector compute_permissions(const PasswordAlgorithm& p, Bytes file_key) {
  ByteVector block = permissions_block(p);
  append_random(block, 4);
  return encrypt_blocks(file_key, block);
}

// Algorithm 13. Writers differ on the upper half of the permissions.
CryptResult<> validate_permissions(const PasswordAlgorithm& p, Bytes file_key) {
  if (p.permission_encrypted.size() != AESCipher::kBlockSize) return fail(InvalidCipherTextLength);
  const ByteVector block = decrypt_blocks(file_key, p.permission_encrypted);
  const ByteVector expected = permissions_block(p);
  // Bytes 0 to 3 and 8 to 11 are compared. The upper half in 4 to 7 and the random bytes from 12
  // on are skipped.
  TRY(require_prefix(block, Bytes(expected).first(4)));
  return require_prefix(Bytes(block).subspan(8), Bytes(expected).subspan(8));
}

CryptResult<ByteVector> key_from_either_r6(const PasswordAlgorithm& p, Bytes password) {
  auto key = unwrap_key(user_lock(p), password, revision_of(p));
  // A mismatch in /Perms isn't reported as such: the password is tried on the owner's lock next,
  // and any error comes from there.
  if (key && validate_permissions(p, *key)) return key;
  return unwrap_key(owner_lock(p), password, revision_of(p));
}

}  // namespace

CryptResult<ByteVector> PasswordAlgorithm::compute_file_encryption_key(
    std::string_view password) const {
  if (!uses_md5(*this) && !uses_sha(*this)) return fail(UnsupportedRevision);
  CryptResult<ByteVector> key = fail(IncorrectPassword);
  for (const ByteVector& form : crypto::password_forms(password, revision_of(*this))) {
    key = uses_md5(*this) ? key_from_either_r4(*this, form) : key_from_either_r6(*this, form);
    if (key || key.error() != IncorrectPassword) break;
  }
  return key;
}

std::optional<ByteVector> PasswordAlgorithm::find_user_password(
    std::string_view owner_password) const {
  // From revision 5 on, the owner's lock holds the file key itself and says nothing of the user
  // password.
  if (!uses_md5(*this)) return std::nullopt;
  for (const ByteVector& form : crypto::password_forms(owner_password, revision_of(*this))) {
    if (auto user = user_from_owner_r4(*this, form)) return user;
  }
  return std::nullopt;
}

CryptResult<ByteVector> PasswordAlgorithm::set_passwords_r4(Bytes owner_password,
                                                            Bytes user_password) {
  if (!uses_md5(*this)) return fail(InvalidRevision);
  const uint64_t bits = length.value_or(40);
  // Nothing has been changed yet if this fails. 128 bits are the 16 bytes of an MD5 digest, and no
  // longer key can be cut from one.
  if (bits < 40 || bits > 128 || bits % 8 != 0) return fail(InvalidKeyLength);
  // /O comes first, since the file key depends on it, and /U in turn depends on the key.
  owner_value =
      apply_owner_cipher(*this, bits / 8, owner_password, crypto::pad_password(user_password));
  ByteVector key = file_key_r4(*this, bits / 8, user_password);
  user_value = crypto::user_value_rev234(revision_of(*this), key, file_id);
  if (revision > 2) append_random(user_value, 16);
  return key;
}

CryptResult<> PasswordAlgorithm::set_passwords_r6(Bytes file_key, Bytes owner_password,
                                                  Bytes user_password) {
  if (!uses_sha(*this)) return fail(InvalidRevision);
  if (file_key.size() != 32) return fail(InvalidKeyLength);
  // The user's strings come first, because the owner's hashes take in the finished /U. Changing /U
  // later would shut out the owner password.
  std::tie(user_value, user_encrypted) = make_lock(file_key, user_password, {}, revision_of(*this));
  std::tie(owner_value, owner_encrypted) =
      make_lock(file_key, owner_password, user_value, revision_of(*this));
  permission_encrypted = compute_permissions(*this, file_key);
  return {};
}

}  // namespace tavorine_morsane::encryption
