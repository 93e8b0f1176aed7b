/*
 * Reads a CMS SignedData structure into plain fields: encapsulated content, certificates, and the
 * first signer's attributes, algorithms and signature. The readers move strictly forward, so each
 * field must be taken or skipped in the order of the standard. Certificates come before the
 * signer, who is then matched to one of them by index. Nothing is verified here, and the result is
 * empty only if no signature value can be reached.
 */
#include "verify/pdf-sign/cms.h"

#include "verify/pdf-sign/algorithm.h"
#include "verify/pdf-sign/der.h"
#include "verify/pdf-sign/oid.h"

namespace tavorine_sign {
namespace {

// A signer is named either by a key identifier, under context tag 0, or by issuer and serial
// number. The index refers to `certificates` as passed, so that list must keep its order
// afterwards.
std::optional<size_t> find_signer(std::span<const X509Certificate> certificates,
                                  const der::Element& identifier) {
  // A lone certificate is taken without comparing the identifier, so a result does not prove that
  // the two match.
  if (certificates.size() == 1) return 0;
  const ByteVector key_identifier = der::content_of(identifier);
  der::Reader issuer_and_serial(identifier);
  const DistinguishedName issuer = parse_name(der::content_of(issuer_and_serial.next()));
  const ByteVector serial = der::content_of(issuer_and_serial.next());

  for (size_t i = 0; i < certificates.size(); ++i) {
    const X509Certificate& candidate = certificates[i];
    // Both readings of the identifier were prepared above, and its tag decides which one counts.
    // Serial and issuer must both agree, as a serial number is unique only within one issuer.
    if (identifier.is_context(0)
            ? candidate.subject_key_identifier == key_identifier
            : candidate.serial_number == serial && candidate.issuer == issuer) {
      return i;
    }
  }
  return std::nullopt;
}

void read_signed_attributes(const der::Element& stored, CmsSignedData& cms) {
  cms.signed_attributes = support::to_vector(stored.encoding);
  // The attributes are stored under a context tag, but the signature is computed over them as a
  // SET (RFC 5652, 5.4). Only the tag byte differs, so the length and the content stay as they
  // were.
  cms.signed_attributes->front() = der::kSet;

  der::Reader attributes(stored);
  while (const auto attribute = attributes.next()) {
    der::Reader fields(attribute);
    const auto type = fields.next();
    if (!type) continue;
    der::Reader values(fields.next());
    if (type->view() == oid::kMessageDigest) {
      // Every value of every such attribute is kept, so that verify_byte_range_digest can see and
      // refuse more than one.
      while (const auto value = values.next()) {
        cms.message_digests.push_back(der::content_of(value));
      }
    } else if (type->view() == oid::kSigningTime) {
      // Takes the first value only, and a later signing-time attribute replaces an earlier one.
      cms.signing_time = der::text_of(values.next());
    }
  }
}

// Needs `cms.certificates` to be filled already, for find_signer. Returns false, with `cms`
// untouched, if the signature is missing.
bool read_signer_info(der::Reader fields, CmsSignedData& cms) {
  fields.skip();  // version
  const auto identifier = fields.next();
  const auto digest_algorithm = fields.next();
  // Signed attributes are optional; the algorithm after them is read the same way whether they are
  // there or not.
  const auto attributes = fields.next_context(0);
  der::Reader algorithm(fields.next());
  const auto signature = fields.next();
  // The signature is the last field read, so its presence implies the ones before it, and the
  // identifier can be dereferenced below.
  if (!signature) return false;

  cms.signer_index = find_signer(cms.certificates, *identifier);
  cms.digest_algorithm = digest_algorithm_of(digest_algorithm);
  if (attributes) read_signed_attributes(*attributes, cms);
  if (const auto id = algorithm.next()) {
    cms.signature_algorithm = der::content_of(id);
    // The parameters stay as raw DER, because their meaning depends on the OID;
    // SignatureAlgorithm::from_sig_algorithm parses them for RSA-PSS.
    cms.signature_algorithm_params = support::to_vector(algorithm.rest());
  }
  cms.signature = der::content_of(signature);
  return true;
}

}  // namespace

std::optional<CmsSignedData> CmsSignedData::from_der(Bytes input) {
  der::Reader content_info(der::parse_tlv(input));
  content_info.skip();  // contentType
  der::Reader fields(der::first_inside(content_info.next_context(0)));
  fields.skip();  // version
  fields.skip();  // digestAlgorithms, a mere summary of what the signers say

  CmsSignedData cms;
  der::Reader encapsulated(fields.next());
  encapsulated.skip();  // eContentType
  // A detached signature has no content here, and the field stays empty, unlike one with content
  // of zero length.
  if (const auto content = der::first_inside(encapsulated.next_context(0))) {
    cms.encapsulated_content = der::octets_of(*content);
  }

  der::Reader certificates(fields.next_context(0));
  while (const auto element = certificates.next()) {
    // A certificate that cannot be parsed is left out rather than failing the whole. Indices, and
    // the case of a lone certificate in find_signer, thus count only those that were read.
    if (auto certificate = X509Certificate::from_der(element->encoding)) {
      cms.certificates.push_back(*std::move(certificate));
    }
  }
  // Read only to move past the optional revocation lists, so that the next field is the set of
  // signers.
  fields.next_context(1);  // crls

  // Takes the first signer in the set; any further ones are ignored.
  if (!read_signer_info(der::Reader(der::first_inside(fields.next())), cms)) return std::nullopt;
  return cms;
}

// Empty both when no certificate matched the signer and when the matching one has no common name.
std::optional<std::string> CmsSignedData::signer_common_name() const {
  const X509Certificate* certificate = signer_certificate();
  return certificate ? certificate->subject_common_name() : std::nullopt;
}

}  // namespace tavorine_sign
