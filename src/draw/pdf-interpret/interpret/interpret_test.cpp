/*
 * Feeds short content streams to the interpreter and compares the device calls they cause, logged
 * as one string joined by semicolons. Most tests build a PDF of shared forms and resources, then
 * hand it to a helper that adds one page per case to a fresh copy and traces it. Objects must
 * therefore be added before the helper runs, and resource strings refer to them by object number.
 * Tests that need operator limits or a text device add their page themselves. The expected strings
 * pin down the order of calls as well as their values.
 */
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/support/parallel.h"
#include "draw/pdf-interpret/testing/recording_device.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret {
namespace {

using fixtures::PdfBuilder;
using fixtures::ref;

struct Case {
  std::string content;
  std::string calls;
};

// Runs each content as the page of a copy of `pdf`.
void expect_calls(const PdfBuilder& pdf, const std::string& resources,
                  std::initializer_list<Case> cases) {
  // add_page changes the builder, so without the copy the pages of earlier cases would pile up in
  // later ones. The copy keeps the object numbers, and references made beforehand stay valid.
  for (const Case& c : cases) {
    PdfBuilder copy = pdf;
    copy.add_page(c.content, resources);
    EXPECT_EQ(trace(copy.build()), c.calls) << c.content;
  }
}

// The box is large enough that an unmoved form sends no clip of its own, which keeps the logs
// short. A /Matrix that shifts the box, as in /Rude below, makes the clip appear. `entries` goes
// straight into the stream's dictionary.
std::string add_form(PdfBuilder& pdf, std::string_view content, const std::string& entries = "") {
  return ref(pdf.add_stream("/Subtype /Form /BBox [0 0 200 200] " + entries, content));
}

// The spaces at both ends let it be joined to other operators without running into them. It paints
// with whatever state is current, so its log shows what an earlier operator or form left behind;
// kFilled is that log for the initial state.
const std::string kSquare = " 0 0 1 1 re f ";
const std::string kFilled = "fill [0 0 1 1] #000000ff";
const std::string kGroup = "/Group << /S /Transparency >> ";

TEST(Interpret, BuildsAndPaintsPaths) {
  expect_calls(
      {}, "",
      {
          {"1 0 0 rg 2 0 0 2 5 5 cm 10 10 -5 -5 re f*", "fill [15 15 25 25] evenodd #ff0000ff"},
          {"0 0 m 9 0 l 0 9 l 0 1 0 RG b",
           "fill M0,0 L9,0 L0,9 Z #000000ff; stroke M0,0 L9,0 L0,9 Z w1 #00ff00ff"},
          {"5 5 l 1 1 m h 1 1 l S", "stroke M1,1 L1,1 w1 #000000ff"},
          {"1 2 3 4 re 5 6 7 8 v 9 9 8 8 y S",
           "stroke M1,2 L4,2 L4,6 L1,6 Z C1,2 5,6 7,8 C9,9 8,8 8,8 w1 #000000ff"},
          // Touching the four corners does not make a rectangle.
          {"0 0 m 9 9 l 9 0 l 0 9 l h f", "fill M0,0 L9,9 L9,0 L0,9 Z #000000ff"},
          {"0 0 m 9 0 l 9 9 l 0 9 l 4 4 l f", "fill M0,0 L9,0 L9,9 L0,9 L4,4 #000000ff"},
          {"2 w 1 J 2 j 0 0 9 9 re S", "stroke [0 0 9 9] w2 J1 j2 #000000ff"},
          {"0 0 m 9 0 l 9 9 l 0 9 l 0 0 l S", "stroke M0,0 L9,0 L9,9 L0,9 L0,0 w1 #000000ff"},
          {"[3 0 /x 2] 1 d 0 0 9 9 re S", "stroke M0,0 L9,0 L9,9 L0,9 Z w1 d[3 0]1 #000000ff"},
          // Thin on the device, or only in user space.
          {"0 5 9 0 re f", "stroke M0,5 L9,5 w0.001 j2 #000000ff"},
          {"1000 0 0 1000 0 0 cm 0 0 .003 .003 re f", "fill [0 0 3 3] #000000ff"},
          // A move replaces the one before it, which does not make a thin rule wide.
          {"1 2 m 9 2 m 9 8 l f", "stroke M9,2 L9,8 w0.001 j2 #000000ff"},
          {"1 2 m 0 5 9 0 re f", "stroke M0,5 L9,5 w0.001 j2 #000000ff"},
          {"0 0 9 9 re 1 2 m f", "fill M0,0 L9,0 L9,9 L0,9 Z M1,2 #000000ff"},
      });
}

// `W` takes effect after the painting operator, so the first fill comes before its clip. A second
// clip that contains the current one within a small tolerance, here off by 0.002, is not sent and
// gets no unclip. `W` on an empty path is forgotten instead of waiting for the next path. A
// surplus `Q` cannot remove the page's clip, which is undone at the end.
TEST(Interpret, ClipsAfterPaintingAndUntilRestored) {
  expect_calls({}, "",
               {
                   {"q 0 0 9 9 re W* f Q" + kSquare,
                    "fill [0 0 9 9] #000000ff; clip [0 0 9 9] evenodd; unclip; " + kFilled},
                   {"q q 0 0 9 9 re W n q 0 0 m 5 0 l 0 5 l W n",
                    "clip [0 0 9 9]; clip M0,0 L5,0 L0,5; unclip; unclip"},
                   {"0 0 9 9 re W n 0.002 0 20 20 re W n", "clip [0 0 9 9]; unclip"},
                   {"W n 0 0 9 9 re n", ""},
                   {"0 0 9 9 re W n Q Q" + kSquare, "clip [0 0 9 9]; " + kFilled + "; unclip"},
               });
}

TEST(Interpret, AppliesGraphicsStateDictionaries) {
  // /Bad holds values of the wrong type, and the cases apply it after a good dictionary to show
  // that the earlier values survive. In the list of blend modes the unknown /Foo is passed over
  // and the next name counts.
  const std::string states = R"(/ExtGState <<
      /Line << /LW 3 /LC 2 /LJ 1 /D [[2 0] 1] /CA 0.2 /ca 0.4 >>  /Bad << /LW /x /D [[1]] /TR [] >>
      /Screen << /BM [/Foo /Screen /Darken] >>  /Odd << /BM /Compatible >>
      /Invert << /TR << /FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [0] >> >>
      /Plain << /TR2 /Default /TR << /FunctionType 2 /Domain [0 1] /N 2 >> >> >>)";
  // Opacities appear as the last byte of the color: 0.4 * 255 = 102 is 66 in hexadecimal for the
  // fill, 0.2 * 255 = 51 is 33 for the stroke. /Invert maps x to 1 - x, which turns red into cyan.
  expect_calls({}, states,
               {
                   {"/Line gs /Bad gs /Missing gs 0 0 m 1 1 l B",
                    "fill M0,0 L1,1 #00000066; stroke M0,0 L1,1 w3 J2 j1 d[2 0]1 #00000033"},
                   {"/Screen gs" + kSquare + "/Odd gs" + kSquare, kFilled + " blend2; " + kFilled},
                   {"1 0 0 rg /Invert gs /Bad gs" + kSquare + "/Plain gs" + kSquare,
                    "fill [0 0 1 1] #00ffffff; fill [0 0 1 1] #ff0000ff"},
               });
}

