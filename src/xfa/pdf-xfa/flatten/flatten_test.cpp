/*
 * Flattens small forms and examines the result with other programs: qpdf checks the file,
 * pdftotext and pdfinfo read it, and Python scripts with PyMuPDF report pixels, words and fonts. A
 * test builds its form with invoice_xdp and form_file, calls open to flatten it into out.pdf, and
 * then queries that file, so open has to come first. Expected positions are in points and follow
 * from the widths, insets and font sizes in the form, with Courier letters 0.6 em wide. The last
 * two tests expect errors and call flatten directly.
 */
#include "xfa/pdf-xfa/flatten/flatten.h"

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "base/fixtures/workspace.h"
#include "base/support/work.h"
#include "xfa/pdf-xfa/testing/form_file.h"
#include "xfa/pdf-xfa/testing/test_form.h"

namespace pdf_xfa {
namespace {

using ::testing::AllOf;
using ::testing::AnyOf;
using ::testing::HasSubstr;
using ::testing::Not;

// Opening has to succeed here, while a failure to flatten comes back as the error, for the tests
// that expect one.
Result<std::string> flatten(std::string_view file) {
  const auto pdf = pdf_syntax::Pdf::open(pdf_syntax::PdfData(support::to_vector(file))).value();
  TRY_ASSIGN(const auto bytes, flatten_xfa_to_pdf(pdf));
  return std::string(support::as_text(bytes));
}

// Other tools' view of a flattened form.
class Flattened : public ::testing::Test {
 protected:
  // Overwrites out.pdf, so a test may open several forms in turn and its queries see the latest.
  void open(std::string_view file) {
    folder.write("out.pdf", flatten(file).value());
    folder.run("qpdf --check out.pdf");
  }
  std::string words() const { return folder.run("pdftotext -raw out.pdf - | tr '\\n\\f' '  '"); }
  // "r g b" for each point of a page, in a row.
  std::string colors(int page, std::string_view points) const {
    // Pages count from 0. The points are pasted into a Python list, so a caller may also pass a
    // starred generator. At the default resolution of 72 dpi a pixel is one point.
    return folder.run_python(fmt::format(R"(
import fitz
document = fitz.open("out.pdf")
picture = document[{}].get_pixmap()
print(*(picture.pixel(x, y) for x, y in [{}]), end=""))",
                                         page, points));
  }

