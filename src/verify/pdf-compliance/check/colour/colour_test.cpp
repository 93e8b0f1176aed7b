/*
 * Builds small PDF/A files that would conform but for one detail of colour, and checks the
 * findings they give. A test picks a level and an output intent for a ConformingFile, adds streams
 * and pages, and passes the file to findings(), either alone or with a single check from checks.h.
 * Streams are added before the page that refers to them, since ref() needs their numbers. The
 * first group of tests asks when a device colour is covered by an intent, a default space or a
 * transparency group. The later ones deal with annotations, output intents, ICC profiles and spot
 * colours.
 */
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance::check {
namespace {

using fixtures::ref;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Intent = ConformingFile::Intent;
using enum PdfALevel;

constexpr std::string_view kForm = "/Type /XObject /Subtype /Form /BBox [0 0 9 9] ";
constexpr std::string_view kFunction = "<< /FunctionType 2 /Domain [0 1] /N 1 >>";

// A device space with all that a test needs to use it and to cover it. The signature is the four
// bytes of an ICC header, so "RGB " keeps its trailing space, and `components` has to agree with
// it, as it becomes the /N of the profile.
struct Model {
  std::string_view name;  // after "Device" or "Default"
  std::string_view signature;
  int components;
  std::string_view fill;
  Intent intent;
};
constexpr Model kRgb = {"RGB", "RGB ", 3, "1 0 0 rg", Intent::Rgb};
constexpr Model kCmyk = {"CMYK", "CMYK", 4, "0 0 0 1 k", Intent::Cmyk};
constexpr Model kGray = {"Gray", "GRAY", 1, "0 g", Intent::Gray};

std::string icc_based(ConformingFile& file, const Model& model) {
  const int profile = file.add_stream(fmt::format("/N {}", model.components),
                                      make_icc_profile(model.signature, "spac"));
  return fmt::format("[/ICCBased {}]", ref(profile));
}

// Group has to stay last, because the test below counts from 0 up to it.
enum class Place { Content, Form, Image, Shading, Pattern, Appearance, Glyph, Group };

// Adds a page that uses a device space in just one place. `defaults` goes into all resources.
void use(ConformingFile& file, Place place, const Model& model, const std::string& defaults,
         std::string entries) {
  // Sets the colour and then fills a square with it, as in "1 0 0 rg 0 0 9 9 re f".
  const std::string painting = fmt::format("{} 0 0 9 9 re f", model.fill);
  // The stream gets the defaults in resources of its own, so a default space is in reach there as
  // well as on the page.
  const auto stream = [&](std::string_view kind) {
    return ref(file.add_stream(fmt::format("{} /Resources << {} >>", kind, defaults), painting));
  };
  std::string content;
  std::string resources;
  switch (place) {
    case Place::Content: content = painting; break;
    case Place::Form:
      content = "/X Do";
      resources = fmt::format("/XObject << /X {} >>", stream(kForm));
      break;
    case Place::Image:
      content = "/X Do";
      resources =
          fmt::format("/XObject << /X {} >>",
                      ref(file.add_stream(
                          fmt::format("/Subtype /Image /ColorSpace /Device{}", model.name), "")));
      break;
    case Place::Shading:
      content = "/X sh";
      resources = fmt::format("/Shading << /X << /ColorSpace /Device{} >> >>", model.name);
      break;
    case Place::Pattern:
      content = "/Pattern cs /X scn";
      resources = fmt::format("/Pattern << /X {} >>", stream("/PatternType 1"));
      break;
    case Place::Appearance:
      entries += fmt::format(
          "/Annots [<< /Subtype /Square /F 4 /Rect [0 0 9 9] /AP << /N {} >> >>]", stream(kForm));
      break;
    case Place::Glyph:
      // Text mode 3 hides ordinary text but has no effect on Type 3 glyphs, so the colour in the
      // glyph's stream still counts.
      content = "BT 3 Tr /X 9 Tf (a) Tj ET";
      resources = fmt::format(
          "/Font << /X << /Type /Font /Subtype /Type3 /CharProcs << /a {} >> >> >>", stream(""));
      break;
    case Place::Group:
      // This goes after any /Group that the caller passed in `entries`, so such a page has both,
      // with the device space in the later one.
      entries += fmt::format("/Group << /S /Transparency /CS /Device{} >>", model.name);
      break;
  }
  file.add_page(content, resources + defaults, entries);
}

// Looks for the word in any finding of any check, so that other findings do not disturb the
// result. Value() turns the match into a bool that can be compared with what is expected.
bool reports_device_colour(const ConformingFile& file) {
  return testing::Value(findings(file), Contains(HasSubstr("Device")));
}

TEST(DeviceColour, NeedsTheSameCoverInEveryPlace) {
  for (const PdfALevel level : {A2b, A4}) {
    for (const Model& model : {kRgb, kCmyk, kGray}) {
      for (int i = 0; i <= static_cast<int>(Place::Group); ++i) {
        SCOPED_TRACE(fmt::format("part {}, {}, place {}", part_of(level), model.name, i));
        const auto place = static_cast<Place>(i);
        const bool is_gray = model.components == 1;

        // An intent covers its own device space, and any intent covers grey. Under an RGB intent,
        // for example, RGB and grey pass and CMYK is reported.
        for (const Intent intent : {Intent::None, Intent::Gray, Intent::Rgb, Intent::Cmyk}) {
          ConformingFile file(level, intent);
          use(file, place, model, "", "");
          const bool suits = intent == model.intent || (is_gray && intent != Intent::None);
          EXPECT_EQ(reports_device_colour(file), !suits);
        }

        // A default space with a fitting profile covers the device space in each place, even with
        // no intent at all.
        ConformingFile by_default(level, Intent::None);
        use(by_default, place, model,
            fmt::format("/ColorSpace << /Default{} {} >>", model.name,
                        icc_based(by_default, model)),
            "");
        EXPECT_FALSE(reports_device_colour(by_default));

        // An intent on the page itself counts at A4 only, so at A2b the colour is still reported.
        ConformingFile by_page(level, Intent::None);
        use(by_page, place, model, "",
            fmt::format("/OutputIntents [{}]", by_page.add_output_intent(model.intent)));
        EXPECT_EQ(reports_device_colour(by_page), level != A4);

        ConformingFile by_group(level, Intent::None);
        use(by_group, place, model, "",
            fmt::format("/Group << /S /Transparency /CS {} >>", icc_based(by_group, model)));
        // A page group with an ICC space covers RGB and CMYK at A4, but not grey. Nor does it help
        // where the group's own /CS is the device space.
        EXPECT_EQ(reports_device_colour(by_group), level != A4 || is_gray || place == Place::Group);
      }
    }
  }
}

TEST(DeviceColour, TheInnermostGroupWithASpaceOfItsOwnCovers) {
  // The form paints in RGB inside a page group with a CalRGB space. With no /CS, or with a device
  // space, the form's group leaves the cover to the page. CalGray is a space of its own, so it
  // hides CalRGB and does not suit RGB, and this is the one case that ends with a bracket.
  for (const std::string_view space : {"", "/CS /DeviceRGB", "/CS [/CalGray << >>]"}) {
    ConformingFile file(A4, Intent::None);
    const int form = file.add_stream(
        fmt::format("{} /Group << /S /Transparency {} >>", kForm, space), "1 0 0 rg");
    file.add_page("/X Do", fmt::format("/XObject << /X {} >>", ref(form)),
                  "/Group << /S /Transparency /CS [/CalRGB << >>] >>");
    EXPECT_EQ(reports_device_colour(file), space.ends_with("]")) << space;
  }
}

TEST(DeviceColour, IsReadFromOperatorsNotFromText) {
  // An empty expectation stands for no finding. Q brings back the visible text mode, so the text
  // after it is painted in the initial DeviceGray, and an image mask likewise paints in the
  // current colour. The `gs` operator does not run the form of that name, so its `rg` must not
  // count. In the first inline image the three data bytes of its one RGB pixel are a space, k and
  // a space, which must not be read as the operator.
  const struct {
    const char *content, *expected;
  } cases[] = {
      {"/Span << /Alt (a g k b) >> BDC EMC % 0 g", ""},
      {"0 0 9 9 re n BT ET", ""},
      {"BT 3 Tr (a) Tj ET", ""},
      {"q 3 Tr Q BT (a) Tj ET", "Implicit DeviceGray"},
      {"0 0 9 9 re f", "Implicit DeviceGray"},
      {"/Mask Do", "Implicit DeviceGray"},
      {"/Unpainted gs", ""},
      {"/DeviceCMYK CS/Span BMC EMC", "DeviceCMYK used"},
      {"BI/CS/RGB/W 1/H 1/BPC 8 ID  k \nEI", "DeviceRGB used"},
      {"BI/CS[/I/RGB 0 <000000>]/W 1/H 1/BPC 8 ID x\nEI", "DeviceRGB used"},
  };
  for (const auto& [content, expected] : cases) {
    SCOPED_TRACE(content);
    ConformingFile file(A2b, Intent::None);
    file.add_page(content, fmt::format("/XObject << /Mask {} /Unpainted {} >>",
                                       ref(file.add_stream("/Subtype /Image /ImageMask true", "")),
                                       ref(file.add_stream(kForm, "1 0 0 rg"))));
    const Findings found = findings(check_device_color_vs_output_intent, file);
    expect_verdict(found, expected);
    // However often a page uses a space, one finding is enough.
    EXPECT_LE(found.size(), 1);
  }
}

TEST(DeviceColour, ANamedSpaceOfThePageIsReportedOnce) {
  ConformingFile file(A2b);
  // Both the operator and the resource lead to DeviceCMYK, and only the resource may be reported.
  file.add_page("/CS0 cs", "/ColorSpace << /CS0 /DeviceCMYK >>");
  EXPECT_THAT(findings(file), ElementsAre(HasSubstr("DeviceCMYK in ColorSpace resources")));
}

TEST(DeviceColour, SharedResourcesAreJudgedByEachPagesOwnIntent) {
  ConformingFile file(A4, Intent::Rgb);
  const std::string shared =
      "/Resources " + ref(file.add("<< /Shading << /Sh << /ColorSpace /DeviceRGB >> >> >>"));
  const std::string cmyk =
      fmt::format(" /OutputIntents [{}]", file.add_output_intent(Intent::Cmyk));
  // The second page falls back on the RGB intent of the file and sits between two with a CMYK
  // intent. A verdict remembered for the shared resources alone would be wrong for one or the
  // other.
  for (const std::string& entries : {shared + cmyk, shared, shared + cmyk}) {
    file.add_page("/Sh sh", "", entries);
  }
  const std::string finding = "6.2.4.3: DeviceRGB without DefaultRGB or matching OutputIntent @ ";
  EXPECT_THAT(findings(check_device_colorspaces, file),
              ElementsAre(finding + "page 1 Shading Sh", finding + "page 3 Shading Sh"));
}

TEST(DeviceColour, InheritedResourcesCoverAndAreChecked) {
  ConformingFile file(A1b, Intent::Cmyk);
  const int page = file.add_page("");
  // The page is written again without /Resources, so it has to take them from its parent, object
  // 2.
  file.set(page, fmt::format("<< /Type /Page /Parent 2 0 R /Contents {} >>",
                             ref(file.add_stream("", "1 0 0 rg /Im Do"))));
  // The inherited DefaultRGB must cover the `rg` under a CMYK intent, and the inherited image must
  // still be checked. The single finding about /Interpolate shows both.
  file.set(2, fmt::format("<< /Type /Pages /Kids [{}] /Count 1 /MediaBox [0 0 9 9] /Resources << "
                          "/ColorSpace << /DefaultRGB {} >> /XObject << /Im {} >> >> >>",
                          ref(page), icc_based(file, kRgb),
                          ref(file.add_stream("/Subtype /Image /Interpolate true", ""))));
  EXPECT_THAT(findings(file),
              ElementsAre("6.2.4: Image XObject Im has /Interpolate true @ page 1"));
}

TEST(AnnotationColour, MustSuitTheIntent) {
  ConformingFile file(A1b, Intent::Cmyk);
  // One component is grey and suits any intent, three are RGB and do not suit CMYK, and an empty
  // /C means no colour.
  file.add_page("", "", "/Annots [<< /Subtype /Square /C [0.5] /IC [1 0 0] >> << /C [] >>]");
  EXPECT_THAT(findings(check_annotation_color_arrays, file),
              ElementsAre("6.5.3: Square annotation /IC has 3-component color array incompatible "
                          "with OutputIntent (4 components) @ page 1"));
}

TEST(OutputIntent, ProfileHeaderIsJudged) {
  const std::string good = make_icc_profile("RGB ");
  // The colour space sits in bytes 16 to 19 of the header, so 19 bytes are one too few to read it.
  // The whole profile has 132 bytes and states that number in its first four. One extra line end
  // after it is allowed, but a cut to 99 bytes is not. A signature with an unprintable byte is
  // shown as question marks, escaped here so that they cannot form trigraphs.
  const struct {
    std::string profile, expected;
  } cases[] = {
      {good + '\n', ""},
      {"", "too short to parse header"},
      {good.substr(0, 11), "too short to parse header"},
      {good.substr(0, 19), "(< 20 bytes)"},
      {good.substr(0, 99), "declared size 132 does not match actual size 99"},
      {std::string(4, '\0') + good.substr(4), "declared size 0 does not match actual size 132"},
      {make_icc_profile("RGB ", "mntr", 4), "version 4.x exceeds maximum v2 for PDF/A-1"},
      {make_icc_profile("RGB ", "scnr"), "device class is 'scnr'"},
      {make_icc_profile("\xFFRGB"), "signature '\?\?\?\?'"},
      {make_icc_profile("5CLR"), "/N 3 does not match ICC profile color space component count 5"},
  };
  for (const auto& [profile, expected] : cases) {
    SCOPED_TRACE(expected);
    // Starts without an intent, so the one added below is the only one to be judged.
    ConformingFile file(A1b, Intent::None);
    file.catalog_entries +=
        fmt::format("/OutputIntents [<< /S /GTS_PDFA1 /DestOutputProfile {} >>]",
                    ref(file.add_stream("/N 3", profile)));
    file.add_page("");
    expect_verdict(findings(file), expected);
  }
}

TEST(OutputIntent, ThoseOfPagesAreJudgedInPart4) {
  ConformingFile file(A4);
  file.add_page(
      "", "",
      fmt::format("/OutputIntents [{} {} << /S /GTS_PDFA1 /DestOutputProfileRef 1 >>]",
                  file.add_output_intent(Intent::Rgb), file.add_output_intent(Intent::Rgb)));
  EXPECT_THAT(findings(file), ElementsAre(HasSubstr("missing DestOutputProfile"),
                                          HasSubstr("different DestOutputProfile"),
                                          HasSubstr("forbidden /DestOutputProfileRef")));
}

TEST(IccBased, MayNotPaintInTheCmykProfileOfTheIntentInPart4) {
  std::string copy = make_icc_profile("CMYK", "prtr");
  copy[90] = 'x';  // in the profile ID
  // Each file lists the ICC space both as C and as DefaultCMYK. Images A and B name DeviceCMYK and
  // thus reach the profile only through the default. The last case uses nothing and must pass,
  // although the resources are the same.
  const struct {
    PdfALevel level;
    std::string_view content, expected;
  } cases[] = {{A2b, "/C cs", ""},
               {A4, "/C cs", "identical content"},
               {A4, "/Im Do", "identical content"},
               {A4, "/A Do /B Do", "identical content"},
               {A4, "", ""}};
  for (const auto& [level, content, expected] : cases) {
    SCOPED_TRACE(content);
    ConformingFile file(level, Intent::Cmyk);
    const std::string space = fmt::format("[/ICCBased {}]", ref(file.add_stream("/N 4", copy)));
    const int image = file.add_stream("/Subtype /Image /ColorSpace " + space, "");
    const int a = file.add_stream("/Subtype /Image /ColorSpace /DeviceCMYK", "");
    const int b = file.add_stream("/Subtype /Image /ColorSpace /DeviceCMYK", "");
    file.add_page(content, fmt::format("/ColorSpace << /C {0} /DefaultCMYK {0} >> "
                                       "/XObject << /Im {1} /A {2} /B {3} >>",
                                       space, ref(image), ref(a), ref(b)));
    expect_verdict(findings(file), std::string(expected));
  }
}

TEST(IccBased, ComponentsMustAgree) {
  ConformingFile file(A2b);
  // Space A breaks two rules, as /N 3 fits neither its CMYK profile nor its /Alternate. Space B
  // has no /N to compare.
  file.add_page(
      "", fmt::format("/ColorSpace << /A [/ICCBased {}] /B [/ICCBased {}] >>",
                      ref(file.add_stream("/N 3 /Alternate /DeviceCMYK", make_icc_profile("CMYK"))),
                      ref(file.add_stream("", ""))));
  EXPECT_THAT(findings(check_iccbased_alternate, file),
              ElementsAre(HasSubstr("is 'CMYK' (expects N=4)"), HasSubstr("expects 4 components"),
                          HasSubstr("'B' missing required /N")));
}

TEST(Separation, DefinitionsAreComparedByValue) {
  // Puts two separations called Gold on two pages, the first with a fixed function and the second
  // with the given one, and returns what the comparison finds.
  const auto judge = [](std::string_view entries, std::string_view data) {
    ConformingFile file(A2b);
    for (const int function :
         {file.add_stream("/FunctionType 4 /Domain [0 1]", "{}"), file.add_stream(entries, data)}) {
      file.add_page(
          "", fmt::format("/ColorSpace << /C [/Separation /Gold /DeviceRGB {}] >>", ref(function)));
    }
    return findings(check_separation_consistency, file);
  };
  // The hex digits 7B7D decode to the same two braces, so only the way of writing differs.
  EXPECT_THAT(judge("/Domain [0.0 1.0] /FunctionType 4 /Filter /ASCIIHexDecode", "7B7D>"),
              IsEmpty());
  EXPECT_THAT(judge("/FunctionType 4 /Domain [0 2]", "{}"), ElementsAre(HasSubstr("'Gold'")));
  EXPECT_THAT(judge("/FunctionType 4 /Domain [0 1]", "{1}"), ElementsAre(HasSubstr("'Gold'")));
}

TEST(Separation, MayReferToItself) {
  ConformingFile file(A4, Intent::Cmyk);
  // next_number() tells which number add() is about to give, so the array can name itself as its
  // alternate space and eight times in place of its function. Following each link without a guard
  // would multiply the work by eight at every level and never end.
  const int space = file.add(fmt::format("[/Separation /A {0} [{0} {0} {0} {0} {0} {0} {0} {0}]]",
                                         ref(file.next_number())));
  file.add_page("", fmt::format("/ColorSpace << /A {0} /B {0} >>", ref(space)));
  EXPECT_THAT(findings(file), IsEmpty());
}

TEST(DeviceN, SpotColorantsMustBeDescribed) {
  ConformingFile file(A2b);
  // P is described by /Process and Gold by /Colorants. Cyan is a process colour by name, which
  // leaves Tin.
  file.add_page("", fmt::format("/ColorSpace << /N [/DeviceN [/Cyan /P /Gold /Tin] /DeviceRGB {0} "
                                "<< /Process << /Components [/P] >> /Colorants << /Gold "
                                "[/Separation /Gold /DeviceRGB {0}] >> >>] >>",
                                kFunction));
  EXPECT_THAT(findings(file), ElementsAre(HasSubstr("spot colorant 'Tin' not defined")));
}

}  // namespace
}  // namespace pdf_compliance::check