// The log gives a shading's origin on the device and its opacity. A pattern ignores `cm` and stays
// at 0,0 on the page, but within a form it follows the form's matrix to -8,-8. `sh` does follow
// `cm`, to 5,5, and fills the clip with the fill opacity 0.5. A missing pattern paints
// transparently, and a matrix without an inverse makes `sh` draw nothing.
TEST(Interpret, PlacesPatternsAndShadings) {
  PdfBuilder pdf;
  const std::string shading =
      "<< /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 9 0] "
      "/Function << /FunctionType 2 /Domain [0 1] /N 1 >> >>";
  const std::string resources =
      "/Shading << /S " + shading + " >> /Pattern << /P << /Shading " + shading + " >> >> " +
      "/ExtGState << /A << /CA 0.25 /ca 0.5 >> >> /XObject << /F " +
      add_form(pdf, "/Pattern cs /P scn" + kSquare, "/Matrix [2 0 0 2 -8 -8]") + " >>";
  expect_calls(pdf, resources,
               {
                   {"1 0 0 1 5 5 cm /Pattern CS /P SCN /A gs 0 0 1 1 re S",
                    "stroke [5 5 6 6] w1 shading 0,0 0.25"},
                   {"/F Do", "fill [-8 -8 -6 -6] shading -8,-8 1"},
                   {"/Pattern cs /Missing scn" + kSquare, "fill [0 0 1 1] #00000000"},
                   {"/A gs 1 0 0 1 5 5 cm 0 0 9 9 re W n /S sh",
                    "clip [5 5 14 14]; fill [5 5 14 14] shading 5,5 0.5; unclip"},
                   {"0 0 0 0 0 0 cm /S sh", ""},
               });
}

