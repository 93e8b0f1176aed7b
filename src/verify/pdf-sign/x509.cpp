/*
 * Copies the fields of a certificate out of its DER form. `X509Certificate::from_der` splits the
 * outer sequence, `read_tbs` goes through the signed part in its fixed order, and `read_extension`
 * picks out the three extensions of interest. Since a reader does not get past a malformed
 * element, checking the last required one vouches for those before it.
 */
#include "verify/pdf-sign/x509.h"

#include "base/support/utf.h"
#include "verify/pdf-sign/der.h"
#include "verify/pdf-sign/oid.h"

namespace tavorine_sign {
namespace {

// TeletexString is tried as UTF-8 first and taken as Latin-1 only if that fails. Other types,
// apart from BMPString, are read as UTF-8 with the malformed parts replaced.
std::string directory_string(const der::Element& string) {
  if (string.tag() == der::kBmpString) {
    return support::utf16_to_utf8(support::utf16be_units(string.content));
  }
  if (string.tag() == der::kTeletexString && !support::is_valid_utf8(string.view())) {
    return support::latin1_to_utf8(string.content);
  }
  return support::utf8_lossy(string.view());
}

void read_extension(const der::Element& extension, X509Certificate& certificate) {
  der::Reader fields(extension);
  const auto id = fields.next();
  fields.next_if(der::kBoolean);  // critical
  // The value is wrapped in an OCTET STRING, whose content is an element of its own. If it is
  // there, `id` is too.
  const auto value = der::first_inside(fields.next());
  if (!value) return;

  const Bytes bytes = value->content;
  if (id->view() == oid::kSubjectKeyIdentifier) {
    certificate.subject_key_identifier = support::to_vector(bytes);
  } else if (id->view() == oid::kKeyUsage && bytes.size() >= 2) {
    // The first byte counts unused bits. Content 07 80 gives 0x8000, and 00 01 80 gives 0x0180.
    certificate.key_usage = bytes[1] << 8 | (bytes.size() > 2 ? bytes[2] : 0);
  } else if (id->view() == oid::kBasicConstraints) {
    // An empty SEQUENCE holds no flag, which means that it is no CA.
    const ByteVector flag = der::content_of(der::first_inside(value));
    certificate.is_ca = !flag.empty() && flag.front() != 0;
  }
}

bool read_tbs(const der::Element& tbs, X509Certificate& certificate) {
  der::Reader fields(tbs);
  // Optional; if it is absent, the reader stays put and the serial number comes next.
  fields.next_context(0);  // version
  certificate.serial_number = der::content_of(fields.next());
  fields.skip();  // signature
  const auto issuer = fields.next();
  der::Reader validity(fields.next());
  const auto subject = fields.next();
  const auto key = fields.next();
  // The last of the required fields: with it, `issuer` and `subject` can be dereferenced below.
  if (!key) return false;

  certificate.tbs_der = support::to_vector(tbs.encoding);
  certificate.spki_der = support::to_vector(key->encoding);
  certificate.issuer = parse_name(issuer->content);
  certificate.subject = parse_name(subject->content);
  // Says only that the two names are equal, not that the certificate was signed with its own key.
  certificate.self_issued = certificate.issuer == certificate.subject;
  certificate.not_before = der::text_of(validity.next());
  certificate.not_after = der::text_of(validity.next());

  fields.next_context(1);  // issuerUniqueID
  fields.next_context(2);  // subjectUniqueID
  // The tag [3] wraps a SEQUENCE, so one layer is taken off before the extensions are read. If it
  // is absent, the loop does not run.
  der::Reader extensions(der::first_inside(fields.next_context(3)));
  while (const auto extension = extensions.next()) read_extension(*extension, certificate);
  return true;
}

}  // namespace

DistinguishedName parse_name(Bytes content) {
  DistinguishedName name;
  der::Reader rdns(content);
  while (const auto rdn = rdns.next()) {
    der::Reader attribute(der::first_inside(rdn));
    const auto type = attribute.next();
    // An RDN that is empty or lacks a value is passed over.
    if (const auto value = attribute.next()) {
      name.push_back({der::content_of(type), directory_string(*value)});
    }
  }
  return name;
}

std::optional<X509Certificate> X509Certificate::from_der(Bytes input) {
  der::Reader fields(der::parse_tlv(input));
  const auto tbs = fields.next();
  const auto algorithm = fields.next();
  const auto bits = fields.next();
  X509Certificate certificate;
  // `bits` is the last of the three, so `tbs` exists whenever it does.
  if (!bits || !read_tbs(*tbs, certificate)) return std::nullopt;

  certificate.raw = support::to_vector(input);
  certificate.signature_algorithm = der::content_of(der::first_inside(algorithm));
  // The first byte of a BIT STRING counts the unused bits.
  if (!bits->content.empty()) certificate.signature = support::to_vector(bits->content.subspan(1));
  return certificate;
}

std::optional<std::string> X509Certificate::subject_common_name() const {
  // If there are several common names, the first in encoded order is returned.
  for (const RdnAttribute& attribute : subject) {
    if (support::as_text(attribute.oid) == oid::kCommonName) return attribute.value;
  }
  return std::nullopt;
}

}  // namespace tavorine_sign
