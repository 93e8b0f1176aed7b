/*
 * Tests the font rules of the validator by building small PDF files with one deliberate deviation,
 * or none, and searching the findings for a fragment of text. Most tests are tables: a row goes
 * through run for a simple font or run_composite for a Type0 font, which build a file for the
 * row's level, add one page of text in that font and pass the file to expect_finding. Tests that
 * need further objects, such as forms, structure trees or separate CMap streams, assemble the file
 * themselves. Rows that differ only in level or rendering mode mark the border of a rule, so
 * change them in pairs.
 */
#include <fmt/core.h>
#include <gmock/gmock.h>

#include "draw/pdf-interpret/font/testing/sample_fonts.h"
#include "verify/pdf-compliance/check/font/glyph_name.h"
#include "verify/pdf-compliance/testing/font_file.h"

namespace pdf_compliance::check {
namespace {

using enum PdfALevel;
using fixtures::ref;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

// With an empty text, the whole validation must find nothing.
void expect_finding(const ConformingFile& file, std::string_view text) {
  if (text.empty()) {
    EXPECT_THAT(findings(file), IsEmpty());
  } else {
    // One matching finding is enough here. A row may cause others as well, which go unnoticed, so
    // the fragment must be specific enough to tell the intended rule from its neighbours.
    EXPECT_THAT(findings(file), Contains(HasSubstr(std::string(text))));
  }
}

// One row of a table for simple fonts. The program names a sample font, and an empty one leaves
// the font without an embedded program. The entries go to the font dictionary and the descriptor
// text to its FontDescriptor. The views own nothing, so their text must outlive the call of run.
struct SimpleCase {
  PdfALevel level;
  std::string_view program, entries, descriptor, content, finding;
};

void run(std::initializer_list<SimpleCase> cases) {
  for (const SimpleCase& c : cases) {
    // Names the row when an expectation fails, since all rows share the same line of code.
    SCOPED_TRACE(fmt::format("{} {} {} {} {}", level_name(c.level), c.program, c.entries,
                             c.descriptor, c.content));
    // A new file for each row keeps the findings of one row from satisfying or spoiling another.
    ConformingFile file(c.level);
    add_text_page(file, simple_font(file, c.program, c.entries, c.descriptor), c.content);
    expect_finding(file, c.finding);
  }
}

// Like SimpleCase, with one more field for entries of the descendant CIDFont, where /W, /DW and
// /CIDToGIDMap belong, while the plain entries go to the Type0 dictionary.
struct CompositeCase {
  PdfALevel level;
  std::string_view program, entries, cid_font, descriptor, content, finding;
};

void run_composite(std::initializer_list<CompositeCase> cases) {
  for (const CompositeCase& c : cases) {
    SCOPED_TRACE(fmt::format("{} {} {} {} {}", level_name(c.level), c.program, c.entries,
                             c.cid_font, c.content));
    ConformingFile file(c.level);
    add_text_page(file, composite_font(file, c.program, c.entries, c.cid_font, c.descriptor),
                  c.content);
    expect_finding(file, c.finding);
  }
}

TEST(Fonts, OnlyRenderedFontsNeedASoundProgram) {
  // Rendering mode 3 paints nothing, so the second row passes without a program. In the third, Q
  // restores the mode saved by q, and the text is visible again. The empty string of the fourth
  // row shows no code at all.
  run({{A1b, "", "", "", "(A) Tj", "6.3.4: Font F is not embedded @ page 1"},
       {A2b, "", "", "", "3 Tr (A) Tj", ""},
       {A2b, "", "", "", "q 3 Tr Q (A) '", "Font Sample is not embedded (missing"},
       {A2b, "", "", "", "() Tj", ""},
       {A2b, "", "/FontDescriptor null", "", "(A) Tj", "(no FontDescriptor)"},
       {A2b, "", "", "/FontFile2 @(wOFFdata)@", "(A) Tj", "corrupt/null font program"},
       {A2b, "", "", "/FontFile3 @Cff ", "(A) Tj", "/FontFile3 missing required /Subtype"},
       {A2b, "Cff", "/Type /Face", "", "(A) Tj", "/Type is Face, expected Font"},
       {A2b, "Cff", "/Widths null", "", "(A) Tj", "missing /Widths array"}});
}

TEST(Fonts, ComparesTheWidthsOfShownCodes) {
  // The sample glyph for A is 600 wide, so 605 is off by 5 and must be reported. The row with 602
  // is off by 2 and must pass.
  constexpr std::string_view kWide = "/FirstChar 65 /Widths [605]";
  // Code 142 is 0x8E, which MacRomanEncoding maps to eacute, U+00E9. The declared 705 against 700
  // in the program shows that the glyph was looked up through the encoding and not by the bare
  // code.
  constexpr std::string_view kAccent =
      "/Encoding /MacRomanEncoding /FirstChar 142 /LastChar 142 /Widths [705]";
  // Only codes that are visibly shown count: the row with "3 Tr (A) Tj" declares the wrong width
  // for A and still passes. The last row has a /LastChar below its /FirstChar, an empty range that
  // must yield no finding.
  run({{A2b, "Type1", "", "", "( A) Tj", ""},
       {A2b, "Cff", "", "", "[( ) 5 <41>] TJ", ""},
       {A2b, "TrueType", "/FirstChar 65 /Widths [602]", "", "(A) Tj", ""},
       {A2b, "Type1", kWide, "", "(A) Tj", "(A): Type1 charstring width 600 != PDF /Widths[0] 605"},
       {A2b, "Cff", kWide, "", "(A) Tj", "code 65 (Some(\"A\")): CFF width 600"},
       {A1b, "TrueType", kWide, "", "(A) Tj", "6.3.6: Font F code 65 (U+0041): TrueType width 600"},
       {A2b, "Cff", kWide, "", "( ) Tj 3 Tr (A) Tj", ""},
       {A2b, "Type1", kAccent, "", "<8E> Tj", "(eacute): Type1 charstring width 700"},
       {A2b, "TrueType", kAccent, "", "<8E> Tj", "(U+00E9): TrueType width 700"},
       {A2b, "TrueType", "/Encoding << /BaseEncoding /WinAnsiEncoding /Differences [65 /Egrave] >>",
        "", "(A) Tj", "TrueType width 900"},
       {A2b, "Cff", "/FirstChar 0 /LastChar -1", "", "(A) Tj", ""}});
}

TEST(Fonts, FindsMissingGlyphsAndNotdef) {
  // Puts the faulty operator behind a million blanks, so the reference must be found far into the
  // content too. The doubled backslash leaves \0 for the PDF string, an octal escape for code 0.
  const std::string long_content = std::string(1'000'000, ' ') + "(\\0) Tj";
  // The two A4 rows with invisible text differ in the name of the code. Code 1 has none and counts
  // as .notdef, while the digit 0 has a name, which is enough where nothing is painted. A
  // /Differences entry that gives code 0 a name and a glyph clears it as well. The last row
  // compares the .notdef advance of 510 with an absent MissingWidth, taken as 0.
  run({{A1b, "TrueType", "", "", "(0) Tj", "(U+0030): glyph not present"},
       {A1b, "Type1", "/BaseFont /ABCDEF+S", "/CharSet (/A)", "(0) Tj", "renders '/zero'"},
       {A2b, "Cff", "", "", "(\\0) Tj", "6.2.11.8: Content stream contains reference to .notdef"},
       {A2b, "Cff", "", "", long_content, "6.2.11.8: Content stream contains reference"},
       {A4, "Cff", "", "", "3 Tr (\\1) Tj", "6.2.10.9: Text operator references .notdef"},
       {A4, "Cff", "", "", "3 Tr (0) Tj", ""},
       {A2b, "Cff", "/Encoding << /Differences [0 /A] >>", "", "(\\0) Tj", ""},
       {A2b, "TrueType", "", "", "(\\0) Tj", ".notdef (GID 0) advance 510 != MissingWidth/0 0"}});
}

TEST(Fonts, JudgesCharSetByPart) {
  // Six capitals and a plus sign mark the name as that of a subset, to which the /CharSet rules
  // apply.
  constexpr std::string_view kSubset = "/BaseFont /ABCDEF+Sample";
  // A1b demands a /CharSet for a subset and A2b lets it be absent. Once present in A2b it must
  // cover the program: hyphen is reported although the text shows only A. A4 accepts the
  // incomplete list.
  run({{A1b, "Cff", kSubset, "", "(A) Tj", "missing or empty /CharSet"},
       {A1b, "Cff", kSubset, "/CharSet (/A /space)", "(A ) Tj", ""},
       {A1b, "Cff", kSubset, "/CharSet (/A)", "(A ) Tj", "/CharSet missing '/space'"},
       {A2b, "Cff", kSubset, "", "(A) Tj", ""},
       {A2b, "Type1", kSubset, "/CharSet (/A/space)", "(A) Tj", "/CharSet missing '/hyphen'"},
       {A4, "Cff", kSubset, "/CharSet (/A)", "(A) Tj", ""}});
}

TEST(Fonts, RestrictsTrueTypeEncodings) {
  // The rows with /Flags 4 make the font symbolic, which turns the rule round: a nonsymbolic
  // TrueType font needs an /Encoding, a symbolic one must not have it. Names in /Differences are
  // held to the glyph list for TrueType only, so the Cff row with /foo passes.
  run({{A2b, "TrueType", "/Encoding /StandardEncoding", "", "(A) Tj", "has invalid Encoding"},
       {A2b, "TrueType", "/Encoding << >>", "", "(A) Tj", "invalid BaseEncoding '/(none)'"},
       {A2b, "TrueType", "/Encoding null", "", "(A) Tj", "missing required /Encoding"},
       {A2b, "TrueType", "/Encoding << /Differences [1 /foo] >>", "", "(A) Tj",
        "glyph name '/foo'"},
       {A2b, "SymbolTrueType", "/Encoding << /Differences [1 /A] >>", "", "(A) Tj",
        "no (3,1) cmap"},
       {A2b, "Cff", "/Encoding << /Differences [1 /foo] >>", "", "(A) Tj", ""},
       {A2b, "SymbolTrueType", "", "/Flags 4", "(A) Tj", "shall not specify /Encoding"},
       {A1b, "SymbolTrueType", "/Encoding 99 0 R", "/Flags 4", "(A) Tj", ""},
       {A1b, "TrueType", "/Encoding 99 0 R", "/Flags 4", "(A) Tj", "has 2 cmap subtables"}});
  // These names cover the glyph list, uni with eight digits in mixed case, u with six digits, the
  // upper end of the a1 to a202 range, and the list of further names.
  for (const char* name : {"ogonek", "afii10017", "uni20ac20AD", "u10FFFF", "a202", "widetilde"}) {
    EXPECT_TRUE(is_valid_agl_glyph_name(name)) << name;
  }
  // These fall just outside: three digits after uni, seven after u, and numbers on both sides of
  // the a range. The name "wide" is only the beginning of listed names and must not match as part
  // of one.
  for (const char* name : {"", "uni20A", "u1234567", "a0", "a203", "A.sc", "f_f", "wide"}) {
    EXPECT_FALSE(is_valid_agl_glyph_name(name)) << name;
  }
}

TEST(Fonts, TakesCidsThroughCMapCharsetAndGlyphMap) {
  // An embedded CMap with codes of one byte that sends 0x41 to CID 843, so "(A) Tj" shows one CID
  // and not half of a two-byte code.
  constexpr std::string_view kOneByte =
      "/Encoding @(1 begincodespacerange <00> <FF> endcodespacerange "
      "1 begincidchar <41> 843 endcidchar)@";
  // The map holds two bytes for each CID: CID 0 goes to GID 0 and CID 1 to GID 4. The length 4
  // must be given, as the string would otherwise end at its first zero byte.
  const std::string map = "/CIDToGIDMap @(" + std::string("\0\0\0\4", 4) + ")@";
  // Code <0022> is CID 34 under the two-byte identity mapping, hence /W [34 [605]]. The A4 row
  // spells the codes 0x0022 and 0x0000 in octal, so .notdef comes second and must still be found.
  // The three rows with a null /CIDToGIDMap and a TrueType program show that A2b wants the map
  // even for invisible text, and A1b only for visible text.
  run_composite(
      {{A2b, "CidCff", "", "", "", "<0022> Tj", ""},
       {A2b, "CidCff", "", "/W [34 [605]]", "", "<0022> Tj", "CID 34: CFF width 600 != PDF /W"},
       {A2b, "CidCff", "", "/W [0 4294967295 500]", "", "<0022> Tj", "(4294967295) exceeded"},
       {A2b, "CidCff", kOneByte, "", "", "(A) Tj", "CID 843: CFF width 700 != PDF /DW 1000"},
       {A2b, "CidCff", "", "", "", "<0003> Tj", "absent from the embedded font program"},
       {A4, "CidCff", "", "", "", "(\\0\\42\\0\\0) Tj", "references .notdef"},
       {A2b, "TrueType", "", "", "", "<0003> Tj", ""},
       {A2b, "TrueType", "", map, "", "<0001> Tj", "GID 4: TrueType advance 700 != /DW 1000"},
       {A2b, "TrueType", "", "/CIDToGIDMap null", "", "3 Tr <0003> Tj", "missing /CIDToGIDMap"},
       {A1b, "TrueType", "", "/CIDToGIDMap null", "", "3 Tr <0003> Tj", ""},
       {A1b, "TrueType", "", "/CIDToGIDMap null", "", "<0003> Tj", "missing /CIDToGIDMap"},
       {A2b, "TrueType", "", "/CIDToGIDMap /Foo", "", "<0003> Tj", "CIDToGIDMap=Foo"},
       {A2b, "", "", "/FontDescriptor null", "", "<0003> Tj", "(CIDFont) is not embedded"}});
}

TEST(Fonts, JudgesCidSetByPart) {
  constexpr std::string_view kSubset = "/BaseFont /ABCDEF+Sample";
  // In a CIDSet the highest bit of the first byte stands for CID 0. So 0x10 holds CID 3 alone and
  // 0x20 holds CID 2 alone. A1b lets the set be missing for neither visible nor subset reasons of
  // A2b: it requires it, yet ignores gaps for invisible text. A2b accepts its absence, but a set
  // that is present must cover the glyphs of the program, shown or not.
  run_composite(
      {{A1b, "TrueType", "", kSubset, "", "<0003> Tj", "missing required /CIDSet"},
       {A2b, "TrueType", "", kSubset, "", "<0003> Tj", ""},
       {A1b, "TrueType", "", kSubset, "/CIDSet @(\x10)@", "<0003> Tj", ""},
       {A2b, "TrueType", "", kSubset, "/CIDSet @(\x20)@", "3 Tr <0022> Tj", "CIDSet missing CID 3"},
       {A1b, "CidCff", "", kSubset, "/CIDSet @(\x20)@", "3 Tr <0022> Tj", ""},
       {A2b, "CidCff", "", kSubset, "/CIDSet @(\x20)@", "3 Tr <0022> Tj",
        "missing CID 1 (glyph present"},
       {A2b, "CidCff", "", kSubset, "/CIDSet @(\x20)@", "<0022> Tj", "absent from CIDSet"}});
}

TEST(Fonts, PermitsPredefinedCMapsFromPart2On) {
  constexpr std::string_view kJapanese = "/Encoding /90ms-RKSJ-H";
  constexpr std::string_view kJapan1 = "/CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) >>";
  // The CMap passes in A2u only with a CIDFont of the same ordering; without kJapan1 the CIDFont
  // says Identity and the two conflict. The last row maps to 65536, one more than the highest CID,
  // 65535.
  run_composite(
      {{A2u, "CidCff", kJapanese, kJapan1, "", "3 Tr (A) Tj", ""},
       {A1b, "CidCff", kJapanese, kJapan1, "", "3 Tr (A) Tj",
        "CMap 90ms-RKSJ-H that must be embedded"},
       {A2b, "CidCff", kJapanese, "", "", "3 Tr (A) Tj", "CMap='Japan1', CIDFont='Identity'"},
       {A2b, "CidCff", "/Encoding /Adobe-Japan1-UCS2", kJapan1, "", "3 Tr (A) Tj",
        "must be embedded"},
       {A2b, "CidCff", "/Encoding @(<01> 65536)@", "", "", "3 Tr (A) Tj",
        "CMap CID value (65536)"}});
}

TEST(Fonts, ChecksEmbeddedCMaps) {
  const struct {
    std::string_view entries, finding;
  } cases[] = {
      {"/WMode 1 /UseCMap /UniGB-UCS2-H", ""},
      {"/WMode 0", "dict=0 stream=1"},
      {"/UseCMap /Custom", "non-standard CMap /Custom"},
      {"/CIDSystemInfo << /Registry (adobe) >>", "Registry (Adobe) != CMap Registry (adobe)"},
      {"/CIDSystemInfo << /Supplement -1 >>", "CIDFont Supplement (0) > CMap Supplement (-1)"}};
  for (const auto& c : cases) {
    ConformingFile file(A2b);
    // The stream itself sets /WMode 1, so the dictionary entry of the first case agrees with it
    // and that of the second does not. Code 0x41 goes to CID 34, which the sample program has.
    const int cmap = file.add_stream(c.entries,
                                     "/WMode 1 def 1 begincodespacerange <00> <FF> "
                                     "endcodespacerange 1 begincidchar <41> 34 endcidchar");
    add_text_page(file, composite_font(file, "CidCff", "/Encoding " + ref(cmap)), "(A) Tj");
    expect_finding(file, c.finding);
  }
}

TEST(Fonts, RequiresToUnicodeWhereNothingElseTellsTheText) {
  // The name f_i is not in the glyph list, so code 1 tells no text by itself. Code 65 keeps its
  // usual name, and showing it alone needs no /ToUnicode.
  constexpr std::string_view kLigature = "/Encoding << /Differences [1 /f_i] >>";
  run({{A2u, "Cff", kLigature, "", "(A) Tj", ""},
       {A2u, "Cff", kLigature, "", "(\\1) Tj", "missing /ToUnicode CMap (§6.2.11.7.2)"},
       {A2b, "Cff", kLigature, "", "(\\1) Tj", ""},
       {A1a, "SymbolTrueType", "/Encoding 99 0 R", "/Flags 4", "(A) Tj", "6.3.8: Font F missing"}});
  // The same gap is an error in A2a and only a warning in A4, and an empty CMap does not count as
  // covering the CID.
  run_composite({{A2a, "CidCff", "", "", "", "<0022> Tj", "missing /ToUnicode"},
                 {A4, "CidCff", "/ToUnicode @()@", "", "", "<0022> Tj",
                  "warning 6.2.10.9: Type0 font CID 0x0022 not covered"}});
}

TEST(Fonts, JudgesToUnicodeValues) {
  const struct {
    PdfALevel level;
    std::string_view map, finding;
  } cases[] = {
      {A2u, "2 beginbfchar\r<41> <D83DDE00>\r<20> <FFFF>\rendbfchar", ""},
      {A2u, "2 beginbfchar <41> <0041> <42> <FEFF> endbfchar", "forbidden U+FEFF"},
      {A2b, "1 beginbfchar <41> <0000> endbfchar", ""},
      {A4, "1 beginbfrange\n<00> <FF> <FFF0>\nendbfrange", "forbidden U+FFFE"},
      {A2u, "1 beginbfrange <41> <42> [<0041> <0000>] endbfrange", "forbidden U+0000"},
      {A2u, "1 beginbfrange <41> <42> [<FEFE> <0042>] endbfrange", ""},
      {A2a, "1 beginbfrange <40> <42> <E000> endbfrange", "maps to PUA U+E001"},
      {A2a, "1 beginbfchar <42> <E000> endbfchar", ""},
      {A4, "1 beginbfchar <41> <000B> endbfchar", "warning 6.2.10.9: Font F ToUnicode maps to"},
      {A4, "1 beginbfchar <41> <0041> endbfchar", "warning 6.2.10.7: Font F code 32 (U+0020)"}};
  for (const auto& c : cases) {
    // The formatted string is a temporary to which the row holds a view. It lives until the end of
    // this statement, so run must finish within it.
    run({{c.level, "TrueType", fmt::format("/ToUnicode @({})@", c.map), "", "(A) Tj", c.finding}});
  }

  // No font refers to this CMap stream, yet its mapping to U+0000 must be reported, in a tiny file
  // as well as in one with 20,001 further objects.
  for (const size_t objects : {0, 20'001}) {
    ConformingFile file(A2u);
    file.add_page("");
    file.add_stream("", "1 beginbfchar <01> <0000> endbfchar");
    for (size_t i = 0; i < objects; ++i) file.add("1");
    expect_finding(file, "(via UseCMap chain) contains forbidden mapping to U+0000");
  }
}

TEST(Fonts, ActualTextExcusesPrivateUse) {
  // Marked content must be matched in pairs: in the first row EMC closes only the inner /P, so the
  // text is still inside the span with /ActualText. In the second the span has ended before the
  // text.
  const struct {
    std::string_view content, finding;
  } cases[] = {{"/Span << /ActualText (x) >> BDC /P BMC EMC (A) Tj EMC", ""},
               {"/Span << /ActualText (x) >> BDC EMC (A) Tj", "PUA"},
               {"/P << /MCID 1 >> BDC (A) Tj EMC", ""},
               {"/P << /MCID 2 >> BDC (A) Tj EMC", "PUA"}};
  for (const auto& c : cases) {
    ConformingFile file(A2a);
    const int page = add_text_page(
        file, simple_font(file, "Cff", "/ToUnicode @(beginbfchar <41> <E000>)@"), c.content);
    // MCID 1 lies in a Span whose parent has the /ActualText, so the replacement text must be
    // found through the ancestors. MCID 2 hangs directly from the P element, which has none.
    file.catalog_entries += fmt::format(
        " /StructTreeRoot << /Type /StructTreeRoot /K << /S /P /Pg {} "
        "/K [2 << /S /Span /ActualText (x) /K << /S /Span /K [1] >> >>] >> >>",
        ref(page));
    expect_finding(file, c.finding);
  }
}

TEST(Fonts, FollowsTextIntoForms) {
  const auto with_form = [](std::string_view content, std::string_view form_content) {
    ConformingFile file(A2b);
    const std::string sound = simple_font(file, "Cff");
    const std::string wide = simple_font(file, "Cff", "/FirstChar 65 /Widths [605]");
    // The form's own /F is the sound font, while the page's /F is the wide one, so the findings
    // tell which was used. The next free number becomes that of the form itself, which makes its
    // /X a call to itself. Both fonts must therefore be added before this point.
    const int form = file.add_stream(
        fmt::format("/Subtype /Form /BBox [0 0 9 9] /Resources << /Font << /F {} >> "
                    "/XObject << /X {} >> >>",
                    sound, ref(file.next_number())),
        form_content);
    add_text_page(file, wide, content, "/XObject << /X " + ref(form) + " >>");
    return findings(file);
  };
  // The first form selects its own font and then paints itself, and the check must still come to
  // an end. The second has no Tf and takes the wide font from the page. The third also takes over
  // rendering mode 3, so its width is not compared. ElementsAre demands exactly one finding.
  EXPECT_THAT(with_form("/X Do", "BT /F 9 Tf (A) Tj ET /X Do"), IsEmpty());
  EXPECT_THAT(with_form("/X Do", "BT (A) Tj ET"), ElementsAre(HasSubstr("CFF width 600")));
  EXPECT_THAT(with_form("3 Tr /X Do", "BT (A) Tj ET"), IsEmpty());
  EXPECT_THAT(with_form("/X Do", "BT /F 9 Tf <00> Tj ET"), ElementsAre(HasSubstr("Form XObject")));
}

TEST(Fonts, ChecksType3Glyphs) {
  const auto font = [](std::string_view glyph) {
    return fmt::format(
        "/Subtype /Type3 /Encoding << /Differences [65 /A] >> "
        "/CharProcs << /A @({})@ >>",
        glyph);
  };
  // The index in /Widths[33] is 65 - 32, as the widths start at code 32. The strings returned by
  // font are temporaries that last until run returns.
  run({{A2u, "", font("600 0 d0 /DeviceRGB cs"), "", "(A) Tj", ""},
       {A2b, "", font("500 0 0 0 9 9 d1"), "", "(A) Tj", "d0/d1 width 500 != /Widths[33] 600"},
       {A2b, "", font("600 0 d0 /F 9 Tf"), "", "(A) Tj",
        "resource /F used via 'Tf' not declared"}});
}

TEST(Fonts, SurvivesTruncatedProgramsAndBareOperators) {
  std::string content = "(A ) Tj <0022> Tj";
  // Adds operators without operands, which must neither crash the reader nor make it too slow.
  for (int i = 0; i < 100'000; ++i) content += " TJ";
  for (const std::string_view name : {"Type1", "Cff", "CidCff", "WrappedCff", "TrueType"}) {
    const std::string& program = pdf_interpret::font::sample_font(name);
    ConformingFile file(A2b);
    // Cuts each program at 1, 14, 27 and so on bytes, so the end falls in many different tables.
    // All formats go under /FontFile2, whatever they are, as both a simple and a composite font.
    // Only the first page carries the long content, to keep the test quick.
    for (size_t size = 1; size < program.size(); size += 13) {
      const std::string entry = "/FontFile2 " + ref(file.add_stream("", program.substr(0, size)));
      add_text_page(file, simple_font(file, "", "", entry), size == 1 ? content : "(A ) Tj");
      add_text_page(file, composite_font(file, "", "", "", entry), "<00030022> Tj");
    }
    EXPECT_NO_THROW(findings(file)) << name;
  }
}

}  // namespace
}  // namespace pdf_compliance::check
