/*
 * Makes small fonts for tests and wraps them in PDF objects and pages. A Python script builds them
 * all with fontTools and prints each as a name and hex digits, which sample_font() decodes and
 * keeps. In the text of a PDF object, an @ mark stands for a stream with a font program;
 * add_with_streams() replaces the marks with references. damaged_font() returns its program
 * already in that notation, ready for page_with_font().
 */
#include "draw/pdf-interpret/font/testing/sample_fonts.h"

#include <map>
#include <sstream>

#include "base/fixtures/workspace.h"

namespace pdf_interpret::font {
namespace {

// Each glyph is a box as wide as WIDTHS says, with an advance 500 larger, both in thousandths of
// the em, so a test can tell from either which glyph it got. "A" is 100 wide and advances by 600;
// at 2000 units to the em these become 200 and 1200. The CID-keyed font reuses the widths in
// order, so CID 34 is glyph 3 and has the width of "A". In the faulty font "A" lacks its endchar,
// "eacute" has a byte after it, and the FontMatrix does not fit the 2000 units.
constexpr std::string_view kMakeFonts = R"py(
import io
from fontTools import cffLib
from fontTools.fontBuilder import FontBuilder
from fontTools.misc import eexec
from fontTools.misc.psCharStrings import T1CharString, T2CharString
from fontTools.pens.t2CharStringPen import T2CharStringPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib.tables._c_m_a_p import CmapSubtable

WIDTHS = {".notdef": 10, "space": 20, "hyphen": 30, "A": 100, "eacute": 200, "f_i": 300,
          "Egrave": 400}
UNICODE = {0x20: "space", 0xA0: "space", 0x2D: "hyphen", 0x41: "A", 0xE9: "eacute", 0xC8: "Egrave"}

def box(pen, width):
    pen.moveTo((0, 0)), pen.lineTo((0, 700)), pen.lineTo((width, 700)), pen.lineTo((width, 0))
    pen.closePath()
    return pen

def finish(builder, widths, scale):
    builder.setupHorizontalMetrics({n: ((w + 500) * scale, 0) for n, w in widths.items()})
    builder.setupHorizontalHeader(ascent=800 * scale, descent=-200 * scale)
    builder.setupPost()
    file = io.BytesIO()
    builder.save(file)
    return file.getvalue()

def true_type(*subtables):
    builder = FontBuilder(2000)
    builder.setupGlyphOrder(list(WIDTHS))
    builder.setupGlyf({n: box(TTGlyphPen(None), 2 * w).glyph() for n, w in WIDTHS.items()})
    builder.setupCharacterMap({})
    tables = builder.font["cmap"].tables = []
    for platform, encoding, format, mapping in subtables:
        tables.append(table := CmapSubtable.newSubtable(format))
        table.platformID, table.platEncID, table.language = platform, encoding, 0
        table.cmap = mapping
    return finish(builder, WIDTHS, 2)

def cff(name, widths, is_cid_keyed):
    builder = FontBuilder(1000, isTTF=False)
    builder.setupGlyphOrder(list(widths))
    glyphs = {n: box(T2CharStringPen(w + 500, None), w).getCharString() for n, w in widths.items()}
    builder.setupCFF("Sample", {}, glyphs, {})
    if is_cid_keyed:
        top = builder.font["CFF "].cff.topDictIndex[0]
        top.ROS, top.CIDCount = ("Adobe", "Identity", 0), 846
        top.FDArray, top.FDSelect = cffLib.FDArrayIndex(), cffLib.FDSelect()
        top.FDArray.append(cffLib.FontDict())
        top.FDArray[0].Private = top.Private
        top.FDSelect.gidArray = [0] * len(widths)
        del top.Private
    print("Wrapped" + name, finish(builder, widths, 1).hex())
    print(name, builder.font.getTableData("CFF ").hex())

def faulty_cff():
    builder = FontBuilder(2000, isTTF=False)
    builder.setupGlyphOrder(list(WIDTHS))
    glyphs = {n: box(T2CharStringPen(None, None), 2 * w).getCharString() for n, w in WIDTHS.items()}
    glyphs["A"].program.remove("endchar")
    glyphs["eacute"].compile()
    glyphs["eacute"] = T2CharString(glyphs["eacute"].bytecode + b"\x0b")
    builder.setupCFF("Sample", {"FontMatrix": [0.001, 0, 0, 0.001, 0, 0]}, glyphs, {})
    return finish(builder, WIDTHS, 2)

def type1():
    private = (b"seed dup /Private 8 dict dup begin /RD {string currentfile exch readstring pop} def"
               b" /ND {def} def /password 5839 def /BlueValues [] def\n"
               b"2 index /CharStrings 7 dict dup begin\n")
    for name, w in WIDTHS.items():
        glyph = T1CharString(program=[0, w + 500, "hsbw", 0, "hmoveto", 700, "vlineto", w,
                                      "hlineto", -700, "vlineto", "closepath", "endchar"])
        glyph.compile()
        code = eexec.encrypt(b"seed" + glyph.bytecode, 4330)[0]
        private += b"/%s %d RD %s ND\n" % (name.encode(), len(code), code)
    private += b"end end readonly put put mark currentfile closefile\n"
    return (b"%!PS-AdobeFont-1.0: Sample\n/FontName /Sample def /FontType 1 def\n"
            b"/FontMatrix [0.001 0 0 0.001 0 0] def /FontBBox {0 0 400 700} def\n"
            b"/Encoding StandardEncoding def\ncurrentfile eexec\n"
            + eexec.encrypt(private, 55665)[0] + b"0" * 512 + b"\ncleartomark\n")

print("Type1", type1().hex())
print("TrueType", true_type((1, 0, 0, {0x8E: "eacute", 0xE9: "Egrave"}), (3, 1, 4, UNICODE)).hex())
print("SymbolTrueType", true_type((3, 0, 4, {0xF041: "A", 0xF0E9: "eacute"})).hex())
cff("Cff", WIDTHS, False)
print("FaultyWrappedCff", faulty_cff().hex())
cids = [".notdef", *(f"cid{cid:05}" for cid in (1, 14, 34, 843, 844, 845))]
cff("CidCff", dict(zip(cids, WIDTHS.values())), True)
)py";

}  // namespace

