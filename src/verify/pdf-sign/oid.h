// Object identifiers, as the content bytes of their encoding.
#pragma once

#include <string_view>

namespace tavorine_sign::oid {

// The first byte holds two numbers as 40 * first + second: 0x2B is 43, so 1.3. The rest follow in
// base 128, with the top bit set on all but the last byte of each, which makes this 1.3.14.3.2.26.
// None of these strings contains a zero byte, at which a view made from a literal would end.
inline constexpr std::string_view kSha1 = "\x2B\x0E\x03\x02\x1A";
// 2.16.840.1.101.3.4.2
inline constexpr std::string_view kSha256 = "\x60\x86\x48\x01\x65\x03\x04\x02\x01";
inline constexpr std::string_view kSha384 = "\x60\x86\x48\x01\x65\x03\x04\x02\x02";
inline constexpr std::string_view kSha512 = "\x60\x86\x48\x01\x65\x03\x04\x02\x03";

// 1.2.840.113549.1.1 (RFC 8017)
inline constexpr std::string_view kRsaEncryption = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x01";
// 0x86 0xF7 0x0D is 6 * 16384 + 119 * 128 + 13 = 113549.
inline constexpr std::string_view kSha1WithRsa = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x05";
inline constexpr std::string_view kMgf1 = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x08";
// Unlike its neighbours with a digest in their name, this one leaves the digest to the parameters.
inline constexpr std::string_view kRsaPss = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x0A";
inline constexpr std::string_view kSha256WithRsa = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x0B";
inline constexpr std::string_view kSha384WithRsa = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x0C";
inline constexpr std::string_view kSha512WithRsa = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x0D";

// 1.2.840.10045.4.3 (RFC 5758)
inline constexpr std::string_view kEcdsaWithSha256 = "\x2A\x86\x48\xCE\x3D\x04\x03\x02";
inline constexpr std::string_view kEcdsaWithSha384 = "\x2A\x86\x48\xCE\x3D\x04\x03\x03";

// 1.2.840.113549.1.9 (RFC 5652)
inline constexpr std::string_view kMessageDigest = "\x2A\x86\x48\x86\xF7\x0D\x01\x09\x04";
inline constexpr std::string_view kSigningTime = "\x2A\x86\x48\x86\xF7\x0D\x01\x09\x05";

// 2.5 (RFC 5280)
inline constexpr std::string_view kCommonName = "\x55\x04\x03";
// Extensions lie under 2.5.29 (0x55 0x1D), name attributes such as the common name under 2.5.4.
inline constexpr std::string_view kSubjectKeyIdentifier = "\x55\x1D\x0E";
inline constexpr std::string_view kKeyUsage = "\x55\x1D\x0F";
inline constexpr std::string_view kBasicConstraints = "\x55\x1D\x13";

}  // namespace tavorine_sign::oid
