/*
 * Pins how ToUnicode maps are read and rewritten. Small maps written as strings go through
 * extract_tounicode_codes, and the codes then go on to build_stub_cmap, whose output
 * is_safe_stub_cmap must accept. Malformed maps must fail with a fixed reason instead.
 */
#include "edit/pdf-redact/tounicode.h"

#include <gmock/gmock.h>

namespace pdf_redact::tounicode {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

const std::string kSpace = "1 begincodespacerange <0000> <FFFF> endcodespacerange\n";

TEST(ToUnicode, TheStubKeepsTheCodesButNotTheirOrder) {
  // <A B C> reads as ABC0: blanks are skipped and the odd digit is padded with zero. The range
  // 0001 to 0064 has 100 codes and repeats 0009, so 101 distinct codes remain, a block of 100 and
  // a block of one.
  const std::string map = kSpace +
                          "beginbfchar % note\n<A B C> <0041> <0009> <0042> endbfchar1 "
                          "beginbfrange <0001> <0064> [<0042> [<0043>]] endbfrange";
  const std::string stub =
      build_stub_cmap(extract_tounicode_codes(map, FontKind::Composite, "F").value());
  EXPECT_EQ(stub.find("1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n"
                      "100 beginbfchar\n<0001> <FFFD>\n<0002> <FFFD>\n"),
            184U);
  EXPECT_THAT(stub, HasSubstr("endbfchar\n1 beginbfchar\n<ABC0> <FFFD>\nendbfchar\nendcmap\n"));
  EXPECT_TRUE(is_safe_stub_cmap(stub));

  for (const std::string& other :
       {map, kSpace, stub + "/Other usecmap", stub + "beginbfchar <01> <0041> endbfchar",
        stub + "beginbfchar <01> <0000FFFD> endbfchar", stub + "beginbfchar <01> <FFFD>"}) {
    EXPECT_FALSE(is_safe_stub_cmap(other));
  }
}

TEST(ToUnicode, ASimpleFontHasCodesOfOneByteInAnyCodeSpace) {
  const std::string map = kSpace + "beginbfchar <41> <0041> endbfchar";
  EXPECT_THAT(build_stub_cmap(extract_tounicode_codes(map, FontKind::Simple, "F").value()),
              HasSubstr("<41> <FFFD>"));
  EXPECT_FALSE(extract_tounicode_codes(map, FontKind::Composite, "F"));
}

TEST(ToUnicode, RefusesWhatItDoesNotUnderstand) {
  // The cap counts codes as listed, repeats included: the same 65,536 codes 16 times over make
  // 1,048,576, which still passes. One code more, in the cases below, is refused.
  std::string too_many = kSpace + "beginbfrange";
  for (int i = 0; i < 16; ++i) too_many += " <0000> <FFFF> <00>";
  EXPECT_TRUE(extract_tounicode_codes(too_many + " endbfrange", FontKind::Composite, "F"));

  // Errors of syntax are found before a missing code space, so the first cases declare none. The
  // last range ends at the largest 32-bit value, where a counter that steps past the end would
  // wrap to zero.
  const std::pair<std::string, std::string> cases[] = {
      {"beginbfchar 1", "expected hex string"},
      {"beginbfchar <4G>", "non-hex char"},
      {"begincodespacerange <00>", "missing codespace hi value"},
      {"begincodespacerange <00> <FFFF>",
       "codespace range with mismatched or out-of-bounds byte length"},
      {"beginbfchar % to the end", "unterminated bfchar block"},
      {"beginbfchar <0000000001> <41>", "bfchar source has unsupported byte length"},
      {"beginbfrange <02> <01> <41>", "bfrange srcHi < srcLo"},
      {"beginbfrange <00000000> <00010000> <41>",
       "bfrange span exceeds safety cap (refused as malformed/adversarial)"},
      {too_many + " <0000> <0000> <00>",
       "cumulative extracted-code count exceeds safety cap (refused as malformed/adversarial)"},
      {"/Other usecmap", "no codespacerange declared"},
      {kSpace + "/Other usecmap", "no bfchar/bfrange entries extracted"},
      {kSpace + "beginbfrange <FFFFFFFE> <FFFFFFFF> <41> endbfrange",
       "code byte-length does not match any codespacerange"},
  };
  for (const auto& [map, reason] : cases) {
    EXPECT_THAT(extract_tounicode_codes(map, FontKind::Composite, "F").error().message(),
                EndsWith("(" + reason + ")"));
  }
}

}  // namespace
}  // namespace pdf_redact::tounicode
