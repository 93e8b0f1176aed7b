/*
 * Gives a verdict on each signature field of a document. `validate` reads the dictionary and its
 * CMS data, `judge` compares the signed range with the file, and `judge_signer` then checks the
 * key's signature on the attributes. The first check that fails decides the status and the reason.
 * Fields that share a dictionary share the verdict, but each gets a result under its own name.
 */
#include "verify/pdf-sign/validate.h"

#include <map>

#include "verify/pdf-sign/byte_range.h"
#include "verify/pdf-sign/crypto.h"
#include "verify/pdf-sign/fields.h"

namespace tavorine_sign {
namespace {

ValidationResult invalid(std::string reason) {
  return {ValidationStatus::Invalid, std::move(reason)};
}

ValidationResult unknown(std::string reason) {
  return {ValidationStatus::Unknown, std::move(reason)};
}

bool is_supported(std::optional<SubFilter> sub_filter) {
  return sub_filter == SubFilter::AdbePkcs7Detached || sub_filter == SubFilter::AdbePkcs7Sha1 ||
         sub_filter == SubFilter::EtsiCadesDetached;
}

// Damage or absence of the signature or of all certificates is invalid, while data that merely
// leaves the question open is unknown. The attributes must be checked before
// `verify_cms_signature`, which dereferences them.
ValidationResult judge_signer(const CmsSignedData& cms) {
  if (cms.signature.empty()) return invalid("CMS signature structurally invalid");
  if (cms.certificates.empty()) return invalid("no certificates in CMS");
  if (!cms.signed_attributes) return unknown("no signed attributes for verification");
  const X509Certificate* certificate = cms.signer_certificate();
  if (!certificate) return unknown("signer certificate not found");

  const auto verified = verify_cms_signature(cms, certificate->spki_der);
  // An error means that no answer was reached; false, below, means that the answer is no.
  if (!verified) return unknown("crypto verification error: " + verified.error());
  if (!*verified) return invalid("cryptographic signature verification failed");
  return {ValidationStatus::Valid};
}

ValidationResult judge(SignedFile& file, const ByteRange& range,
                       std::optional<SubFilter> sub_filter, Bytes contents,
                       const std::optional<CmsSignedData>& cms) {
  // This also refuses a null filter, so it can be dereferenced further down.
  if (!is_supported(sub_filter)) return unknown("unsupported SubFilter");
  if (const auto sound = file.check_byte_range(range, contents); !sound) {
    return invalid(sound.error());
  }
  if (!cms) return invalid("cannot parse CMS SignedData");
  if (!cms->digest_algorithm) return unknown("unknown digest algorithm");
  const auto matches = file.verify_byte_range_digest(range, *sub_filter, *cms);
  if (!matches) return invalid(matches.error());
  if (!*matches) return invalid("byte range digest mismatch — document modified");

  // The digest ties the file to the CMS data, and the signature ties the attributes to the key.
  // Neither is enough alone.
  ValidationResult result = judge_signer(*cms);
  // Only a valid result is lowered to unknown; any other keeps its own reason.
  if (result.status == ValidationStatus::Valid && !file.ends_with(range)) {
    return unknown("document has changes after the signed revision");
  }
  return result;
}

ValidationResult validate(SignedFile& file, const SigDict& signature) {
  const auto sub_filter = signature.sub_filter();
  const auto range = signature.byte_range();
  // Stands if there is no usable range; signer and signing time then stay empty.
  ValidationResult result = invalid("missing /ByteRange");
  if (range) {
    const auto contents = signature.contents_raw().value_or(pdf_syntax::String());
    const auto cms = CmsSignedData::from_der(contents.bytes());
    result = judge(file, *range, sub_filter, contents.bytes(), cms);
    // Set whatever the verdict, so an invalid result can name a signer too.
    if (cms) result.signer = cms->signer_common_name();
    result.signing_time = signature.signing_time();
  }
  result.sub_filter = sub_filter;
  return result;
}

}  // namespace

std::vector<ValidationResult> validate_signatures(const pdf_syntax::Pdf& pdf) {
  SignedFile file(pdf.data().bytes());
  // By the place of the dictionary's text, so that fields which share one have it judged once.
  std::map<const uint8_t*, ValidationResult> judged;
  std::vector<ValidationResult> results;
  for (const SignatureInfo& field : signature_fields(pdf)) {
    // The address is a usable key because `pdf`, which holds the text, outlives the map.
    const auto [entry, is_new] = judged.try_emplace(field.sig_dict.dict().raw_text().data());
    if (is_new) entry->second = validate(file, field.sig_dict);
    // The name goes on the copy, so the stored verdict stays free of any one field's name.
    results.emplace_back(entry->second).field_name = field.name;
  }
  return results;
}

}  // namespace tavorine_sign
