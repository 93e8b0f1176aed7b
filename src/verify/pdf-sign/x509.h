// Certificates (RFC 5280), read but not judged.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/support/bytes.h"

namespace tavorine_sign {

using support::Bytes;
using support::ByteVector;

struct RdnAttribute {
  ByteVector oid;
  std::string value;

  friend bool operator==(const RdnAttribute&, const RdnAttribute&) = default;
};

using DistinguishedName = std::vector<RdnAttribute>;

// From the content of a Name. An RDN of several attributes gives its first.
DistinguishedName parse_name(Bytes content);

struct X509Certificate {
  static std::optional<X509Certificate> from_der(Bytes input);

  std::optional<std::string> subject_common_name() const;

  // These three are whole elements, with their headers.
  ByteVector raw;
  ByteVector tbs_der;
  ByteVector spki_der;

  ByteVector serial_number;
  DistinguishedName issuer;
  DistinguishedName subject;
  bool self_issued = false;
  // As written.
  std::optional<std::string> not_before;
  std::optional<std::string> not_after;
  ByteVector signature_algorithm;
  ByteVector signature;

  std::optional<ByteVector> subject_key_identifier;
  // digitalSignature is the highest bit.
  std::optional<uint16_t> key_usage;
  bool is_ca = false;
};

}  // namespace tavorine_sign