// In the first case the pen moves from 5 by 6.67 for the A and back by 1000 / 1000 * 10, to 1.67.
// `TD` sets the leading to -50, so `T*` and the quote each go up by 50, from 50 to 150. In the
// last case the space advances by its width 0.278, character spacing 1 and word spacing 2, scaled
// by 10 to 32.78.
TEST(Interpret, PositionsText) {
  // In Helvetica, which stands in for any missing font, A is 667 wide and the space 278.
  expect_calls(
      {}, "",
      {
          {"BT /Missing 10 Tf 5 50 Td [(A) 1000 /x (A)] TJ ET", "glyph A 5,50; glyph A 1.67,50"},
          {"BT 9 50 TD (A) Tj T* (A) ' ET BT (A) Tj", "glyph A 9,50; glyph A 9,150; glyph A 0,0"},
          {"BT 10 0 0 10 0 0 Tm 2 1 ( A) \"", "glyph   0,0; glyph A 32.78,0"},
      });
}

// A plain form paints with its caller's opacity and blend mode. A group applies them once to its
// result, so its content starts without them. /Rude pops too often, changes the color and leaves a
// `q` and a clip open, yet the caller's white and its clips are as before. A form without a box is
// not drawn.
TEST(Interpret, KeepsFormsApartFromTheirCallers) {
  PdfBuilder pdf;
  const std::string resources =
      "/ExtGState << /A << /ca 0.2 /BM /Multiply >> >> /XObject << /Plain " +
      add_form(pdf, kSquare) + " /Group " + add_form(pdf, kSquare, kGroup) + " /Rude " +
      add_form(pdf, "Q Q Q 0.2 g q 0 0 5 5 re W n" + kSquare, "/Matrix [1 0 0 1 7 7]") +
      " /NoBox " + ref(pdf.add_stream("/Subtype /Form", kSquare)) + " >>";
  expect_calls(
      pdf, resources,
      {
          {"/A gs /Plain Do /NoBox Do", "fill [0 0 1 1] #00000033 blend1"},
          {"/A gs /Group Do" + kSquare,
           "group 0.2 blend1; " + kFilled + "; ungroup; fill [0 0 1 1] #00000033 blend1"},
          {"q 1 g /Rude Do" + kSquare + "Q" + kSquare,
           "clip [7 7 207 207]; clip [7 7 12 12]; fill [7 7 8 8] #333333ff; unclip; unclip; "
           "fill [0 0 1 1] #ffffffff; " +
               kFilled},
      });
}

// A stencil carries opacity in its paint, but an image has no paint and needs a group around it.
// /Opaque has a malformed /Mask and so still gets the soft mask of the state, whereas the color
// key of /Keyed takes the place of that mask. The backdrop /BC counts where the mask's group names
// a color space: red for /Red, black for /Dark despite its [1]. An unknown /SMask name leaves the
// current mask in force.
TEST(Interpret, AppliesSoftMasksAndOpacityOnce) {
  PdfBuilder pdf;
  const std::string group = add_form(pdf, kSquare, kGroup);
  const std::string rgb_group = add_form(pdf, "", "/Group << /CS /DeviceRGB >>");
  const std::string image = "/Subtype /Image /Width 1 /Height 1 ";
  const std::string resources =
      "/ExtGState << /Half << /ca 0.5 >> /Alpha << /SMask << /S /Alpha /G " + group +
      " >> >> /Dark << /SMask << /S /Luminosity /BC [1] /G " + group +
      " >> >> /Red << /SMask << /S /Luminosity /BC [1 0 0] /G " + rgb_group +
      " >> >> /None << /SMask /None >> /Same << /SMask /Foo >> >> /XObject << /Stencil " +
      ref(pdf.add_stream(image + "/ImageMask true", "a")) + " /Opaque " +
      ref(pdf.add_stream(image + "/SMaskInData 0 /Mask [1]", "a")) + " /Keyed " +
      ref(pdf.add_stream(image + "/Mask [1 2]", "a")) + " >>";
  // The braces enclose what drawing the mask itself logs. The fill is at [0 0 1 1] even where the
  // masked square is scaled to [0 0 2 2].
  const std::string mask = "{; group 1; " + kFilled + "; ungroup; }";
  expect_calls(
      pdf, resources,
      {
          // The mask stays where it was set, and another type over the same group is another mask.
          {"/Alpha gs /Same gs 2 0 0 2 0 0 cm" + kSquare + ".5 0 0 .5 0 0 cm /Dark gs" + kSquare +
               "/None gs" + kSquare,
           "fill [0 0 2 2] #000000ff alpha; " + mask + "; " + kFilled + " luminosity #000000ff; " +
               mask + "; " + kFilled},
          {"/Red gs" + kSquare, kFilled + " luminosity #ff0000ff; {; }"},
          {"/Half gs /Stencil Do /Opaque Do",
           "stencil [0 0 1 1] #00000080; group 0.5; image [0 0 1 1]; ungroup"},
          {"/Alpha gs /Stencil Do /Opaque Do /Keyed Do",
           "group 1 alpha; " + mask +
               "; stencil [0 0 1 1] #000000ff; ungroup; "
               "group 1 alpha; image [0 0 1 1]; ungroup; image [0 0 1 1]"},
      });
}

