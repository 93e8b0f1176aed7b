/*
 * Turns the entries of a signature dictionary into typed values, reading them anew at each call.
 * What cannot be read comes back as null.
 */
#include "verify/pdf-sign/sig_dict.h"

#include <algorithm>

#include "model/pdf-syntax/object/text_string.h"

namespace tavorine_sign {

std::optional<ByteRange> SigDict::byte_range() const {
  const auto numbers = dict_.get<std::array<int64_t, 4>>("ByteRange");
  // Must come before the casts, which would turn -1 into 2^64 - 1. Whether the range fits the file
  // is not looked at here.
  if (!numbers || std::ranges::min(*numbers) < 0) return std::nullopt;
  const auto at = [&](size_t index) { return static_cast<uint64_t>((*numbers)[index]); };
  return ByteRange{at(0), at(1), at(2), at(3)};
}

std::optional<SubFilter> SigDict::sub_filter() const {
  // A missing name and an unknown one both end as null, which `judge` reports as unsupported.
  const auto name = dict_.get<pdf_syntax::Name>("SubFilter");
  if (name == "adbe.pkcs7.detached") return SubFilter::AdbePkcs7Detached;
  if (name == "adbe.pkcs7.sha1") return SubFilter::AdbePkcs7Sha1;
  if (name == "adbe.x509.rsa_sha1") return SubFilter::AdbeX509RsaSha1;
  if (name == "ETSI.CAdES.detached") return SubFilter::EtsiCadesDetached;
  if (name == "ETSI.RFC3161") return SubFilter::EtsiRfc3161;
  return std::nullopt;
}

std::optional<std::string> SigDict::signer_name() const { return text_entry(dict_, "Name"); }

std::optional<std::string> SigDict::signing_time() const { return text_entry(dict_, "M"); }

std::optional<pdf_syntax::String> SigDict::contents_raw() const {
  return dict_.get<pdf_syntax::String>("Contents");
}

}  // namespace tavorine_sign