  fixtures::Workspace folder;
};

// Row n counts for n, so the total is 200 * 201 / 2 = 20100. The Chinese character comes out as a
// question mark, and the seven characters of the password as asterisks.
TEST_F(Flattened, AnInvoiceHasEveryRowOnceAndItsTotal) {
  const std::string file = form_file(invoice_xdp(200, "", R"(
    <draw><value><text>Zoë Łukasiewicz 中 Constanța</text></value></draw>
    <field w="90pt" h="16pt"><ui><passwordEdit/></ui><value><text>hunter2</text></value></field>)"));
  open(file);

  std::string expected;
  for (int row = 1; row <= 200; ++row) expected += fmt::format("item {0} {0} ", row);
  std::string shown = words();
  for (size_t at; (at = shown.find("  ")) != std::string::npos;) shown.erase(at, 1);
  EXPECT_EQ(shown, expected + "Total 20100 Zoë Łukasiewicz ? Constanța ******* ");
  EXPECT_THAT(folder.run("pdfinfo out.pdf"), HasSubstr("400 x 300 pts"));
  // Flattening the same file again has to give the same bytes.
  EXPECT_EQ(flatten(file).value(), folder.read("out.pdf"));
}

// The ranges leave out their ends and hold 49 + 3 + 20 + 44 + 96 + 90 = 302 letters, against the
// 256 codes of a single byte.
TEST_F(Flattened, LettersOfEveryAlphabetStandSideBySide) {
  // More letters than one font has codes.
  const std::string alphabets = R"(
ranges = [(0x100, 0x131), (0x388, 0x38B), (0x38E, 0x3A2), (0x3A3, 0x3CF), (0x400, 0x460),
          (0x1EA0, 0x1EFA)]
alphabets = ["".join(map(chr, range(*ends))) for ends in ranges]
)";
  // Three faces with six texts each, 10 points apart and 8 high, so that no two boxes overlap. The
  // last starts at 90 + 120 + 50 = 260 points.
  open(form_file(invoice_xdp(1, folder.run_python(alphabets + R"(
for i, face in enumerate(["Arial", "Times New Roman", "Courier New"]):
    for j, text in enumerate(alphabets):
        print(f"<draw y='{90 + 60 * i + 10 * j}pt' w='360pt' h='8pt'>"
              f"<font typeface='{face}' size='4pt'/><value><text>{text}</text></value></draw>"))"))));
  // Each text must be found whole once per face. A step is the distance between the origins of
  // neighbouring letters, and one from 0 to 0.8 would mean that they are printed over each other.
  EXPECT_EQ(folder.run_python(alphabets + R"(
import fitz
document = fitz.open("out.pdf")
blocks = document[0].get_text("rawdict")["blocks"]
spans = [span for block in blocks for line in block["lines"] for span in line["spans"]]
letters = [letter for span in spans for letter in span["chars"] if letter["c"] != " "]
shown = "".join(letter["c"] for letter in letters)
steps = [b["origin"][0] - a["origin"][0] for a, b in zip(letters, letters[1:])]
print([shown.count(text) for text in alphabets], any(0 <= step < 0.8 for step in steps)))"),
            "[3, 3, 3, 3, 3, 3] False\n");
}

TEST_F(Flattened, MasterPageImagesAndShapesAppearOnEveryPage) {
  const auto image = [&](std::string_view arguments, std::string_view format) {
    return folder.run_python(fmt::format(R"(
import base64, io
from PIL import Image
file = io.BytesIO()
Image.new({}).save(file, "{}")
print(base64.encodebytes(file.getvalue()).decode()))",
                                         arguments, format));
  };
  // An alpha of 51 out of 255 is a fifth, so the blue image over white gives 255 * 0.8 = 204 for
  // red and green.
  open(form_file(invoice_xdp(20, fmt::format(R"(
    <draw w="40pt" h="40pt"><value><image>{}</image></value></draw>
    <field x="50pt" w="40pt" h="40pt"><ui><imageEdit/></ui><value><image>{}</image></value></field>
    <draw x="100pt" w="40pt" h="40pt"><value>
      <arc sweepAngle="180"><fill><color value="0,255,0"/></fill></arc></value></draw>)",
                                             image("'RGBA', (8, 4), (0, 0, 255, 51)", "PNG"),
                                             image("'L', (8, 8), 128", "JPEG")))));
  // Of what shines through, MuPDF rounds either up or down.
  EXPECT_THAT(colors(1, "(20, 10),"), AnyOf("(204, 204, 255)", "(205, 205, 255)"));
  // The first image is twice as wide as high and fills the upper 20 of its 40 points, which leaves
  // (20, 30) white. The JPEG is square and covers its field, and the arc's half turn is the upper
  // half of its circle.
  EXPECT_EQ(colors(1, "(20, 30), (70, 30), (120, 10), (120, 30)"),
            "(255, 255, 255) (128, 128, 128) (0, 255, 0) (255, 255, 255)");
  // A single match means that the JPEG is stored once, though it is drawn on more than one page,
  // and keeps its encoding.
  EXPECT_EQ(folder.run("grep -ao /DCTDecode out.pdf"), "/DCTDecode\n");
}

// The header declares one grey pixel, which takes two bytes: a filter byte and a sample. With
// exactly those the black pixel is drawn; with a million bytes the image is dropped and the page
// stays white.
TEST_F(Flattened, APngThatHoldsFarMoreThanItsPixelsIsLeftOut) {
  for (const auto& [size, color] : {std::pair(2, "(0, 0, 0)"), {1'000'000, "(255, 255, 255)"}}) {
    const std::string png = folder.run_python(fmt::format(R"(
import base64, struct, zlib
chunks = [b"IHDR" + struct.pack(">2IBI", 1, 1, 8, 0), b"IDAT" + zlib.compress(bytes({})), b"IEND"]
print(base64.b64encode(b"\x89PNG\r\n\x1a\n" + b"".join(
    struct.pack(">I", len(c) - 4) + c + struct.pack(">I", zlib.crc32(c)) for c in chunks)).decode()))",
                                                          size));
    open(form_file(invoice_xdp(
        1, R"(<draw w="40pt" h="40pt"><value><image>)" + png + "</image></value></draw>")));
    EXPECT_EQ(colors(0, "(20, 20),"), color);
  }
}

// Index 0 is red, and index 200 lies beyond the palette of one colour. In the bitmaps the pixels
// begin at 14 + 12 + 3 = 29 or 14 + 40 + 4 = 58, depending on the header. The third file gives 0
// instead and still has to be read.
TEST_F(Flattened, AColourBeyondThePaletteIsBlack) {
  // Each shows a red pixel, and one of a colour that its palette lacks.
  const std::string draws = folder.run_python(R"(
import base64, struct, zlib
def bmp(header, colour, offset):
    return b"BM" + struct.pack("<3I", 0, 0, offset) + header + colour + b"\0\xC8\0\0"
old = struct.pack("<I4H", 12, 2, 1, 1, 8)
new = struct.pack("<3I2H6I", 40, 2, 1, 1, 8, 0, 0, 0, 0, 1, 0)
chunks = [b"IHDR" + struct.pack(">2I5B", 2, 1, 8, 3, 0, 0, 0), b"PLTE\xFF\0\0",
          b"IDAT" + zlib.compress(b"\0\0\xC8"), b"IEND"]
png = b"\x89PNG\r\n\x1a\n" + b"".join(
    struct.pack(">I", len(c) - 4) + c + struct.pack(">I", zlib.crc32(c)) for c in chunks)
files = [bmp(old, b"\0\0\xFF", 29), bmp(new, b"\0\0\xFF\0", 58), bmp(new, b"\0\0\xFF\0", 0), png]
for i, file in enumerate(files):
    print(f'<draw x="{50 * i}pt" w="40pt" h="20pt"><value><image>'
          f'{base64.b64encode(file).decode()}</image></value></draw>'))");
  open(form_file(invoice_xdp(1, draws)));
  // Each image spreads two pixels over 40 points, so 5 falls into the left one and 35 into the
  // right.
  EXPECT_EQ(
      colors(0, "*((50 * i + x, 10) for i in range(4) for x in (5, 35))"),
      "(255, 0, 0) (0, 0, 0) (255, 0, 0) (0, 0, 0) (255, 0, 0) (0, 0, 0) (255, 0, 0) (0, 0, 0)");
}

// The first value equals the button's item, so it is on; "no" does not match it. The item's text
// only names a state and must not be printed.
TEST_F(Flattened, OnlyAButtonThatIsOnCarriesItsMark) {
  const auto button = [](int x, std::string_view value) {
    return fmt::format(R"(<field x="{}pt" w="20pt" h="20pt"><ui><checkButton mark="square"/></ui>
      <items><text>yes</text></items><value><text>{}</text></value></field>)",
                       x, value);
  };
  open(form_file(invoice_xdp(1, button(0, "yes") + button(30, "no"))));
  EXPECT_EQ(colors(0, "(15, 10), (45, 10)"), "(0, 0, 0) (255, 255, 255)");
  EXPECT_THAT(words(), Not(HasSubstr("yes")));
}