// Visibility nests: a shown group within a hidden one stays hidden, and a plain `BMC` and `EMC`
// pair does not end the hiding. Marked content left open or closed once too often in a form does
// not reach the caller. Hidden operators still change the state, so the clip is set and the hidden
// A moves the next one by 0.667.
TEST(Interpret, HidesOptionalContent) {
  PdfBuilder pdf;
  const std::string on = ref(pdf.add("<< /Type /OCG >>"));
  const std::string off = ref(pdf.add("<< /Type /OCG >>"));
  const std::string both = "/OCGs [" + on + " " + off + "]";
  // The two groups are identical dictionaries. They differ by this configuration, which turns
  // everything off and then lists `on` as the exception.
  pdf.catalog_entries =
      "/OCProperties << " + both + " /D << /BaseState /OFF /ON [" + on + "] >> >>";
  const auto member = [&](const std::string& entries) {
    return ref(pdf.add("<< /Type /OCMD " + entries + " >>"));
  };
  // /Opens brings its own /Properties, while /Inherits has no resources and must find /Off in
  // those of the page.
  const std::string resources =
      "/Properties << /On " + on + " /Off " + off + " /AnyOn " + member(both) + " /AllOn " +
      member(both + " /P /AllOn") + " /AnyOff " + member(both + " /P /AnyOff") + " /AllOff " +
      member(both + " /P /AllOff") + " /One " + member("/OCGs " + off) + " >> /XObject << /Off " +
      add_form(pdf, kSquare, "/OC " + off) + " /Opens " +
      add_form(pdf, "/OC /Off BDC", "/Resources << /Properties << /Off " + off + " >> >>") +
      " /Closes " + add_form(pdf, "EMC") + " /Inherits " +
      add_form(pdf, "/OC /Off BDC" + kSquare + "EMC" + kSquare) + " >>";
  expect_calls(
      pdf, resources,
      {
          {"/OC /On BDC /OC /Off BDC /OC /On BDC" + kSquare + "EMC" + kSquare + "EMC" + kSquare,
           kFilled},
          {"EMC /OC /AnyOn BDC /OC /AnyOff BDC" + kSquare, kFilled},
          {"/OC /AllOn BDC" + kSquare + "EMC /OC /AllOff BDC" + kSquare + "EMC /OC /One BDC" +
               kSquare,
           ""},
          {"/Span << /OC " + off + " >> BDC /P BMC EMC" + kSquare, ""},
          {"/Off Do /Opens Do" + kSquare, kFilled},
          {"/Inherits Do", kFilled},
          {"/P BMC /Closes Do /OC /Off BDC EMC EMC" + kSquare, kFilled},
          {"/OC /Off BDC 0 0 9 9 re W n (A) Tj EMC (A) Tj",
           "clip [0 0 9 9]; glyph A 0.667,0; unclip"},
      });
}

// The form has four operators and so stops before its `f`. The page's count is its own: `Do`, `re`
// and `f` use up the three, and the second square is dropped. Were the count shared, the page
// would paint nothing.
TEST(Interpret, CountsOperatorsForEachStream) {
  PdfBuilder pdf;
  const std::string form = add_form(pdf, "q 1 g" + kSquare);
  pdf.add_page("/F Do" + kSquare + kSquare, "/XObject << /F " + form + " >>");
  EXPECT_EQ(trace(pdf.build(), {.max_operator_count = 3}), kFilled);
}

