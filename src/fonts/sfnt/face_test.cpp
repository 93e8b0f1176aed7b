/*
 * Checks `Face` and `GlyphReader` against fontTools on real fonts, and against small or hostile
 * fonts made on the spot. The Python scripts run in a temporary workspace, write a font file there
 * and, in the first test, print the expected values, which are read back in the order of the
 * `print` calls. Fonts written in hexadecimal cover missing tables and damaged glyphs. The last
 * test sets a work limit to show that repeated use of a crowded directory is paid for.
 */
#include "fonts/sfnt/face.h"

#include <gtest/gtest.h>

#include <sstream>

#include "base/fixtures/workspace.h"
#include "base/support/work.h"
#include "fonts/sfnt/glyph_reader.h"

namespace sfnt {
namespace {

// Writes a collection, and prints what fontTools finds in its second face.
constexpr std::string_view kDescribeFont = R"py(
from fontTools.pens.boundsPen import BoundsPen
from fontTools.ttLib import TTCollection, TTFont

collection = TTCollection()
collection.fonts = [TTFont(f"/usr/share/fonts/truetype/dejavu/DejaVuSans{style}.ttf",
                           recalcBBoxes=False) for style in ("Mono", "-Bold")]
collection.save("fonts.ttc")
font = collection.fonts[1]
glyphs = font.getGlyphSet()
print(font["hhea"].ascent, font["hhea"].descent, font["OS/2"].usWeightClass)
for character in "AgéǺж€😀":
    name = font.getBestCmap()[ord(character)]
    glyphs[name].draw(pen := BoundsPen(glyphs))
    print(ord(character), font.getGlyphID(name), name, glyphs[name].width,
          *(edge * 1000 / font["head"].unitsPerEm for edge in pen.bounds))
)py";

TEST(Face, AgreesWithFontTools) {
  const fixtures::Workspace workspace;
  std::istringstream expected(workspace.run_python(kDescribeFont));
  const std::string file = workspace.read("fonts.ttc");
  // The collection has two faces, so index 2 is the first that must fail. Face 0 is the monospaced
  // one, which shows that the index picks different tables.
  EXPECT_FALSE(Face::parse(support::as_bytes(file), 2));
  EXPECT_TRUE(Face::parse(support::as_bytes(file), 0).value().metrics().is_monospace);

  const Face face = Face::parse(support::as_bytes(file), 1).value();
  FaceMetrics metrics;
  // The script prints these three first. The seven characters follow, one to a line, and the
  // stream carries on from here.
  expected >> metrics.ascender >> metrics.descender >> metrics.weight;
  EXPECT_EQ(face.metrics().ascender, metrics.ascender);
  EXPECT_EQ(face.metrics().descender, metrics.descender);
  EXPECT_EQ(face.metrics().weight, metrics.weight);

  const GlyphReader reader(face);
  const std::vector<std::string> names = reader.glyph_names();
  for (int i = 0; i < 7; ++i) {
    uint32_t character = 0, glyph = 0, advance = 0;
    std::string name;
    geometry::Rect box;
    // An assertion, because after a failed read the rest of the values would be meaningless.
    ASSERT_TRUE(expected >> character >> glyph >> name >> advance >> box.x0 >> box.y0 >> box.x1 >>
                box.y1);
    SCOPED_TRACE(name);
    EXPECT_EQ(face.glyph_index(character), glyph);
    EXPECT_EQ(face.glyph_advance(glyph), advance);
    EXPECT_EQ(names.at(glyph), name);
    const geometry::Path outline = reader.outline(glyph);
    // The script scales its boxes to 1000 units per em, as the outlines are expected to be. Each
    // box, widened by 0.01, must contain the other, so the edges agree within that margin on all
    // sides.
    EXPECT_TRUE(box.inflated(0.01, 0.01).contains(outline.bounds()));
    EXPECT_TRUE(outline.bounds().inflated(0.01, 0.01).contains(box));
    EXPECT_EQ(outline.verbs().back(), geometry::Verb::Close);
  }
  // The number of glyphs is one more than the last valid index.
  EXPECT_TRUE(reader.outline(face.number_of_glyphs()).empty());
}

// Glyph 0 is a square. Glyphs 1 to 4 add to it: another under 3 and under 5,000 levels of single
// components, and nothing under 3 and under 12 levels of eight components each.
constexpr std::string_view kNestedFont = R"py(
import struct
from fontTools.ttLib import TTFont
from fontTools.ttLib.tables.DefaultTable import DefaultTable

def composite(parts):
    return struct.pack(">5h", -1, 0, 0, 0, 0) + b"".join(
        struct.pack(">3H", 2 if i + 1 == len(parts) else 34, part, 0) for i, part in enumerate(parts))

square = struct.pack(">5h2H4B8h", 1, 0, 0, 9, 9, 3, 0, *[1] * 4, 0, 9, 0, -9, 0, 0, 9, 0)
glyphs = [square] * 5 + [b""]
for top, (leaf, levels, width) in enumerate([(0, 3, 1), (0, 5000, 1), (5, 3, 8), (5, 12, 8)], 1):
    for _ in range(levels):
        glyphs.append(composite([leaf] * width))
        leaf = len(glyphs) - 1
    glyphs[top] = composite([leaf, 0])

offsets = [0]
for glyph in glyphs:
    offsets.append(offsets[-1] + len(glyph))
font = TTFont("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", recalcBBoxes=False)
for tag, data in ("glyf", b"".join(glyphs)), ("loca", struct.pack(f">{len(offsets)}I", *offsets)):
    font[tag] = DefaultTable(tag)
    font[tag].data = data
font.save("nested.ttf")
)py";

