#pragma once

#include "base/support/digest.h"
#include "verify/pdf-sign/x509.h"

namespace tavorine_sign {

// What validation needs of a SignedData (RFC 5652) and of its first signer. It borrows nothing.
struct CmsSignedData {
  // From a ContentInfo. Padding after it is ignored.
  static std::optional<CmsSignedData> from_der(Bytes input);

  // The one that the signer names, or the only one. Otherwise null.
  const X509Certificate* signer_certificate() const {
    return signer_index ? &certificates[*signer_index] : nullptr;
  }
  std::optional<std::string> signer_common_name() const;

  // Without those that cannot be read.
  std::vector<X509Certificate> certificates;
  std::optional<size_t> signer_index;
  std::optional<ByteVector> encapsulated_content;

  // None unless it is SHA-1, SHA-256, SHA-384 or SHA-512.
  std::optional<support::DigestAlgorithm> digest_algorithm;
  // The message that was signed: the attributes as they are stored, but tagged as a SET.
  std::optional<ByteVector> signed_attributes;
  // Every value of every messageDigest attribute. A sound signature has one.
  std::vector<ByteVector> message_digests;
  std::optional<std::string> signing_time;
  // The content of the OID, and the elements after it.
  ByteVector signature_algorithm;
  ByteVector signature_algorithm_params;
  ByteVector signature;
};

}  // namespace tavorine_sign