// The page clips, fills, draws an inline image and calls a transparency group, none of which may
// reach the log. The glyph's position shows that the form's matrix is applied all the same.
TEST(Interpret, SendsOnlyGlyphsToATextDevice) {
  PdfBuilder pdf;
  const std::string form = add_form(pdf, "(A) '", kGroup + "/Matrix [1 0 0 1 7 7]");
  pdf.add_page("0 0 9 9 re W f BI /W 1 /H 1 ID a EI /F Do", "/XObject << /F " + form + " >>");
  const auto document = pdf_syntax::open_pdf(pdf.build());
  RecordingDevice device(false);
  device.run(document.pages()[0]);
  EXPECT_EQ(device.log, "glyph A 7,7");
}

// Text in mode 7 paints nothing itself and is reported once something is painted through the clip
// it makes. In the first case the fill comes before the outer `Q`, in the second after it, when
// the clip is gone. In the third a `Q` drops A unpainted, and the `Do` after B counts as painting.
TEST(Interpret, TellsATextDeviceWhichClippingTextIsSeen) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"q BT 7 Tr (A) Tj ET q 0 0 9 9 re f Q Q", "glyph A 0,0"},
      {"q BT 7 Tr (A) Tj ET Q 0 0 9 9 re f", ""},
      {"q BT 7 Tr (A) Tj ET 0 0 9 9 re W n Q BT 7 Tr (B) Tj ET /None Do", "glyph B 0,0"}};
  for (const auto& [content, log] : cases) {
    const auto document = pdf_syntax::open_pdf(fixtures::text_page(content));
    RecordingDevice device(false);
    device.run(document.pages()[0]);
    EXPECT_EQ(device.log, log) << content;
  }
}

// Each loop must be cut where it would enter itself a second time, with the rest still drawn.
TEST(Interpret, BreaksCycles) {
  PdfBuilder pdf;
  // The objects refer to each other before they exist, so the order of the additions below is
  // fixed. If the next number is 5, the three forms take 5 to 7, the shared resources 8 and the
  // form called /Masked 9. Another object added in between would make the references miss.
  const std::string shared = "/Resources " + ref(pdf.next_number() + 3) + " ";
  const std::string self = add_form(pdf, "/Self Do" + kSquare, shared);
  const std::string own_mask = add_form(pdf, "/OwnMask gs" + kSquare, shared + "/Group << >>");
  const std::string masked = add_form(pdf, "/Masked Do", shared + "/Group << >>");
  const std::string resources = "/XObject << /Self " + self + " /Masked " +
                                ref(pdf.next_number() + 1) +
                                " >> /ExtGState << /OwnMask << /SMask << /S /Alpha /G " + own_mask +
                                " >> >> /Again << /SMask << /S /Alpha /G " + masked + " >> >> >>";
  pdf.add("<<" + resources + ">>");
  add_form(pdf, "/Again gs" + kSquare, shared);
  // The mask within the mask stays empty.
  const std::string masked_once = kFilled + " alpha; {; " + kFilled + " alpha; {; }; }";
  expect_calls(pdf, resources,
               {
                   {"/Self Do", kFilled},
                   {"/OwnMask gs" + kSquare, masked_once},
                   // A mask may draw the form that it masks.
                   {"/Masked Do", masked_once},
               });
}

// Each of the 100 forms calls the next one twice, which would be 2^100 calls without a bound. The
// page must still paint its own square afterwards.
TEST(Interpret, BoundsNestingAndGoesOn) {
  PdfBuilder pdf;
  std::string next = add_form(pdf, "");
  for (int level = 0; level < 100; ++level) {
    // The padding makes the budget run out after fewer calls.
    next = add_form(pdf, "/F Do /F Do %" + std::string(20'000, '-'),
                    "/Resources << /XObject << /F " + next + " >> >>");
  }
  // The saves and restores must pair up exactly, however deep they go. One `Q` too many would make
  // the first square black, and one too few would leave the second one white.
  std::string saves;
  std::string restores;
  for (int i = 0; i < 100'000; ++i) {
    saves += "q ";
    restores += "Q ";
  }
  // The small stack of 512 KiB makes nesting that recurses without limit fail here, whatever the
  // size of the main thread's stack.
  support::run_with_stack(512 << 10, [&] {
    expect_calls(pdf, "/XObject << /F " + next + " >>",
                 {
                     {"/F Do" + kSquare, kFilled},
                     {"q 1 g " + saves + restores + kSquare + "Q" + kSquare,
                      "fill [0 0 1 1] #ffffffff; " + kFilled},
                 });
  });
}

}  // namespace
}  // namespace pdf_interpret
