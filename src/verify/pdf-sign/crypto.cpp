/*
 * Checks with OpenSSL that a public key signed the attributes of a CMS message. The algorithm is
 * worked out first, because its scheme decides which keys are accepted and what a signature value
 * must look like. Trouble in those steps is returned as an error with a reason. Once the
 * verification itself starts, a refusal by OpenSSL gives false.
 */
#include "verify/pdf-sign/crypto.h"

#include <fmt/core.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <new>

#include "base/support/enum_table.h"
#include "base/support/functional.h"
#include "base/support/handle.h"
#include "base/support/openssl.h"
#include "base/support/work.h"
#include "verify/pdf-sign/algorithm.h"

namespace tavorine_sign {
namespace {

void free_key(EVP_PKEY* key) { OPENSSL(EVP_PKEY_free)(key); }
void free_context(EVP_MD_CTX* context) { OPENSSL(EVP_MD_CTX_free)(context); }

using Key = support::Handle<EVP_PKEY, free_key>;

struct SchemeNames {
  // These two are for messages.
  std::string_view key;
  std::string_view signature;
  // OpenSSL's; empty for RSA.
  std::string_view curve;
};

// An empty curve is also how `suits` and `is_well_formed` recognise RSA, so a new elliptic scheme
// needs its curve name here.
SchemeNames names_of(SignatureScheme scheme) {
  using enum SignatureScheme;
  static constexpr support::EnumTable<SignatureScheme, SchemeNames> kNames = {
      {{RsaPkcs1, {"RSA", "RSA", ""}},
       {RsaPss, {"RSA", "PSS", ""}},
       {EcdsaP256, {"P-256", "ECDSA", SN_X9_62_prime256v1}},
       {EcdsaP384, {"P-384", "ECDSA", SN_secp384r1}}}};
  return kNames[scheme];
}

// Whatever is not one of the first three becomes SHA-512, so another DigestAlgorithm would need
// its own branch.
const EVP_MD* method_of(DigestAlgorithm algorithm) {
  if (algorithm == DigestAlgorithm::Sha1) return OPENSSL(EVP_sha1)();
  if (algorithm == DigestAlgorithm::Sha256) return OPENSSL(EVP_sha256)();
  return algorithm == DigestAlgorithm::Sha384 ? OPENSSL(EVP_sha384)() : OPENSSL(EVP_sha512)();
}

// A plain RSA key serves both RSA schemes, but a key marked as RSA-PSS serves PSS alone. For ECDSA
// the curve must match too: a P-384 key is refused for EcdsaP256.
bool suits(const EVP_PKEY& key, SignatureScheme scheme) {
  const int type = OPENSSL(EVP_PKEY_get_base_id)(&key);
  const std::string_view curve = names_of(scheme).curve;
  if (curve.empty()) {
    return type == EVP_PKEY_RSA || (type == EVP_PKEY_RSA_PSS && scheme == SignatureScheme::RsaPss);
  }
  char group[64] = "";
  return type == EVP_PKEY_EC &&
         OPENSSL(EVP_PKEY_get_group_name)(&key, group, sizeof group, nullptr) == 1 &&
         group == curve;
}

Result<Key> decode_key(Bytes public_key, SignatureScheme scheme) {
  // d2i_PUBKEY moves the pointer it is given, so it gets a copy.
  const uint8_t* cursor = public_key.data();
  Key key(OPENSSL(d2i_PUBKEY)(nullptr, &cursor, static_cast<long>(public_key.size())));
  if (key && suits(*key, scheme)) return key;
  return fail(fmt::format("{} key parse: {}", names_of(scheme).key,
                          key ? "the key is of another type or curve" : "malformed public key"));
}

// An ECDSA value must be a SEQUENCE of two INTEGERs with nothing after them inside it: 30 06 02 01
// 05 02 01 07 passes, 30 03 02 01 05 does not. For RSA any value that is not empty passes, and its
// length is left to OpenSSL.
bool is_well_formed(Bytes signature, SignatureScheme scheme) {
  if (names_of(scheme).curve.empty()) return !signature.empty();
  der::Reader numbers(der::Reader(signature).next_if(der::kSequence));
  return numbers.next_if(der::kInteger) && numbers.next_if(der::kInteger) && numbers.rest().empty();
}

// The padding has to come first, since OpenSSL takes the mask digest and the salt length only for
// a context already set to PSS.
bool set_pss_parameters(EVP_PKEY_CTX* context, const SignatureAlgorithm& algorithm) {
  return OPENSSL(EVP_PKEY_CTX_set_rsa_padding)(context, RSA_PKCS1_PSS_PADDING) > 0 &&
         OPENSSL(EVP_PKEY_CTX_set_rsa_mgf1_md)(context, method_of(algorithm.mask_digest)) > 0 &&
         OPENSSL(EVP_PKEY_CTX_set_rsa_pss_saltlen)(context, algorithm.salt_length) > 0;
}

}  // namespace

Result<bool> verify_cms_signature(const CmsSignedData& cms, Bytes public_key) {
  const auto algorithm = SignatureAlgorithm::from_sig_algorithm(
      cms.signature_algorithm, cms.signature_algorithm_params, cms.digest_algorithm);
  if (!algorithm) return fail("unknown signature algorithm OID");

  // The thread's error queue is shared with whatever else in the process uses OpenSSL.
  const support::ScopeExit clear_errors(OPENSSL(ERR_clear_error));
  TRY_ASSIGN(const Key key, decode_key(public_key, algorithm->scheme));
  if (!is_well_formed(cms.signature, algorithm->scheme)) {
    return fail(fmt::format("{} signature parse: malformed signature value",
                            names_of(algorithm->scheme).signature));
  }

  // `judge_signer` returns before calling this function if the attributes are missing; this
  // dereference relies on that.
  const ByteVector& message = *cms.signed_attributes;
  constexpr uint64_t kWorkForLargestKey = 5'000'000;
  constexpr uint64_t kWorkPerByte = 3;
  // Charged before the work is done, and at the same flat rate for small keys: 1,000 bytes of
  // attributes cost 5,003,000.
  support::spend_work(kWorkForLargestKey + kWorkPerByte * message.size());
  const support::Handle<EVP_MD_CTX, free_context> context(OPENSSL(EVP_MD_CTX_new)());
  if (!context) throw std::bad_alloc();
  // Filled in by EVP_DigestVerifyInit and owned by `context`, so it must not be freed here.
  EVP_PKEY_CTX* key_context = nullptr;
  // The PSS parameters must be set between the initialisation and the verification. OpenSSL
  // returns 1 for success and zero or a negative number otherwise, hence the comparison with 1.
  return OPENSSL(EVP_DigestVerifyInit)(context.get(), &key_context, method_of(algorithm->digest),
                                       nullptr, key.get()) == 1 &&
         (algorithm->scheme != SignatureScheme::RsaPss ||
          set_pss_parameters(key_context, *algorithm)) &&
         OPENSSL(EVP_DigestVerify)(context.get(), cms.signature.data(), cms.signature.size(),
                                   message.data(), message.size()) == 1;
}

}  // namespace tavorine_sign
