/*
 * Builds small Type 1 programs from readable charstring source, parses them and compares what they
 * draw, as text, with the expected path. One test does this with real fonts and takes its
 * expectation from fontTools. The others vary the cleartext, the form of the ciphertext, the
 * damage among the entries, the charstrings or the number of eexec tokens.
 */
#include "fonts/pdf-font/font/type1/table.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "base/support/binary_text.h"
#include "fonts/pdf-font/testing/fonts.h"

namespace pdf_font::font::type1 {
namespace {

using testing::type1_binary;
using testing::type1_program;

std::optional<Table> parse(std::string_view data) { return Table::parse(support::as_bytes(data)); }

// The recorder ends a verb with a space, so a glyph that breaks off after a move reads "M1,0
// failed".
std::string draw(const Table& table, std::string_view name) {
  testing::OutlineRecorder recorder;
  const bool complete = table.outline(name, recorder);
  return recorder.text() + (complete ? "" : "failed");
}

std::string glyph(const std::string& name, std::string_view source) {
  return "/" + name + type1_binary(source) + "ND\n";
}

std::string subr(int number, std::string_view source) {
  return fmt::format("dup {}{}NP\n", number, type1_binary(source));
}

// A subroutine, and the glyph a, which calls it.
std::string sound_section() {
  return "/Subrs 1 array " + subr(0, "7 hmoveto return") + "ND /CharStrings 1 dict dup begin " +
         glyph("a", "0 500 hsbw 0 callsubr endchar") + "end ";
}

TEST(Type1, RealFontsMatchFontTools) {
  for (const auto file : {testing::kPfaFile, testing::kPfbFile}) {
    const Table table = parse(testing::read_file(file)).value();
    std::string listing;
    for (const auto name : table.glyph_names()) {
      listing += fmt::format("{} {} {}\n", name, draw(table, name), *table.glyph_width(name));
    }
    // One comparison covers names, order, outlines and widths; a glyph that fails adds "failed" to
    // its line and breaks the match.
    EXPECT_EQ(listing,
              fixtures::Workspace().run_python(fmt::format(R"({}
from fontTools.t1Lib import T1Font
for name, glyph in T1Font("{}").getGlyphSet().items():
    print(name, describe(glyph), "%g" % glyph.width))",
                                                           testing::kDescribeGlyph, file)));
  }
}

TEST(Type1, ReadsMatrixAndEncoding) {
  // 8#101 is 65. The entry for 66 stands in a comment, and the loop that stores .notdef must not
  // give it a name either.
  const Table table = parse(type1_program(R"(/FontMatrix [+.002 0 2e-4 0.002 0 0] def
      /Encoding 256 array 0 1 255 {1 index exch /.notdef put} for % dup 66 /b put
      dup 8#101 /a put readonly def)",
                                          sound_section()))
                          .value();
  EXPECT_EQ(table.font_matrix(), (FontMatrix{0.002f, 0, 0.0002f, 0.002f, 0, 0}));
  EXPECT_EQ(table.code_to_string(65), "a");
  EXPECT_EQ(table.code_to_string(66), std::nullopt);
  EXPECT_EQ(parse(type1_program("", sound_section()))->code_to_string(194), "acute");

  // Four matrix entries, or a code above 255, lose the whole font although its glyphs are sound.
  for (const char* bad : {"/FontMatrix [1 0 0 1] def", "/Encoding 256 array dup 300 /a put def"}) {
    EXPECT_FALSE(parse(type1_program(bad, sound_section()))) << bad;
  }
}

TEST(Type1, FindsTheCiphertextInEveryForm) {
  const std::string plain = type1_program("", sound_section());
  const std::string head = plain.substr(0, plain.find("eexec") + 6);
  const std::string cipher = plain.substr(head.size());
  // The size is written low byte first and in two bytes, so `data` must stay below 65536 bytes.
  const auto segment = [](char type, const std::string& data) {
    const auto size = data.size();
    return std::string{'\x80', type, static_cast<char>(size), static_cast<char>(size >> 8), 0, 0} +
           data;
  };
  // The line break at 9 splits the hex pair of the fifth byte. A first cipher byte of NUL or form
  // feed looks like white space but belongs to the data, whereas the NUL added after the head does
  // not.
  const std::string forms[] = {
      head + support::to_hex(support::as_bytes(cipher)).insert(9, "\r\n") + "\ncleartomark",
      type1_program("", sound_section(), '\0'),
      type1_program("", sound_section(), '\f'),
      head + '\0' + cipher,
      segment(1, head) + segment(2, cipher) + segment(1, std::string(700, '0') + "cleartomark"),
  };
  for (const std::string& form : forms) EXPECT_EQ(draw(parse(form).value(), "a"), "M7,0 ");
}

TEST(Type1, KeepsTheEntriesBeforeDamage) {
  const std::string subrs = "/Subrs 2 array " + subr(0, "7 hmoveto return");
  const std::string glyphs = "/CharStrings 2 dict dup begin " + glyph("a", "0 callsubr endchar");
  // Glyph a has to survive in each of these. Where /Subrs or /CharStrings comes twice, the first
  // must win: with the second subroutine 0, which just returns, a would draw nothing.
  const std::string sections[] = {
      subrs + "readonly def " + glyphs + "end",
      subrs + "dup 1 -5 RD " + glyphs + "/b 900 RD cut off",
      subrs + glyphs + "/b 1 RD x ND /c 3 XX",
      sound_section() + "/Subrs 0 array def /CharStrings 0 dict end",
      // For another resolution.
      subrs + "ND /Subrs 1 array " + subr(0, "return") + "ND " + glyphs + "end",
      "/Subrs 1 array def /CharStrings 1 dict dup begin " + glyph("a", "7 hmoveto endchar"),
  };
  for (const std::string& section : sections) {
    EXPECT_EQ(draw(parse(type1_program("", section)).value(), "a"), "M7,0 ");
  }
}

TEST(Type1, RunsCharstrings) {
  std::string subrs = subr(0, "3 0 callothersubr pop pop setcurrentpoint return");
  // Each of these calls the next twenty times.
  for (int level = 1; level <= 10; ++level) {
    std::string calls;
    // Run in full, level 1 would reach level 10 20^9 times; the case that calls it expects a
    // failure instead.
    for (int i = 0; i < 20 && level < 10; ++i) calls += fmt::format("{} callsubr ", level + 1);
    subrs += subr(level, calls);
  }
  // The acute holds a flex: the seven moves after othersubr 1 become two curves when subroutine 0
  // ends it. The first move sets a reference point, so 3 and -2 together put the first control
  // point 1 to the right of the start.
  const std::string components =
      glyph("a", "30 400 hsbw 5 hmoveto endchar") +
      glyph("grave", "4 6 200 0 sbw 1 hmoveto endchar") +
      glyph("acute",
            "10 200 hsbw 0 hmoveto 0 1 callothersubr 3 hmoveto -2 hmoveto 1 1 rmoveto 1 hmoveto "
            "1 hmoveto -1 vmoveto 1 hmoveto 50 15 0 0 callsubr 5 hlineto endchar");

  // seac places the accent at the glyph's side bearing plus the offset less the accent's bearing:
  // 30 + 100 - 10 = 120, and the acute's own 10 makes 130. With weights 0.25 and 0.75, othersubr
  // 15 blends 10 + 0.75 * 4 = 13 and 20 + 0.75 * 8 = 26.
  const struct {
    std::string_view source, drawn;
    std::optional<float> width;
  } cases[] = {
      {"30 500 hsbw 10 100 200 97 194 seac",
       "M35,0 M130,200 C131,200,132,201,133,201 C134,201,134,200,135,200 L140,200 ", 500},
      {"30 500 hsbw 4 100 200 97 193 seac", "M35,0 M131,206 ", 500},
      {"0 1001 2 div hsbw 1 2 3 4 5 vhcurveto closepath endchar", "C0,1,2,4,6,9 Z ", 500.5},
      {"0 9 hsbw 10 20 4 8 4 15 callothersubr pop pop rmoveto endchar", "M13,26 ", 9},
      {"0 9 hsbw 10 1 3 callothersubr pop callsubr endchar", "", 9},
      {"0 9 hsbw 1 30 15 callothersubr endchar", "failed", {}},
      {"0 9 hsbw 1 hmoveto", "M1,0 failed", {}},
      {"0 9 hsbw 1 callsubr endchar", "failed", {}},
  };
  for (const auto& c : cases) {
    const Table table = parse(type1_program("/WeightVector [0.25 0.75] def",
                                            "/Subrs 11 array " + subrs + "ND /CharStrings " +
                                                components + glyph("g", c.source)))
                            .value();
    EXPECT_EQ(draw(table, "g"), c.drawn) << c.source;
    EXPECT_EQ(table.glyph_width("g"), c.width) << c.source;
  }
}

TEST(Type1, DecryptsOnlyTheFirstEightSections) {
  // type1_program adds the real eexec last, so it is the eighth after seven empty ones and the
  // ninth after eight.
  const auto after = [](int sections) {
    std::string empty;
    for (int i = 0; i < sections; ++i) empty += "eexec 00000000 x ";
    return parse(type1_program(empty, sound_section()));
  };
  EXPECT_TRUE(after(7));
  EXPECT_FALSE(after(8));
}

}  // namespace
}  // namespace pdf_font::font::type1
