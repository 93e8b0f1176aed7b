/*
 * Builds small documents that hide a fault behind forms, patterns, soft masks, appearances and
 * Type 3 glyphs, and checks whether the fault is reported. Nested content is made from the inside
 * out: `add_form` stores a form and returns its reference, which goes into the resources of the
 * next painter until a page paints the outermost one. Most tests then search the texts of a whole
 * validation. One runs a single check instead, and one opens a `Context` itself to count the
 * visits of the walk.
 */
#include "verify/pdf-compliance/check/usage/painted.h"

#include "model/pdf-syntax/testing/open.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/testing/font_file.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance::check {
namespace {

using fixtures::ref;
using Intent = ConformingFile::Intent;
using testing::ElementsAre;
using testing::HasSubstr;
using enum PdfALevel;

// Has no /Resources on purpose: `add_form` appends them, while the test of a form without
// resources uses these entries as they are.
constexpr std::string_view kForm = "/Type /XObject /Subtype /Form /BBox [0 0 9 9] ";

// Empty `resources` still give the form a /Resources dictionary of its own.
std::string add_form(ConformingFile& file, std::string_view content, std::string_view resources) {
  return ref(file.add_stream(fmt::format("{} /Resources << {} >>", kForm, resources), content));
}

// The negative cases list a form in the resources but never call for it: "(/B Do) Tj" is a string
// that merely looks like an operator, and in "/A ? /B @" without content nothing is painted. "/#42
// Do" does paint /B, because #42 is the escaped letter B.
TEST(Painted, FormsAreFoundWhateverPaintsThem) {
  // "@" stands for a form that paints in DeviceRGB, which the output intent does not cover.
  const struct {
    // The first two belong to the page's content and its resources, while `entries` go straight
    // into the page dictionary, which is how the annotation case gets its appearance.
    std::string_view content, resources, entries;
    bool is_painted;
  } cases[] = {
      {"(/B Do) Tj", "/XObject << /B @ >>", "", false},
      {"/#42 Do", "/XObject << /B @ >>", "", true},
      {"/A Do", "/XObject << /A ? /B @ >>", "", true},
      {"/C Do", "/XObject << /C ? /B @ >>", "", true},
      {"", "/XObject << /A ? /B @ >>", "", false},
      {"", "", "/Annots [<< /Subtype /Link /F 4 /AP << /N ? >> >>]", true},
      {"/Pattern cs /P scn", "/Pattern << /P ? >>", "", true},
      {"/G gs", "/ExtGState << /G << /SMask << /S /Alpha /G ? >> >> >>", "", true},
      {"BT /F 9 Tf (a) Tj ET",
       "/Font << /F << /Type /Font /Subtype /Type3 /Encoding << /Differences [97 /x] >> "
       "/CharProcs << /x ? >> >> >>",
       "", true},
  };
  for (const auto& [content, resources, entries, is_painted] : cases) {
    SCOPED_TRACE(fmt::format("{} {} {}", content, resources, entries));
    ConformingFile file(A2b, Intent::Cmyk);
    const std::string rgb = add_form(file, "1 0 0 rg", "");
    const std::string painter = add_form(file, "/X Do", "/XObject << /X " + rgb + " >>");
    // "?" stands for a form that paints the "@" form as its /X. With "/A Do" and "/A ?" the colour
    // is therefore set two forms below the page, and it is found although /B, a direct reference
    // to the same form, is not painted.
    const auto fill_in = [&](std::string_view text) {
      std::string filled;
      for (const char c : text) filled += c == '@' ? rgb : c == '?' ? painter : std::string(1, c);
      return filled;
    };
    file.add_page(content, fill_in(resources), fill_in(entries));
    // `Value` turns the match into a bool, so one line expects the finding in some cases and its
    // absence in others. Further findings on the same file do not matter.
    EXPECT_EQ(testing::Value(findings(file), testing::Contains(HasSubstr("DeviceRGB"))),
              is_painted);
  }
}

// Crosses each case with each painter, so a rule that looked at the page's own resources alone
// would fail here. The /ca case appears twice because the same state must give two different
// findings.
TEST(Painted, RulesHoldWhateverPaintsIt) {
  const struct {
    PdfALevel level;
    // The entries of /I, an image unless they say otherwise.
    std::string_view content, image, resources, expected;
  } cases[] = {
      {A1b, "/I Do", "/SMask 1 0 R", "", "'I' contains forbidden /SMask"},
      {A1b, "/G gs", "", "/ExtGState << /G << /ca 0.5 >> >>", "ExtGState G has ca=0.5"},
      {A1b, "/G gs", "", "/ExtGState << /G << /ca 0.5 >> >>", "Page uses transparency"},
      {A2b, "/G gs", "", "/ExtGState << /G << /BM /Odd >> >>", "non-standard blend mode 'Odd'"},
      {A2b, "/G gs", "", "/ExtGState << /G << /TR /Identity >> >>", "forbidden /TR"},
      {A2b, "/G gs", "", "/ExtGState << /G << /RI /Odd >> >>", "rendering intent 'Odd' in Ext"},
      {A2b, "/I Do", "/Interpolate true", "", "Image XObject I has /Interpolate true"},
      {A2b, "/I Do", "/Alternates []", "", "forbidden /Alternates"},
      {A2b, "/I Do", "/Intent /Odd", "", "Image XObject has invalid rendering intent 'Odd'"},
      {A2b, "/I Do", "/ColorSpace /DeviceCMYK", "", "Image I uses DeviceCMYK"},
      {A2b, "/I Do", "/Subtype /PS", "", "PostScript XObject I"},
      {A2b, "BI/W 1/H 1/IM true/F/LZW ID x\nEI", "", "", "forbidden LZWDecode"},
      {A2b, "BI/W 1/H 1/IM true/I true ID x\nEI", "", "", "Inline image has /Interpolate"},
      {A2b, "0 0 0 1 k", "", "", "DeviceCMYK used"},
      {A2b, "/C cs", "", "/ColorSpace << /C /DeviceCMYK >>", "DeviceCMYK"},
      {A2b, "/S sh", "", "/Shading << /S << /ColorSpace /DeviceCMYK >> >>", "DeviceCMYK"},
      {A2b, "Xy", "", "", "undefined operator"},
  };
  // "?" stands for that content.
  const std::pair<std::string_view, std::string_view> painters[] = {
      {"/X Do", "/XObject << /X ? >>"},
      {"/Pattern cs /X scn", "/Pattern << /X ? >>"},
      {"/X gs", "/ExtGState << /X << /SMask << /S /Alpha /G ? >> >> >>"},
      {"BT /X 9 Tf (a) Tj ET",
       "/Font << /X << /Type /Font /Subtype /Type3 /CharProcs << /x ? >> >> >>"},
  };
  for (const auto& [level, content, image, resources, expected] : cases) {
    for (const auto& [painter, painter_resources] : painters) {
      SCOPED_TRACE(fmt::format("{} {} {} in {}", content, image, resources, painter));
      // The file keeps its default RGB output intent, which is what makes DeviceCMYK a fault in
      // the cases below.
      ConformingFile file(level);
      // `image` comes after /Subtype /Image, and of equal keys the last counts, so "/Subtype /PS"
      // turns the image into a PostScript XObject.
      const std::string xobject =
          ref(file.add_stream(fmt::format("/Subtype /Image {}", image), ""));
      const std::string painted =
          add_form(file, content, fmt::format("/XObject << /I {} >> {}", xobject, resources));
      std::string names(painter_resources);
      // Each entry of `painters` must contain one "?": without it `find` returns npos and
      // `replace` throws.
      names.replace(names.find('?'), 1, painted);
      // The painter sits in a form of its own, so the path is page, form, painter, tested content.
      // Using /X at several levels causes no clash, since each level has its own resources.
      file.add_page("/X Do", "/XObject << /X " + add_form(file, painter, names) + " >>");
      expect_verdict(findings(file), std::string(expected));
    }
  }
}

// /A reaches the image through 601 forms, /B through the last of these alone. A walk that stopped
// at some depth, yet marked what lay there as seen, would lose the image on both paths.
TEST(Painted, ADetourHidesNothing) {
  // The image is reached first through a long chain, and then near the page.
  ConformingFile file(A2b, Intent::Cmyk);
  const std::string image = ref(file.add_stream("/Subtype /Image /ColorSpace /DeviceRGB", ""));
  std::string form = add_form(file, "/X Do", "/XObject << /X " + image + " >>");
  const std::string near = form;
  for (int i = 0; i < 600; ++i) form = add_form(file, "/X Do", "/XObject << /X " + form + " >>");
  file.add_page("/A Do /B Do", fmt::format("/XObject << /A {} /B {} >>", form, near));
  // `ElementsAre` with one matcher also demands that the image is reported once, although two
  // paths lead to it.
  EXPECT_THAT(findings(file), ElementsAre(HasSubstr("Image X uses DeviceRGB")));
}

// /Im is named in the page's resources alone, so the form's "/Im Do" can be resolved only by
// falling back to them. Running the single check keeps findings of other rules out of the exact
// match.
TEST(Painted, AFormWithoutResourcesPaintsThoseOfItsPage) {
  ConformingFile file(A1b, Intent::Cmyk);
  file.add_page("/Fm Do",
                fmt::format("/XObject << /Fm {} /Im {} >>", ref(file.add_stream(kForm, "/Im Do")),
                            ref(file.add_stream("/Subtype /Image /ColorSpace /DeviceRGB", ""))));
  EXPECT_THAT(findings(check_image_xobject_colorspaces, file),
              ElementsAre(HasSubstr("Image Im uses DeviceRGB")));
}

// Each of the 50 outer forms paints the one below it twice, which makes 2^50 paths to the
// innermost. The test can finish only if a form already walked is not entered again.
TEST(Painted, SharedFormsAreWalkedOnce) {
  ConformingFile file(A2b);
  std::string form = add_form(file, "", "");
  for (int i = 0; i < 50; ++i) {
    form = add_form(file, "/X Do /Y Do", fmt::format("/XObject << /X {0} /Y {0} >>", form));
  }
  for (int i = 0; i < 20; ++i) file.add_page("/A Do", "/XObject << /A " + form + " >>");

  // One `Context` serves all pages, because it must remember across them what has been walked.
  const pdf_syntax::Pdf pdf = pdf_syntax::open_pdf(file.build());
  Context ctx(pdf, file.level());
  std::vector<size_t> visits;
  for (const PageView& page : ctx.pages()) {
    size_t count = 0;
    for_each_painted_form(ctx, page, [&](const Painted&) { ++count; });
    visits.push_back(count);
  }
  std::vector<size_t> expected(20, 1);
  // The first page gets the innermost form and the 50 around it. Each later page gets just /A,
  // which its own content paints; what lies below belongs to the first page.
  expected[0] = 51;
  EXPECT_EQ(visits, expected);
}

// The font is faulty in every case: /Flags 4 makes it symbolic, while `simple_font` gives it an
// /Encoding. Selecting it with Tf or showing an empty string does not count as use; a single space
// does, and so does text in a form.
TEST(Painted, FontsAreJudgedOnlyIfShown) {
  const std::pair<std::string_view, bool> cases[] = {
      {"BT /F 9 Tf ET", false},
      {"BT /F 9 Tf () Tj ET", false},
      {"BT /F 9 Tf ( ) Tj ET", true},
      {"/A Do", true},
  };
  for (const auto& [content, is_judged] : cases) {
    SCOPED_TRACE(content);
    ConformingFile file(A2b);
    const std::string font =
        "/Font << /F " + simple_font(file, "SymbolTrueType", "", "/Flags 4") + " >>";
    const std::string form = add_form(file, "BT /F 9 Tf ( ) Tj ET", font);
    file.add_page(content, font + " /XObject << /A " + form + " >>");
    expect_verdict(findings(file), is_judged ? "shall not specify /Encoding" : "");
  }
}

// /OP governs strokes and /op fills, but /OP also governs fills where /op is absent. So "f" is
// harmless with "/op false", "B" is not because it strokes too, and "/OP true" alone catches "f".
// The colour in force when painting decides: "0 g" or a closing Q takes /C away again.
TEST(Painted, OnlyPaintingOperatorsOverprint) {
  const struct {
    std::string_view state, content;
    bool is_forbidden;
  } cases[] = {
      {"/OP true /op false /OPM 1", "/C cs /C CS 0 0 9 9 re f", false},
      {"/OP true /op false /OPM 1", "/C cs /C CS 0 0 9 9 re B", true},
      {"/OP true /OPM 1", "/C cs 0 0 9 9 re f", true},
      {"/op true /OPM 1", "/C CS 0 0 9 9 re S", false},
      {"/op true /OPM 1", "/C cs", false},
      {"/op true /OPM 1", "/C cs 0 g 0 0 9 9 re f", false},
      {"/op true /OPM 1", "q /C cs Q 0 0 9 9 re f", false},
      {"/op true /OPM 1", "/C cs /X Do", true},
      {"/op true /OPM 0", "/C cs 0 0 9 9 re f", false},
  };
  for (const auto& [state, content, is_forbidden] : cases) {
    SCOPED_TRACE(fmt::format("{} {}", state, content));
    ConformingFile file(A2b);
    const int profile = file.add_stream("/N 4", make_icc_profile("CMYK", "prtr"));
    // The form /X sets neither colour nor state. It fills with what the page had in force at the
    // Do, which is why "/C cs /X Do" is forbidden.
    file.add_page(fmt::format("/G gs {}", content),
                  fmt::format("/ExtGState << /G << {} >> >> /ColorSpace << /C [/ICCBased {}] >> "
                              "/XObject << /X {} >>",
                              state, ref(profile), add_form(file, "0 0 9 9 re f", "")));
    expect_verdict(findings(file), is_forbidden ? "ExtGState G has OPM=1 with ICCBased" : "");
  }
}

}  // namespace
}  // namespace pdf_compliance::check
