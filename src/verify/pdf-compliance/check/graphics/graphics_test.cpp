/*
 * Tests the graphics rules on whole files built in memory. Most tests loop over a table whose rows
 * pair a fragment of PDF syntax with a part of the finding it should cause; rows that keep the
 * rules have an empty text. Each row builds a fresh ConformingFile, adds one page and compares the
 * findings, so no row affects another. The JPEG 2000 test also runs an external encoder and
 * patches its output.
 */
#include <fmt/core.h>

#include "base/fixtures/workspace.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance {
namespace {

using fixtures::ref;
using Intent = ConformingFile::Intent;
using enum PdfALevel;

// The same entry can appear under several levels with different results: Multiply is refused in
// A1b and accepted in A2b, and HTO is accepted in A2b and refused in A4.
TEST(GraphicsState, EachPartHasItsOwnRules) {
  const struct {
    PdfALevel level;
    const char *state, *expected;
  } cases[] = {
      {A1b, "/CA 0.9995 /BM /Compatible /SMask /None /TR2 /Default /HTP [0 0]", ""},
      {A1b, "/HT << /HalftoneType 6 >>", ""},
      {A1b, "/ca 0.998", "6.4: ExtGState G has ca=0.998"},
      {A1b, "/BM /Multiply", "only Normal/Compatible"},
      {A2b, "/BM /Multiply /ca 0.5 /HTO [0 0] /RI /Saturation /OP true /OPM 1", ""},
      {A2b, "/BM /multiply", "non-standard blend mode 'multiply'"},
      {A2b, "/HTP [0 0]", "6.2.5: ExtGState G contains forbidden /HTP"},
      {A2b, "/TR /Identity", "forbidden /TR"},
      {A2b, "/TR2 /Identity", "/TR2 that is not /Default"},
      {A2b, "/RI /Vivid", "Invalid rendering intent 'Vivid' in ExtGState"},
      {A2b, "/SMask << /S /Color >>", "SMask /S=Color"},
      {A2b, "/HT << /HalftoneType 6 >>", "HalftoneType 6"},
      {A2b,
       "/HT << /HalftoneType 5 /Default << >> /Cyan << >> /Tin << /TransferFunction /Identity >> "
       ">>",
       ""},
      {A2b, "/HT << /HalftoneType 5 /Tin << >> >>", "Type5/Tin missing required"},
      {A4, "/HT << /HalftoneType 5 /Cyan << /TransferFunction /Identity >> >>",
       "Cyan has forbidden"},
      {A4, "/HTO [0 0]", "6.2.5: ExtGState G contains forbidden /HTO"},
  };
  for (const auto& [level, state, expected] : cases) {
    SCOPED_TRACE(state);
    ConformingFile file(level, Intent::Cmyk);
    // This dictionary has a TR key but no /Type /ExtGState, and no content uses it as a state. It
    // must add no finding to any row.
    file.add("<< /TR /Row >>");  // as in a role map
    // The content has to select G with gs, because the checks look at used states and not at all
    // those listed.
    file.add_page("/G gs", fmt::format("/ExtGState << /G << {} >> >>", state));
    expect_verdict(findings(file), expected);
  }
}

// One state object is listed under two names, so each fault is expected once for G and once for H.
// The form selects G twice, which must not add a third.
TEST(GraphicsState, IsReportedForEachNameAndLocatedByItsPage) {
  ConformingFile file(A2b);
  const std::string state = ref(file.add("<< /RI /Vivid /TR /Identity >>"));
  const std::string resources = fmt::format("/ExtGState << /G {0} /H {0} >>", state);
  const int form = file.add_stream(
      fmt::format("/Type /XObject /Subtype /Form /BBox [0 0 9 9] /Resources << {} >>", resources),
      "/G gs /H gs /G gs");
  file.add_page("/Fm Do", fmt::format("/XObject << /Fm {} >>", ref(form)));
  // The states are used inside a form, yet the intent is located at the page itself, so both
  // findings have identical text.
  const std::string intent = "6.2.6: Invalid rendering intent 'Vivid' in ExtGState @ page 1";
  // ElementsAre also fixes the number and the order: two intents, then the transfer function of G,
  // then that of H.
  EXPECT_THAT(findings(file), testing::ElementsAre(intent, intent, testing::HasSubstr("State G "),
                                                   testing::HasSubstr("State H ")));
}

// The soft mask on the painted image is what makes each page transparent. The rows then vary where
// a blending space could come from: the output intent or the page's group.
TEST(Transparency, NeedsABlendingSpace) {
  const struct {
    PdfALevel level;
    Intent intent;
    const char *entries, *expected;
  } cases[] = {
      {A1b, Intent::Rgb, "", "XObject 'Im' contains forbidden /SMask"},
      {A2b, Intent::Rgb, "", ""},
      {A2b, Intent::None, "", "6.2.10: Page uses transparency but has no /Group"},
      {A4, Intent::None, "/Group << /S /Transparency >>", "6.2.9: Transparency group without /CS"},
      {A2b, Intent::None, "/Group << /S /Transparency /CS [/CalRGB << >>] >>", ""},
      {A2b, Intent::Rgb, "/Group << /S /Transparency /CS /DeviceGray >>", ""},
      {A2b, Intent::Cmyk, "/Group << /S /Transparency /CS /DeviceRGB >>",
       "(3 components) is incon"},
  };
  for (const auto& [level, intent, entries, expected] : cases) {
    SCOPED_TRACE(fmt::format("{} -> {}", entries, expected));
    // With Intent::None there is no output intent to supply the space, so the group needs a /CS of
    // its own.
    ConformingFile file(level, intent);
    const int mask = file.add_stream("/Subtype /Image /ColorSpace /DeviceGray", "");
    // The mask must be added first, since the image refers to it by its object number.
    const int image = file.add_stream("/Subtype /Image /SMask " + ref(mask), "");
    file.add_page("/Im Do", fmt::format("/XObject << /Im {} >>", ref(image)), entries);
    expect_verdict(findings(file), expected);
  }
}

// Covers the ri operator, inline images and image XObjects. The row with empty content lists a
// faulty image that is never painted, and expects no finding.
TEST(Images, ForbiddenRequestsAreFound) {
  const struct {
    const char *content, *image, *expected;
  } cases[] = {
      {"/Perceptual ri BI/W 1/H 1/IM true/I false ID x\nEI", "/Interpolate false", ""},
      {"/Vivid ri", "", "Invalid rendering intent 'Vivid'"},
      {"BI/W 1/H 1/IM true/I  true ID x\nEI", "", "Inline image has /Interpolate true"},
      {"BI/W 1/H 1/IM true/Intent/Vivid ID x\nEI", "", "Inline image has invalid /Intent /Vivid"},
      {"", "/Intent /Vivid /Interpolate true /Alternates []", ""},
      {"/Im Do", "/Intent /Vivid", "Image XObject has invalid rendering intent"},
      {"/Im Do", "/Alternates []", "forbidden /Alternates"},
      {"/Im Do", "/OPI << >>", "forbidden /OPI"},
  };
  for (const auto& [content, image, expected] : cases) {
    SCOPED_TRACE(expected);
    ConformingFile file(A2b);
    const int stream = file.add_stream(fmt::format("/Subtype /Image {}", image), "");
    file.add_page(content, fmt::format("/XObject << /Im {} >>", ref(stream)));
    expect_verdict(findings(file), expected);
  }
}

// Shows that the colour box is judged when the dictionary has no ColorSpace, and ignored when it
// has one: method 4 fails without the entry and passes with it.
TEST(Images, Jpeg2000ColourBoxCountsWithoutAColourSpace) {
  const fixtures::Workspace workspace;
  // 4 by 4 pixels with 4 components of 8 bits make the 64 bytes that the encoder is told to
  // expect.
  workspace.write("in.raw", std::string(4 * 4 * 4, 'x'));
  workspace.run("opj_compress -i in.raw -F 4,4,4,8,u -n 1 -o out.jp2");
  const std::string original = workspace.read("out.jp2");
  // Points just past the box type, at the method byte.
  const size_t body = original.find("colr") + 4;

  const struct {
    char method, space;
    const char *entries, *expected;
  } cases[] = {
      {1, 12, "", ""},  // CMYK
      {1, 19, "", "enumerated colour space 19"},
      {4, 12, "", "METH value 0x04"},
      {4, 12, "/ColorSpace /DeviceCMYK", ""},
  };
  for (const auto& [method, space, entries, expected] : cases) {
    SCOPED_TRACE(expected);
    std::string data = original;
    data[body] = method;
    // The method, two further bytes and a big-endian 32-bit colour space follow the type. The
    // space thus fills body + 3 to body + 6, and its lowest byte comes last.
    data[body + 6] = space;
    ConformingFile file(A2b, Intent::Cmyk);
    const int image =
        file.add_stream(fmt::format("/Subtype /Image /Filter [/JPXDecode] {}", entries), data);
    file.add_page("/Im Do", fmt::format("/XObject << /Im {} >>", ref(image)));
    expect_verdict(findings(file), expected);
  }
}

}  // namespace
}  // namespace pdf_compliance
