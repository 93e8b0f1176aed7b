// The algorithms that a signature may name.
#pragma once

#include <optional>

#include "base/support/digest.h"
#include "verify/pdf-sign/der.h"

namespace tavorine_sign {

using support::DigestAlgorithm;

// From an AlgorithmIdentifier: SHA-1, SHA-256, SHA-384 or SHA-512.
std::optional<DigestAlgorithm> digest_algorithm_of(const std::optional<der::Element>& identifier);

enum class SignatureScheme : uint8_t { RsaPkcs1, RsaPss, EcdsaP256, EcdsaP384 };

struct SignatureAlgorithm {
  // From the content of an OID and the parameters after it. Plain rsaEncryption names no digest and
  // leaves it to the signer's (RFC 3370, 3.2).
  static std::optional<SignatureAlgorithm> from_sig_algorithm(
      support::Bytes id, support::Bytes parameters, std::optional<DigestAlgorithm> signer_digest);

  SignatureScheme scheme;
  DigestAlgorithm digest;
  // Of RsaPss, with the defaults of RFC 8017.
  DigestAlgorithm mask_digest = DigestAlgorithm::Sha1;
  int salt_length = 20;
};

}  // namespace tavorine_sign
