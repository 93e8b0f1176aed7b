/*
 * Turns the DER identifiers in a signature into a scheme, a digest and, for RSA-PSS, its mask
 * digest and salt length. Most OIDs settle everything and are found in a table; plain RSA takes
 * the signer's digest, and PSS has its parameters parsed. Whatever is unknown or malformed gives
 * an empty result, not a guess.
 */
#include "verify/pdf-sign/algorithm.h"

#include <utility>

#include "verify/pdf-sign/oid.h"

namespace tavorine_sign {
namespace {

using enum DigestAlgorithm;
using enum SignatureScheme;

constexpr std::pair<std::string_view, DigestAlgorithm> kDigests[] = {
    {oid::kSha1, Sha1}, {oid::kSha256, Sha256}, {oid::kSha384, Sha384}, {oid::kSha512, Sha512}};

// RSA-PSS and plain rsaEncryption are absent because their OIDs alone do not settle the digest;
// from_sig_algorithm handles them before it looks here.
constexpr std::pair<std::string_view, SignatureAlgorithm> kSignatures[] = {
    {oid::kSha1WithRsa, {RsaPkcs1, Sha1}},        {oid::kSha256WithRsa, {RsaPkcs1, Sha256}},
    {oid::kSha384WithRsa, {RsaPkcs1, Sha384}},    {oid::kSha512WithRsa, {RsaPkcs1, Sha512}},
    {oid::kEcdsaWithSha256, {EcdsaP256, Sha256}}, {oid::kEcdsaWithSha384, {EcdsaP384, Sha384}},
};

// The mask function is itself an AlgorithmIdentifier whose parameter is another one, naming the
// digest. Only MGF1 is accepted.
std::optional<DigestAlgorithm> mask_digest_of(const std::optional<der::Element>& function) {
  der::Reader fields(function);
  const auto id = fields.next();
  return id && id->view() == oid::kMgf1 ? digest_algorithm_of(fields.next()) : std::nullopt;
}

// Two bytes hold any salt that fits a key. A negative length would be a request to OpenSSL.
std::optional<int> salt_length_of(const std::optional<der::Element>& integer) {
  // The content of a DER INTEGER is big-endian two's complement, so a first byte from 0x80 up
  // means a negative number. The largest length let through is 0x7FFF, or 32767.
  const support::ByteVector digits = der::content_of(integer);
  if (digits.empty() || digits.size() > 2 || digits.front() >= 0x80) return std::nullopt;
  // The bytes 01 00 give 1 << 8 | 0 = 256. A length of 128 is stored as 00 80, since 80 alone
  // would be negative.
  return digits.size() == 1 ? digits[0] : digits[0] << 8 | digits[1];
}

// The fields are optional but ordered, so they are read by their context tags 0, 1 and 2.
std::optional<SignatureAlgorithm> pss_algorithm(support::Bytes parameters) {
  const auto sequence = der::Reader(parameters).next_if(der::kSequence);
  // Without a parameter sequence the result is SHA-256 for both digests and a salt of 32 bytes,
  // not the defaults of the struct.
  if (!sequence) return SignatureAlgorithm{RsaPss, Sha256, Sha256, 32};

  der::Reader fields(sequence);
  const auto digest = digest_algorithm_of(der::first_inside(fields.next_context(0)));
  // An omitted digest field ends here as well: it would stand for SHA-1, which is refused for PSS.
  if (!digest || digest == Sha1) return std::nullopt;
  // Mask digest and salt length start from the struct's defaults, SHA-1 and 20, and keep them if
  // their fields are omitted. A field that is there but cannot be read rejects the whole instead
  // of falling back.
  SignatureAlgorithm algorithm{RsaPss, *digest};
  if (const auto field = fields.next_context(1)) {
    const auto mask_digest = mask_digest_of(der::first_inside(field));
    if (!mask_digest) return std::nullopt;
    algorithm.mask_digest = *mask_digest;
  }
  if (const auto field = fields.next_context(2)) {
    const auto salt_length = salt_length_of(der::first_inside(field));
    if (!salt_length) return std::nullopt;
    algorithm.salt_length = *salt_length;
  }
  return algorithm;
}

}  // namespace

// Compares the OID only; parameters after it are ignored. An absent identifier matches nothing and
// gives an empty result.
std::optional<DigestAlgorithm> digest_algorithm_of(const std::optional<der::Element>& identifier) {
  const auto id = der::first_inside(identifier);
  for (const auto& [known, algorithm] : kDigests) {
    if (id && id->view() == known) return algorithm;
  }
  return std::nullopt;
}

std::optional<SignatureAlgorithm> SignatureAlgorithm::from_sig_algorithm(
    support::Bytes id, support::Bytes parameters, std::optional<DigestAlgorithm> signer_digest) {
  if (support::as_text(id) == oid::kRsaPss) return pss_algorithm(parameters);
  // Without a signer's digest this falls through to the table, which does not list plain RSA, so
  // the result is empty.
  if (support::as_text(id) == oid::kRsaEncryption && signer_digest) {
    return SignatureAlgorithm{RsaPkcs1, *signer_digest};
  }
  for (const auto& [known, algorithm] : kSignatures) {
    if (support::as_text(id) == known) return algorithm;
  }
  return std::nullopt;
}

}  // namespace tavorine_sign