const std::string& sample_font(std::string_view name) {
  // The script runs once per process, at the first request for any font, since a Python start for
  // each would be slow.
  static const auto fonts = [] {
    std::map<std::string, std::string> made;
    std::istringstream lines(fixtures::Workspace().run_python(kMakeFonts));
    // Neither names nor digits contain spaces, so the output splits into pairs.
    for (std::string key, digits; lines >> key >> digits;) made[key] = fixtures::from_hex(digits);
    return made;
  }();
  // An unknown name throws std::out_of_range.
  return fonts.at(std::string(name));
}

std::string damaged_font(std::string_view name) {
  std::string program = sample_font(name);
  // "700 100 -700 vlineto", whose operator is replaced.
  program[program.find("\xF9\x50\xEF\xFD\x50\x07") + 5] = '\x0C';
  return "@(" + program + ")@";
}

// "@Cff " stands for a sample font by name and "@(...)@" for the bytes between the marks. Each
// becomes a stream of its own, added before the object that refers to it.
int add_with_streams(fixtures::PdfBuilder& pdf, std::string_view object) {
  std::string text;
  for (size_t mark; (mark = object.find('@')) != std::string_view::npos;) {
    text += object.substr(0, mark);
    object.remove_prefix(mark + 1);
    if (object.starts_with('(')) {
      // The bytes end at the first ")@", so they must not contain that pair themselves.
      const size_t end = object.find(")@");
      text += fixtures::ref(pdf.add_stream("", object.substr(1, end - 1)));
      object.remove_prefix(end + 2);
    } else {
      // A name has to be followed by a space, which stays in the text to part the reference from
      // what comes next.
      const size_t end = object.find(' ');
      text += fixtures::ref(pdf.add_stream("", sample_font(object.substr(0, end))));
      object.remove_prefix(end);
    }
  }
  // What is left of `object` here is the text after the last mark.
  return pdf.add(text.append(object));
}

// `font` holds the entries of the font dictionary without its brackets or /Type, and `content`
// must select the font as /F.
std::string page_with_font(std::string_view font, std::string_view content) {
  fixtures::PdfBuilder pdf;
  const int number = add_with_streams(pdf, "<< /Type /Font " + std::string(font) + " >>");
  pdf.add_page(content, "/Font << /F " + fixtures::ref(number) + " >>");
  return pdf.build();
}

}  // namespace pdf_interpret::font
