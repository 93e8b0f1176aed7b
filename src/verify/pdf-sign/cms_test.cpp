/*
 * Exercises the DER reader, the name parser and the CMS parser. The first three tests use bytes
 * written out by hand. The last has the openssl command sign a message with a fresh key, checks
 * what is parsed from the result, then cuts and damages it.
 */
#include "verify/pdf-sign/cms.h"

#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "verify/pdf-sign/der.h"

namespace tavorine_sign {
namespace {

using fixtures::from_hex;
using support::as_bytes;

TEST(Der, ReadsLengthsOfEveryForm) {
  // An empty size means that the parse must fail. In 30 80 04 02 00 00 00 00 the first two zeros
  // are the inner string's content and the last two end the outer element, so its content is 4
  // bytes.
  const struct {
    std::string_view encoding;
    std::optional<size_t> content_size;
  } cases[] = {{"04 81 01 AA", 1},
               {"1F 81 01 01 AA FF", 1},
               {"30 80 04 02 00 00 00 00", 4},
               {"04 80 00 00", {}},
               {"30 80 04 00", {}},
               {"04 85 0000000000", {}},
               {"04 84 FFFFFFFF", {}},
               {"1F 81", {}},
               {"", {}}};
  for (const auto& c : cases) {
    const std::string bytes = from_hex(c.encoding);
    const auto element = der::parse_tlv(as_bytes(bytes));
    EXPECT_EQ(element ? std::optional(element->content.size()) : std::nullopt, c.content_size)
        << c.encoding;
  }
}

TEST(Der, BoundsTheNestingOfIndefiniteLengths) {
  // 32 levels are the most that may pass; 100,000 shows that the recursion stops at the limit and
  // not at the end of the stack.
  for (const size_t depth : {32, 33, 100'000}) {
    std::string nested;
    for (size_t i = 0; i < depth; ++i) nested += "\x30\x80";
    nested.append(2 * depth, '\0');
    EXPECT_EQ(der::parse_tlv(as_bytes(nested)).has_value(), depth == 32);
  }
}

TEST(X509, DecodesTheStringTypesOfNames) {
  // The empty set 3100 adds nothing. E9 becomes é as a TeletexString, but U+FFFD as a UTF8String,
  // where it is malformed.
  const std::string rdns = from_hex(
      "310B 3009 0603550403 1E02 0141   3100   310A 3008 0603550403 1401 E9"
      "310A 3008 0603550403 0C01 E9");
  std::string values;
  for (const RdnAttribute& attribute : parse_name(as_bytes(rdns))) values += attribute.value;
  EXPECT_EQ(values, "Łé\uFFFD");
}

TEST(Cms, ReadsAStreamedSignatureAndSurvivesDamageToIt) {
  const fixtures::Workspace work;
  work.write("message", "Signed words");
  work.run(
      "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=Ada"
      " -addext keyUsage=digitalSignature -keyout key -out cert 2>&1");
  const ByteVector whole =
      support::to_vector(work.run("openssl cms -sign -binary -stream -nodetach -in message -signer "
                                  "cert -inkey key -outform DER"));

  const auto cms = CmsSignedData::from_der(whole).value();
  EXPECT_EQ(cms.encapsulated_content, support::to_vector("Signed words"));
  EXPECT_EQ(cms.signer_common_name(), "Ada");
  EXPECT_TRUE(cms.signing_time.value().ends_with('Z'));
  const X509Certificate& certificate = cms.certificates.at(0);
  EXPECT_TRUE(certificate.is_ca && certificate.self_issued);
  EXPECT_EQ(certificate.key_usage, 0x8000);

  for (size_t i = 0; i < whole.size(); ++i) {
    EXPECT_FALSE(CmsSignedData::from_der(support::to_vector(Bytes(whole).first(i))));
    // Some damaged copies may still parse, so the result is ignored: the call just has to return.
    for (const uint8_t byte : {0x00, 0x80, 0xFF}) {
      ByteVector damaged = whole;
      damaged[i] = byte;
      CmsSignedData::from_der(damaged);
    }
  }
}

}  // namespace
}  // namespace tavorine_sign