TEST_F(Flattened, AButtonStandsAtTheRightOfItsFieldUnlessACaptionDoes) {
  const auto button = [](int x, std::string_view border, std::string_view caption) {
    return fmt::format(R"(<field x="{}pt" w="60pt" h="20pt"><margin rightInset="10pt"/>
      <ui><checkButton size="20pt"><border{}><edge/><fill><color value="255,0,0"/></fill></border></checkButton></ui>
      {}</field>)",
                       x, border, caption);
  };
  const std::string_view caption =
      R"(<caption placement="right" reserve="20pt"><value><text>.</text></value></caption>)";
  open(form_file(invoice_xdp(
      1, button(0, "", "") + button(100, "", caption) + button(200, " presence='hidden'", ""))));
  const std::string white = " (255, 255, 255)";
  // The first field's content ends at 60 - 10 = 50, so its button covers 30 to 50. In the second
  // the caption takes the right side, and the button stands at the left, from 100 to 120.
  EXPECT_EQ(
      colors(0, "(28, 10), (32, 10), (48, 10), (52, 10), (102, 10), (118, 10), (122, 10)"),
      white.substr(1) + " (255, 0, 0) (255, 0, 0)" + white + " (255, 0, 0) (255, 0, 0)" + white);
  // The third button would cover 230 to 250, but a hidden border takes its fill with it.
  EXPECT_EQ(colors(0, "*((x, 10) for x in (230, 240, 250))"), white.substr(1) + white + white);
}