// Glyphs 1 to 4 each hold a nested part and then the square directly. Within bounds, both parts
// show up. Beyond them the whole outline is expected to be empty, without even the direct square.
TEST(GlyphReader, BoundsTheComponentsOfAGlyph) {
  const fixtures::Workspace workspace;
  workspace.run_python(kNestedFont);
  const std::string file = workspace.read("nested.ttf");
  const GlyphReader reader(Face::parse(support::as_bytes(file)).value());
  const size_t square = reader.outline(0).points().size();
  // Were the square itself empty, the comparisons below would hold for outlines without points.
  ASSERT_GT(square, 0U);
  // Three levels are followed, so the nested square and the direct one add up.
  EXPECT_EQ(reader.outline(1).points().size(), 2 * square);
  EXPECT_TRUE(reader.outline(2).empty());
  // The 8 * 8 * 8 = 512 nested parts are all empty, so just the direct square has points.
  EXPECT_EQ(reader.outline(3).points().size(), square);
  // Twelve levels of eight would mean 8^12, or about 69 billion parts, though the nesting is
  // shallow. A bound on depth alone would not stop this.
  EXPECT_TRUE(reader.outline(4).empty());
}

TEST(Face, NeedsOnlyADirectory) {
  // The tag "true" and a count of zero tables: twelve bytes are the smallest font that parses.
  const std::string file = fixtures::from_hex("74727565 0000 000000000000");
  const Face face = Face::parse(support::as_bytes(file)).value();
  EXPECT_EQ(face.glyph_advance(0), std::nullopt);
  EXPECT_TRUE(GlyphReader(face).outline(0).empty());
  EXPECT_FALSE(Face::parse(support::as_bytes("%!PS-AdobeFont-1.0: not one")));
}

TEST(Face, IsGarbledIfNeitherPostNorTheGlyphsAreSound) {
  // The first case has an unknown version but a sound glyph. In the second the left edge 9 exceeds
  // the right edge 0. In the third the place 0006 means byte 12, past the 10 bytes of 'glyf'. The
  // last two have bad glyphs but known versions, 2.5 and 3, so they pass.
  const struct {
    std::string post_version, glyph_box, glyph_place;
    bool is_garbled;
  } cases[] = {{"00040000", "0000 0000 0009 0009", "0000", false},
               {"00040000", "0009 0000 0000 0009", "0000", true},
               {"00023000", "0000 0000 0009 0009", "0006", true},
               {"00025000", "0009 0000 0000 0009", "0006", false},
               {"00030000", "0009 0000 0000 0009", "0006", false}};
  for (const auto& c : cases) {
    // The directory takes 12 + 3 * 16 = 60 bytes, so 'post' starts at 0x3C. Its 32 bytes are the
    // version and 56 zero digits; 'glyf' follows at 0x5C with 10 bytes and 'loca' at 0x66 with 2.
    // There is no 'head', so 'loca' is read in its short form.
    const std::string file = fixtures::from_hex(
        "74727565 0003 000000000000"
        "706F7374 00000000 0000003C 00000020"
        "676C7966 00000000 0000005C 0000000A"
        "6C6F6361 00000000 00000066 00000002" +
        c.post_version + std::string(56, '0') + "0001" + c.glyph_box + c.glyph_place);
    EXPECT_EQ(Face::parse(support::as_bytes(file)).value().is_garbled(), c.is_garbled)
        << c.post_version;
  }
}

TEST(Face, PaysForWhatManyFontsRepeat) {
  // A directory of 65,535 tables, all of them nameless.
  const std::string directory = fixtures::from_hex("00010000 FFFF 0000 0000 0000");
  // Tags of zero bytes match no table, so each lookup goes through all the records.
  const std::string crowded = directory + std::string(65'535 * 16, '\0');
  const Face face = Face::parse(support::as_bytes(crowded)).value();

  const auto repeat = [](auto use) {
    // Made anew in each call of `repeat`, so the second expectation starts with the full budget.
    const support::WorkLimit limit(10'000'000);
    for (int i = 0; i < 1000; ++i) use();
  };
  // A lookup costs 2 * 65,535 = 131,070, and without 'OS/2' `metrics` makes four, or 524,280 in
  // all. The twentieth call passes the limit.
  EXPECT_THROW(repeat([&] { (void)face.metrics(); }), support::WorkLimitExceeded);
  EXPECT_THROW(repeat([&] { (void)GlyphReader(face); }), support::WorkLimitExceeded);
}

}  // namespace
}  // namespace sfnt
