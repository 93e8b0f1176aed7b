/*
 * Builds small files whose structure trees, role maps, language tags or MarkInfo entries are sound
 * or broken, and compares the findings with an expected verdict. The test of tags in content runs
 * a single check, the others judge the whole file. An empty expectation stands for a file without
 * findings.
 */
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance::check {
namespace {

using enum PdfALevel;

// The element is the second kid of Sect, after the marked-content number 3, so the walk has to get
// past a kid that is no dictionary. In "/A /B /B /C /C /B" the type A is not on the circle itself,
// which runs from B to C and back. The row with "/A /A" holds a circle too, but its element P does
// not use it.
TEST(LogicalStructure, ElementsAreJudgedWhereverTheyStandAmongTheKids) {
  const struct {
    PdfALevel level;
    std::string element, roles, expected;
  } cases[] = {
      {A2a, "/S /Chart", "/Chart /Graphic /Graphic /Div", ""},
      {A1a, "/S /Chart", "", "6.8.3.4: Structure element type 'Chart' has no role mapping"},
      {A2a, "/S /Chart", "/Chart /Graphic", "'Chart' maps to 'Graphic' which is not a standard"},
      {A2a, "/S /A", "/A /B /B /C /C /B", "6.7.3.4: RoleMap contains a circular mapping"},
      {A2a, "/S /P", "/A /A", ""},
      {A2a, "/S /TD", "", "warning 6.7.2.2: TD must be child of TR, found under Sect"},
      {A2a, "/S /Figure", "", "warning 6.8.4: Figure structure element missing"},
      {A2a, "/S /P /Lang (en_US)", "", "6.7.4: Structure element /Lang value 'en_US'"},
      {A2a, "/S /P /ActualText <FEFFE000>", "", ""},
      {A4, "/S /P /ActualText <FEFF0041F8FF>", "", "StructElem /ActualText contains Private Use"},
  };
  for (const auto& [level, element, roles, expected] : cases) {
    SCOPED_TRACE(element + roles);
    ConformingFile file(level);
    file.add_page("");
    file.catalog_entries +=
        fmt::format("/StructTreeRoot << /K << /S /Sect /K [3 << {} >>] >> /RoleMap << {} >> >>",
                    element, roles);
    expect_verdict(findings(file), expected);
  }
}

TEST(LogicalStructure, LanguageTagsInContentAreDecodedAndJudged) {
  const auto judge = [](const std::string& tag) {
    ConformingFile file(A2a);
    file.add_page("/Span << /Lang (" + tag + ") >> BDC EMC");
    return findings(check_lang_values, file);
  };
  // The last tag is written in octal escapes: FE FF 00 65 00 6E, which is "en" in UTF-16BE.
  for (const std::string tag :
       {"", "en", "x-klingon", "zh-yue", "de-CH-1996", R"(\376\377\0e\0n)"}) {
    expect_verdict(judge(tag), "");
  }
  // In turn: digits in the first subtag, an empty subtag at the end, one in the middle, an
  // underscore, and nine letters where eight are the limit.
  for (const std::string tag : {"12-BE", "en-", "en--US", "en_US", "ninechars"}) {
    expect_verdict(judge(tag), "BDC /Lang value '" + tag + "'");
  }
}

TEST(LogicalStructure, IsRequiredAndDeclaredAtLevelA) {
  const std::pair<std::string, std::string> cases[] = {
      {"/MarkInfo << >>", "6.7.2.2: MarkInfo /Marked is not set to true"},
      {"/MarkInfo null", "6.7.2.2: MarkInfo dictionary is absent"},
  };
  for (const auto& [entries, expected] : cases) {
    ConformingFile file(A2a);
    file.add_page("");
    file.catalog_entries += entries;
    expect_verdict(findings(file), expected);
  }
}

}  // namespace
}  // namespace pdf_compliance::check