TEST_F(Flattened, AGrowableFieldShowsAllOfItsValue) {
  open(form_file(invoice_xdp(1, R"(<field w="100pt"><ui><textEdit multiLine="1"/></ui>
      <margin topInset="9pt" bottomInset="9pt" leftInset="20pt" rightInset="20pt"/>
      <caption placement="top"><value><text>Notes</text></value></caption><font typeface="Courier"/>
      <value><text>aaaa bbbbb cccc ddddd</text></value></field>)")));
  // Ten characters fill a line, and the first follows the margin and the caption's 12 points.
  const std::string places = folder.run_python(R"(
import fitz
document = fitz.open("out.pdf")
for word in document[0].get_text("words")[1:5]:
    print(round(word[0]), int((word[1] + word[3]) / 2 - 21) // 12, end=" "))");
  // The insets leave 60 of the 100 points. So "aaaa bbbbb" fills the first line, and its second
  // word starts at 20 + 5 * 6 = 50. The slice passes over the caption's word.
  EXPECT_EQ(places, "20 0 50 0 20 1 50 1 ");
}

// Without the frame, 62 points would hold "aaaa bbbbb" on one line. The remaining 58 do not, so
// each of the four words takes a line and the next draw lands on the fifth.
TEST_F(Flattened, AGrowableFieldHasRoomForAFramedValue) {
  open(form_file(invoice_xdp(1, "", R"(<field w="62pt"><font typeface="Courier"/>
      <ui><textEdit multiLine="1"><border><edge/></border></textEdit></ui>
      <value><text>aaaa bbbbb cccc ddddd</text></value></field><draw><value><text>below</text></value></draw>)")));
  // The frame takes two points at either side, which leaves less than ten letters need.
  EXPECT_EQ(folder.run_python(R"(
import fitz
document = fitz.open("out.pdf")
tops = [word[1] for word in document[0].get_text("words")][-5:]
print(*(round((top - tops[0]) / 12) for top in tops)))"),
            "0 1 2 3 4\n");
}

// The caption breaks into "one two", "three four" and "five six". At its minimum height of 12
// points the field would leave "below" at 1 instead of 3.
TEST_F(Flattened, AGrowableFieldIsAsHighAsItsCaption) {
  open(form_file(invoice_xdp(1, "", R"(<field w="200pt" minH="12pt">
      <caption reserve="60pt"><font typeface="Courier"/><value><text>one two three four five six</text></value>
      </caption></field><draw><value><text>below</text></value></draw>)")));
  // Ten characters fill a line of the caption.
  EXPECT_EQ(folder.run_python(R"(
import fitz
document = fitz.open("out.pdf")
tops = {word[4]: word[1] for word in document[0].get_text("words")}
print(*(round((tops[word] - tops["one"]) / 12) for word in ["two", "three", "five", "below"])))"),
            "0 1 2 3\n");
}

// The longest caption has 23 characters and takes 138 points. In a narrower field it would wrap,
// and the search for the whole line would fail.
TEST_F(Flattened, AFieldWithoutAWidthIsAsWideAsTheCaptionAcrossIt) {
  const auto fields = [](std::string_view layout) {
    return fmt::format(
        R"(<subform w="360pt" layout="{}"><field minH="30pt"><font typeface="Courier"/>
      <caption placement="top"><value><text>{} alive or dead?</text></value></caption></field></subform>)",
        layout, layout);
  };
  open(form_file(invoice_xdp(1, "", fields("position") + fields("lr-tb") + fields("tb"))));
  EXPECT_THAT(folder.run("pdftotext -layout out.pdf -"),
              AllOf(HasSubstr("position alive or dead?"), HasSubstr("lr-tb alive or dead?"),
                    HasSubstr("tb alive or dead?")));
}

TEST_F(Flattened, AFieldAndItsWidgetBothHaveTheirBorders) {
  open(form_file(invoice_xdp(1, R"(<field x="10pt" y="5pt" w="100pt" h="30pt">
      <border><edge thickness="4pt"><color value="255,0,0"/></edge></border>
      <caption reserve="50pt"><value><text>.</text></value></caption>
      <ui><textEdit><border><edge presence="hidden"/><fill><color value="0,0,255"/></fill></border></textEdit></ui>
      </field>)")));
  // The pixel at 10 lies on the field's edge, the one at 40 in the 50 points reserved for the
  // caption, and the one at 90 in the widget, whose fill is drawn although its edge is hidden.
  EXPECT_EQ(colors(0, "(10, 20), (40, 10), (90, 20)"), "(255, 0, 0) (255, 255, 255) (0, 0, 255)");
}

TEST_F(Flattened, AnInvisibleFieldLeavesItsRoomBlank) {
  const auto red = [](std::string_view presence) {
    return fmt::format(R"(<field presence="{}" w="100pt" h="30pt">
      <border><fill><color value="255,0,0"/></fill></border></field>)",
                       presence);
  };
  open(form_file(invoice_xdp(1, "",
                             R"(<subform layout="lr-tb" w="400pt">)" + red("hidden") +
                                 red("invisible") + red("visible") + "</subform>")));
  // The hidden field takes no room and the invisible one takes 100 points, so the visible one
  // comes second in the row. If the hidden one took room too, the red would move 100 points to the
  // right and reach 250.
  EXPECT_EQ(colors(0, "(50, 100), (150, 100), (250, 100)"),
            "(255, 255, 255) (255, 0, 0) (255, 255, 255)");
}

// The text needs 11 * 6 = 66 points and the box has 60. With the height of one line it is
// squeezed; with 24 points there is room for two lines, so it wraps instead.
TEST_F(Flattened, ALabelIsCondensedBeforeItRunsOutOfItsBox) {
  const auto label = [](int y, int height) {
    return fmt::format(R"(<draw y="{}pt" w="60pt" h="{}pt"><font typeface="Courier"/>
      <value><text>eleven long</text></value></draw>)",
                       y, height);
  };
  open(form_file(invoice_xdp(1, label(0, 12) + label(20, 24))));
  EXPECT_THAT(folder.run("pdftotext -raw out.pdf -"), HasSubstr("eleven long\neleven\nlong\n"));
}

// After the first 54 points, a blank and "four" would need 30 more, and the box is 66 wide, so the
// word wraps. The right-aligned 5 starts at 10 + 66 - 6 = 70, and the margin puts the 6 at 10 + 12
// = 22. Below the taller first line the baselines are 12 points apart.
TEST_F(Flattened, EveryWordOfRichTextIsInItsOwnStyle) {
  open(form_file(invoice_xdp(
      1, R"(<draw x="10pt" y="10pt" w="66pt" h="70pt"><font typeface="Courier" size="10pt"/>
      <value><exData contentType="text/html"><body>
        <p>one<b> two</b><span style="color:#ff0000;font-size:20pt">x</span> <i>four</i></p>
        <p style="text-align:right">5</p><p style="margin-left:12pt">6</p></body></exData></value></draw>
      <field x="110pt" y="10pt" w="90pt" h="20pt"><font typeface="Courier"/><caption><value>
        <exData contentType="text/html"><body><p>A <b>label</b></p></body></exData></value></caption></field>)")));
  // Letters are 0.6 em wide, so that the first line takes 54 points, and the second the next 24.
  EXPECT_EQ(folder.run_python(R"(
import fitz
document = fitz.open("out.pdf")
blocks = document[0].get_text("dict")["blocks"]
for span in [span for block in blocks for line in block["lines"] for span in line["spans"]]:
    x, y = span["origin"]
    if "Courier" in span["font"]:
        print(span["text"].strip(), span["font"], span["size"], hex(span["color"]), round(x), round(y)))"),
            "one Courier 10.0 0x0 10 27\n"
            "two Courier-Bold 10.0 0x0 28 27\n"
            "x Courier 20.0 0xff0000 52 27\n"
            "four Courier-Oblique 10.0 0x0 10 42\n"
            "5 Courier 10.0 0x0 70 54\n"
            "6 Courier 10.0 0x0 22 66\n"
            "A Courier 10.0 0x0 110 18\n"
            "label Courier-Bold 10.0 0x0 122 18\n");
}

// The alignment applies to the value alone: it ends at 10 + 200 = 210 and sits near the bottom at
// 60, while the label stays in the field's top left corner.
TEST_F(Flattened, ACaptionStandsAtItsTopLeftWhereverTheValueIs) {
  open(form_file(invoice_xdp(
      1, R"(<field x="10pt" y="10pt" w="200pt" h="50pt"><para hAlign="right" vAlign="bottom"/>
      <caption reserve="100pt"><value><text>label</text></value></caption>
      <value><text>value</text></value></field>)")));
  EXPECT_EQ(folder.run_python(R"(
import fitz
document = fitz.open("out.pdf")
words = {word[4]: word for word in document[0].get_text("words")}
label, value = words["label"], words["value"]
print(round(label[0]), label[3] < 25, round(value[2]), value[1] > 45))"),
            "10 True 210 True\n");
}

TEST_F(Flattened, TurnedTextStandsUpright) {
  // Each turns around its top left corner, so that one ends where the other starts.
  open(form_file(invoice_xdp(1, R"(<draw x="100pt" y="40pt" w="40pt" h="12pt" rotate="90">
      <value><text>up</text></value></draw><draw x="100pt" y="40pt" w="40pt" h="12pt" rotate="270">
      <value><text>down</text></value></draw>)")));
  // Angles run counterclockwise: at 90 the text reads upwards and lies to the right of x = 100,
  // and at 270 it reads downwards and lies to the left.
  EXPECT_EQ(folder.run_python(R"(
import fitz
document = fitz.open("out.pdf")
lines = [line for block in document[0].get_text("dict")["blocks"] for line in block["lines"]]
for line in lines[:2]:
    x0, y0, x1, y1 = line["bbox"]
    print(line["spans"][0]["text"], *line["dir"], (x0 + x1) / 2 > 100, round(y0), round(y1)))"),
            "up 0.0 -1.0 True 29 40\ndown 0.0 1.0 False 40 64\n");
}

// The table states no width, so its fill goes by the one column of 100 points. The right edge has
// to fall between the two pixels.
TEST_F(Flattened, ATablesFillEndsWithItsColumns) {
  open(form_file(invoice_xdp(1, "", R"(<subform layout="table" columnWidths="100pt">
      <border><fill><color value="255,0,0"/></fill></border>
      <subform layout="row"><draw h="40pt"/></subform></subform>)")));
  EXPECT_EQ(colors(0, "(110, 100), (130, 100)"), "(255, 0, 0) (255, 255, 255)");
}

TEST_F(Flattened, WhatCannotBeShownIsAnError) {
  // The text to replace must occur in the invoice, since replace throws when find gives npos.
  const auto changed = [](std::string_view from, std::string_view to) {
    std::string xdp = invoice_xdp(1);
    return form_file(xdp.replace(xdp.find(from), from.size(), to));
  };
  // A root without children yields no packets, and 1000 inches are 72,000 points. The mismatched
  // end tag passes the tag scanner, which compares no names, and fails in the XML parser.
  const std::pair<std::string, XfaError::Kind> cases[] = {
      {form_file("<xdp/>"), XfaError::Kind::PacketNotFound},
      {changed("400pt", "1000in"), XfaError::Kind::RenderFailed},
      {changed("</what>", "</which>"), XfaError::Kind::XmlParse}};
  for (const auto& [file, kind] : cases) {
    const auto result = flatten(file);
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().kind, kind) << result.error().message();
  }
}

// The inputs are a million elements in 4 MB, 9000 rows of 1000 characters, which makes 9 million,
// and a reference with five million dots. The complaint shows which check refused each.
TEST(Flatten, RefusesWhatWouldTakeGigabytes) {
  const std::string rows = R"(<subform name="s"><occur min="9000"/><draw><value><text>)" +
                           repeat("a ", 500) + "</text></value></draw></subform>";
  const std::string path = R"(<field><bind ref=")" + repeat("a.", 5'000'000) + R"(a"/></field>)";
  const std::pair<std::string, std::string_view> cases[] = {
      {repeat("<a/>", 1'000'000), "the document is too large"},
      {rows, "too much text"},
      {path, "far more work than its size warrants"}};
  const support::WorkLimit limit(5'000'000'000);
  for (const auto& [content, complaint] : cases) {
    const auto result = flatten(form_file(invoice_xdp(1, "", content)));
    ASSERT_FALSE(result) << complaint;
    EXPECT_THAT(result.error().message(), HasSubstr(complaint));
  }
}

}  // namespace
}  // namespace pdf_xfa
