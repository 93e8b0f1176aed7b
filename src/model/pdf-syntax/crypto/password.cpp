/*
 * Turns passwords into the keys and check values of the standard security handler. For revisions 2
 * to 4, a password passes through pad_password into decryption_key_rev1234, and the resulting file
 * key feeds user_value_rev234, which shows whether it fits, and object_key. Revisions 5 and 6 rest
 * on compute_hash_rev56, which strengthens a salted SHA-256 in rounds of AES and SHA-2. No state
 * is kept between calls.
 */
#include "model/pdf-syntax/crypto/password.h"

#include <algorithm>
#include <numeric>

#include "base/support/text_string.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "model/pdf-syntax/crypto/aes.h"
#include "model/pdf-syntax/crypto/digests.h"
#include "model/pdf-syntax/crypto/rc4.h"

namespace pdf_syntax::crypto {
namespace {

using support::append;
using support::Bytes;
using support::ByteVector;
using support::to_vector;

constexpr std::array<uint8_t, 32> kPasswordPadding = {
    0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E, 0x56, 0xFF, 0xFA, 0x01, 0x08,
    0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68, 0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};

Bytes at_most(Bytes bytes, size_t size) { return bytes.first(std::min(bytes.size(), size)); }

ByteVector join(std::initializer_list<Bytes> pieces) {
  ByteVector joined;
  for (const Bytes piece : pieces) append(joined, piece);
  return joined;
}

// Least significant byte first: 0xFFFFFFFC with a count of 4 gives FC FF FF FF. The count must not
// exceed 4, as a shift by 32 bits is undefined.
void append_low_bytes(ByteVector& out, uint32_t value, size_t count) {
  for (size_t i = 0; i < count; ++i) out.push_back(static_cast<uint8_t>(value >> 8 * i));
}

// The first block, as a number modulo 3, picks the digest. 256 is 1 modulo 3, so its bytes may
// simply be added.
ByteVector next_round_key(Bytes encrypted) {
  // Needs at least 16 bytes. The sum is an int because the initial 0 is one, so it does not wrap
  // at 256.
  switch (std::accumulate(encrypted.begin(), encrypted.begin() + 16, 0) % 3) {
    case 0: return to_vector(sha256(encrypted));
    case 1: return to_vector(sha384(encrypted));
    default: return to_vector(sha512(encrypted));
  }
}

}  // namespace

std::optional<ByteVector> prepare_password(std::string_view password, int revision) {
  if (!support::is_valid_utf8(password)) return std::nullopt;
  if (revision >= 5) {
    const auto prepared = support::saslprep(password);
    return prepared ? std::optional(to_vector(*prepared)) : std::nullopt;
  }
  ByteVector encoded;
  for (const char32_t c : support::to_utf32(password)) {
    const auto code = support::unicode_to_pdf_doc(c);
    if (!code) return std::nullopt;
    encoded.push_back(*code);
  }
  return encoded;
}

std::vector<ByteVector> password_forms(std::string_view password, int revision) {
  std::vector<ByteVector> forms = {to_vector(support::as_bytes(password))};
  auto prepared = prepare_password(password, revision);
  // For plain ASCII both forms are usually the same bytes, and a second entry would only repeat
  // the work of trying it.
  if (prepared && *prepared != forms.front()) forms.push_back(*std::move(prepared));
  return forms;
}

std::array<uint8_t, 32> pad_password(Bytes password) {
  std::array<uint8_t, 32> padded;
  // `rest` is where the password ended. An empty password takes the whole padding, and one of 32
  // bytes or more takes none.
  const auto rest = std::ranges::copy(at_most(password, padded.size()), padded.begin()).out;
  std::copy_n(kPasswordPadding.begin(), padded.end() - rest, rest);
  return padded;
}

std::array<size_t, 3> file_key_sizes(std::optional<uint64_t> length) {
  constexpr uint64_t kShortest = 5;
  constexpr uint64_t kLongest = 16;
  const uint64_t stated = length.value_or(8 * kLongest);
  // A number below 40 is too small for bits and is read as bytes: 16 stays 16, while 128 becomes
  // 16 and 40 becomes 5. The clamp then turns 0 into 5 and 256 bits into 16 bytes.
  const uint64_t bytes = stated < 8 * kShortest ? stated : stated / 8;
  return {std::clamp(bytes, kShortest, kLongest), kLongest, kShortest};
}

ByteVector decryption_key_rev1234(Bytes password, const FileKeyInputs& inputs) {
  ByteVector material = join({pad_password(password), inputs.owner_value});
  append_low_bytes(material, inputs.permissions, 4);
  append(material, inputs.id);
  if (inputs.revision >= 4 && !inputs.encrypt_metadata) append_low_bytes(material, UINT32_MAX, 4);

  auto digest = md5(material);
  if (inputs.revision >= 3) {
    // Each round hashes only as many bytes as the key has, so the key size changes the whole
    // result and not just where it is cut.
    for (int i = 0; i < 50; ++i) digest = md5(at_most(digest, inputs.key_size));
  }
  return to_vector(at_most(digest, inputs.key_size));
}

ByteVector user_value_rev234(int revision, Bytes file_key, Bytes id) {
  if (revision == 2) return rc4_passes(revision, file_key, kPasswordPadding);
  return rc4_passes(revision, file_key, md5(join({kPasswordPadding, id})));
}

ByteVector rc4_passes(int revision, Bytes key, Bytes data) {
  ByteVector result = to_vector(data);
  for (int pass = 0; pass < (revision == 2 ? 1 : 20); ++pass) {
    ByteVector pass_key = to_vector(key);
    // Pass 0 leaves the key as it is, so revision 2 is plain RC4. Each pass only XORs a stream
    // that depends on its key alone, so the order of passes does not matter and a second run
    // cancels the first.
    for (uint8_t& byte : pass_key) byte ^= pass;
    result = Rc4(pass_key).apply(result);
  }
  return result;
}

ByteVector object_key(Bytes file_key, uint32_t number, uint32_t generation, bool for_aes) {
  ByteVector material = to_vector(file_key);
  append_low_bytes(material, number, 3);
  append_low_bytes(material, generation, 2);
  if (for_aes) append(material, "sAlT");
  // MD5 gives 16 bytes, which caps the size: a file key of 5 bytes makes an object key of 10, and
  // one of 16 makes 16, not 21.
  return to_vector(at_most(md5(material), for_aes ? 16 : file_key.size() + 5));
}

std::array<uint8_t, 32> compute_hash_rev56(Bytes password, Bytes salt, Bytes user_value,
                                           int revision) {
  password = at_most(password, 127);
  auto hash = sha256(join({password, salt, user_value}));
  if (revision == 5) return hash;

  ByteVector key = to_vector(hash);
  ByteVector block;
  for (int round = 1;; ++round) {
    const ByteVector unit = join({password, key, user_value});
    block.clear();
    // Repeating the unit 64 times makes the length a multiple of 16 for any password, so CBC gets
    // whole blocks without padding.
    for (int i = 0; i < 64; ++i) append(block, unit);
    // The first 16 bytes are the AES key and the next 16 the initialization vector. Even the
    // shortest digest, of 32 bytes, covers both.
    AESCipher::create(Bytes(key).first(16))
        .value()
        .encrypt_cbc(block, Bytes(key).subspan<16, 16>());
    key = next_round_key(block);
    // At round 64 a last byte of up to 32 ends the loop, and each further round allows one more.
    // Round 287 allows 255, so the loop must end there at the latest.
    if (round >= 64 && block.back() <= round - 32) break;
  }
  // The last digest may have 32, 48 or 64 bytes, of which the first 32 are the hash.
  std::copy_n(key.begin(), hash.size(), hash.begin());
  return hash;
}

}  // namespace pdf_syntax::crypto
