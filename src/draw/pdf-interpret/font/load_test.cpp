/*
 * Loads fonts from small documents made in memory and compares their text, outlines and advances
 * with what is expected. A table test writes the entries of a font dictionary, mostly with
 * simple() or composite(); check() wraps them in a Sample, loads the font and compares the string
 * from describe(). Tests that need several linked objects build a document of their own and put it
 * into a Sample before loading. The later ones look at substitutes for missing or damaged
 * programs, at sharing through the cache, and at the work charged for large input.
 */
#include "draw/pdf-interpret/font/load.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/support/work.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/font/testing/sample_fonts.h"
#include "draw/pdf-interpret/font/warning_log.h"
#include "draw/pdf-interpret/settings.h"
#include "fonts/font-data/encoding.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret::font {
namespace {

using namespace std::literals;
using font_data::StandardFont;

// A document with one font.
struct Sample {
  explicit Sample(std::string_view entries)
      : pdf(pdf_syntax::open_pdf(page_with_font(entries, ""))) {
    // The sink captures this Sample's address, so a copy would still count its warnings in the
    // first one.
    settings.warning_sink = [this](const InterpreterWarning&) { ++warning_count; };
  }

  std::shared_ptr<const Font> load() {
    // Takes the font named F on the first page; a document put in place of `pdf` must have one
    // there.
    return load_font(*pdf.pages()[0].resources().get_font("F"), settings, cache);
  }

  pdf_syntax::Pdf pdf;
  InterpreterSettings settings;
  Cache cache;
  int warning_count = 0;
};

// For each code: its text, the right edge of its outline and its advance. "?" stands for no text.
std::string describe(const Font& font, std::string_view string) {
  std::vector<std::string> codes;
  while (!string.empty()) {
    // The loop ends only because each code read has a length of at least one byte.
    const Character character = font.read_code(support::as_bytes(string));
    codes.push_back(fmt::format("{} {:.0f} {:.0f}",
                                font.char_code_to_unicode(character).value_or("?"),
                                font.outline_glyph(character).bounds().x1, character.advance));
    string.remove_prefix(character.length);
  }
  return fmt::to_string(fmt::join(codes, ", "));
}

// In the expected strings the right edge tells the Latin sample glyphs apart: 10 for the glyph
// that stands for a missing one, 20 for the space, 30 for the hyphen, 100 for A, 200 for é, 300
// for the ligature and 400 for È. Their own advances are 500 more.
struct Case {
  std::string_view what;
  std::string font;
  std::string_view string;
  std::string_view expected;
};

void check(std::initializer_list<Case> cases) {
  for (const Case& c : cases) {
    Sample sample(c.font);
    const auto font = sample.load();
    // A null font is compared as "no font", so a case can expect loading to fail.
    EXPECT_EQ(font ? describe(*font, c.string) : "no font", c.expected) << c.what;
  }
}

std::string simple(std::string_view subtype, std::string_view descriptor,
                   std::string_view entries = "") {
  return fmt::format("/Subtype /{} /BaseFont /ABCDEF+Sample /FontDescriptor << {} >> {}", subtype,
                     descriptor, entries);
}

std::string composite(std::string_view entries, std::string_view descriptor,
                      std::string_view descendant = "") {
  return fmt::format(
      "/Subtype /Type0 /BaseFont /Sample {} /DescendantFonts [<< /FontDescriptor << {} >> {} >>]",
      entries, descriptor, descendant);
}

std::string to_unicode(std::string_view entry) {
  // The count stays 1 even where a test passes several pairs, so these tests also need a reader
  // that goes on to endbfchar.
  return fmt::format("/ToUnicode @(begincmap 1 beginbfchar {} endbfchar endcmap)@", entry);
}

constexpr std::string_view kWinAnsi = "/Encoding /WinAnsiEncoding";
// Puts the ligature at code 66, the letter B.
constexpr std::string_view kLigature = "/Encoding << /Differences [66 /f_i] >>";
constexpr std::string_view kIdentity = "/Encoding /Identity-H";
constexpr std::string_view kJapanese = "/CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) >>";

// The same cases run on three formats, which must agree. In "codes out of range", 321 would become
// 65, the A, if cut to eight bits, and the largest 64-bit number would overflow when counted up
// for /b. In "null text", mapping 41 to U+0000 counts as no mapping, so the text is still A, while
// the second pair gives the hyphen the text "xy".
TEST(SimpleFont, FindsGlyphsByName) {
  for (const std::string_view file :
       {"/FontFile @Type1", "/FontFile3 @Cff", "/FontFile3 @WrappedCff"}) {
    SCOPED_TRACE(file);
    check({
        {"built-in encoding", simple("Type1", file), "A", "A 100 600"},
        {"soft hyphen", simple("MMType1", file, kWinAnsi), "\xE9\xAD", "é 200 700, \u00AD 30 530"},
        {"ligature", simple("Type1", file, kLigature), "B", "fi 300 800"},
        {"codes out of range",
         simple("Type1", file,
                "/Encoding << /Differences [321 /f_i -1 /f_i 9223372036854775807 /a /b] >>"),
         "A", "A 100 600"},
        {"null text", simple("Type1", file, to_unicode("<41> <0000> <2D> <00780079>")), "A-",
         "A 100 600, xy 30 530"},
    });
  }
}

// The program gets an encoding of its own that names only code 66. An encoding name that is not
// known must leave that in force, so B shows the ligature; StandardEncoding is known and replaces
// it, which is why A is found.
TEST(SimpleFont, LeavesAnUnknownEncodingToTheProgram) {
  std::string program = sample_font("Type1");
  const std::string_view standard = "StandardEncoding def";
  program.replace(program.find(standard), standard.size(),
                  "256 array dup 66 /f_i put readonly def");
  const std::string file = "/FontFile @(" + program + ")@";
  check({
      {"name", simple("Type1", file, "/Encoding /NULL"), "B", "fi 300 800"},
      {"base", simple("Type1", file, "/Encoding << /BaseEncoding /X >>"), "B", "fi 300 800"},
      {"known", simple("Type1", file, "/Encoding /StandardEncoding"), "A", "A 100 600"},
  });
}

// LibreOffice draws words out with such bars, and names them nowhere.
TEST(SimpleFont, TakesANamelessBarBetweenArabicLettersForATatweel) {
  // Maps code 42 to an Arabic letter. The code shown is 41, so this map makes the font Arabic
  // without naming the bar.
  constexpr std::string_view kSeen = "<42> <0633>";
  constexpr std::string_view kBar = "0.001 0 0 0.0001 0 0";  // 100 wide, 70 high
  const struct {
    // The bar must fill its width of 100 and lie near the line. A matrix of 0.0012 with an offset
    // of -0.01 spans -10 to 110, which is accepted, as is 99.5 for a width of 100. An offset of
    // 0.01 leaves a gap of 10 before the bar. A scale of 0.00022 makes it 154 high, and the last
    // two cases move it by -60 and by 140.
    std::string_view what, map, matrix, width, entries, text;
  } cases[] = {
      {"a bar", kSeen, kBar, "100", "", "\u0640"},
      {"reaching over both ends", kSeen, "0.0012 0 0 0.0001 -0.01 0", "100", "", "\u0640"},
      {"width rounded up", kSeen, "0.000995 0 0 0.0001 0 0", "100", "", "\u0640"},
      {"named by /ToUnicode", "<41> <0635>", kBar, "100", "", "\u0635"},
      {"named by /Differences", kSeen, kBar, "100", "/Encoding << /Differences [65 /hyphen] >>",
       "-"},
      {"Latin letters", "<42> <0042>", kBar, "100", "", "A"},
      {"a gap before it", kSeen, "0.001 0 0 0.0001 0.01 0", "110", "", "A"},
      {"a gap after it", kSeen, kBar, "110", "", "A"},
      {"without a width", kSeen, kBar, "0", "", "A"},
      {"too high", kSeen, "0.001 0 0 0.00022 0 0", "100", "", "A"},
      {"below the line", kSeen, "0.001 0 0 0.0001 0 -0.06", "100", "", "A"},
      {"above the line", kSeen, "0.001 0 0 0.0001 0 0.14", "100", "", "A"},
  };
  for (const auto& c : cases) {
    std::string program = sample_font("Type1");
    const std::string_view matrix = "0.001 0 0 0.001 0 0";
    // Only the font matrix changes from case to case, so the one letter of the sample becomes bars
    // of different shape and place.
    program.replace(program.find(matrix), matrix.size(), c.matrix);
    const std::string file = "/FontFile @(" + program + ")@";
    Sample sample(simple("Type1", file,
                         fmt::format("/FirstChar 65 /LastChar 65 /Widths [{}] {} {}", c.width,
                                     to_unicode(c.map), c.entries)));
    const auto font = sample.load();
    const Character character = font->read_code(support::as_bytes("A"));
    EXPECT_EQ(font->char_code_to_unicode(character), c.text) << c.what;
    // Other readers go on to take it for the letter of that code.
    EXPECT_EQ(font->misnomer(character).value_or(""), c.text == "\u0640" ? "A" : "") << c.what;
  }
}

// A hyphen outside the table takes /MissingWidth if that is given, and otherwise the program's
// 530. Without a table /MissingWidth is not used at all. A first code of 4000000000 must not wrap
// round into the range of real codes. A reversed range gives no font, unless there is text to
// keep: then the font loads but draws nothing.
TEST(SimpleFont, TakesWidthsFromTheDictionaryFirst) {
  const auto cff = [](std::string_view descriptor, std::string_view widths) {
    return simple("Type1", fmt::format("/FontFile3 @Cff {}", descriptor), widths);
  };
  check({
      {"outside the table", cff("", "/FirstChar 65 /LastChar 65 /Widths [1]"), "A-",
       "A 100 1, - 30 530"},
      {"missing width", cff("/MissingWidth 7", "/FirstChar 65 /LastChar 65 /Widths [1]"), "-",
       "- 30 7"},
      {"no table", cff("/MissingWidth 7", ""), "-", "- 30 530"},
      {"huge first code", cff("", "/FirstChar 4000000000 /LastChar 4000000001 /Widths [1 2]"), "A",
       "A 100 600"},
      {"reversed range", cff("", "/FirstChar 9 /LastChar 8 /Widths []"), "A", "no font"},
      {"reversed range, but text",
       simple("TrueType", "/FontFile2 @TrueType",
              "/FirstChar 9 /LastChar 8 /Widths [] "s += kWinAnsi),
       "A", "A 0 0"},
  });
}

// Flag 4 means symbolic and 32 nonsymbolic; 48 adds 16, which has no meaning. Code E9 tells the
// routes apart: WinAnsi makes it é, and the Macintosh's map, reached by code, makes it È. "names
// in 'post'" needs the glyph names of the program, and /g6 is taken as glyph number 6. Z has no
// glyph and shows the one for missing glyphs, yet keeps its text.
TEST(TrueTypeFont, ChoosesItsRouteByFlagsAndEncoding) {
  const auto font = [](std::string_view flags, std::string_view entries = kWinAnsi) {
    return simple("TrueType", fmt::format("/FontFile2 @TrueType {}", flags), entries);
  };
  check({
      {"by name", font("/Flags 32"), "\xE9\xAD", "é 200 700, \u00AD 30 530"},
      {"undefined flag", font("/Flags 48"), "\xE9", "é 200 700"},
      {"no flags", font(""), "\xE9", "é 200 700"},
      {"symbolic, with an encoding", font("/Flags 4"), "\xE9", "é 200 700"},
      {"symbolic, by code", font("/Flags 4", ""), "\xE9", "È 400 900"},
      {"names in 'post'", font("/Flags 32", kLigature), "B", "fi 300 800"},
      {"glyph number", font("/Flags 32", "/Encoding << /Differences [1 /g6] >>"), "\1",
       "? 400 900"},
      {"code without a name", font("/Flags 32", ""), "\x8E", "? 200 700"},
      {"missing glyph", font("/Flags 32"), "Z", "Z 10 510"},
      {"symbol page", simple("TrueType", "/FontFile2 @SymbolTrueType /Flags 4"), "A\xE9",
       "A 100 600, é 200 700"},
      {"wrong flags",
       simple("TrueType", "/FontFile2 @SymbolTrueType /Flags 32",
              "/Encoding << /Differences [65 /B] >>"),
       "A", "B 100 600"},
      {"CFF within", simple("OpenType", "/FontFile2 @WrappedCff", kWinAnsi), "\xAD",
       "\u00AD 30 530"},
  });
}

TEST(TrueTypeFont, ReadsANamelessCodeByWhatOnlyItsGlyphIsCalled) {
  // Code E9 shows the last of seven glyphs. 'post' is the last table. It ends with the numbers of
  // the last two names, and with name 258, the first that is not in the Macintosh's order. Name 172
  // is "nonbreakingspace".
  const auto font = [](std::string_view version, std::string_view names) {
    // The header takes 32 bytes, the count of glyphs 2, and the numbers of the first five glyphs
    // 10, which makes 44.
    constexpr size_t kSizeBefore = 44;
    std::string program = sample_font("TrueType");
    const size_t record = program.find("post");
    const auto* offset = support::as_bytes(program).data() + record + 8;
    const auto post = support::load_big_endian<uint32_t>(offset);
    program.replace(post, version.size(), version);
    // The numbers start at 34 with two bytes each, so 36 is that of glyph 1. AC is 172.
    program.replace(post + 36, 2, "\0\xAC"sv);
    program.replace(post + kSizeBefore, std::string::npos, names);
    // Byte 15 of the table's record is the lowest byte of its length. The first case writes 44 +
    // 14 = 58; a total above 255 would not fit.
    program[record + 15] = static_cast<char>(kSizeBefore + names.size());
    return simple("TrueType", "/Flags 4 /FontFile2 @(" + program + ")@", to_unicode("<41> <0042>"));
  };
  // Each list starts with the numbers of glyphs 5 and 6, followed by a length byte and the name.
  // "\1\2" is 258, so in "shared name" both glyphs have the same name and it counts for neither.
  // Names like g12 and uniF0B7 say nothing about the text either. In those cases E9 reads as Ø,
  // its meaning in StandardEncoding.
  check({
      {"own name", font("\0\2"sv, "\0\3\1\2\tafii10097"sv), "A \xE9",
       "B 100 600,   20 520, я 400 900"},
      {"shared name", font("\0\2"sv, "\1\2\1\2\tafii10097"sv), "\xE9", "Ø 400 900"},
      {"number of a glyph", font("\0\2"sv, "\0\3\1\2\3g12"sv), "\xE9", "Ø 400 900"},
      {"number of a symbol", font("\0\2"sv, "\0\3\1\2\7uniF0B7"sv), "\xE9", "Ø 400 900"},
      {"order in place of names", font("\0\1"sv, "\0\3\1\2\tafii10097"sv), "\xE9", "Ø 400 900"},
  });
}

TEST(TrueTypeFont, NeedsNoKnownVersionOfPost) {
  std::string program = sample_font("TrueType");
  const size_t record = program.find("post");
  const auto* offset = support::as_bytes(program).data() + record + 8;
  // Overwrites the four bytes of the version. Neither a simple nor a composite font may lose its
  // glyphs over it.
  program.replace(support::load_big_endian<uint32_t>(offset), 4, "\0\4\0\1"s);
  const std::string file = "/FontFile2 @(" + program + ")@";
  check({{"simple", simple("TrueType", file, kWinAnsi), "\xE9", "é 200 700"},
         {"composite", composite(kIdentity, file), "\0\4"sv, "é 200 1000"}});
}

// The glyph map sends CID 1 to glyph 6, and CID 2, past its end, to glyph 0. A single byte left at
// the end of a string still makes a character. 034B is 843, which is あ in Japan1. 8540 has no CID
// but must be consumed as two bytes, or the next code would be misread. In the case before the
// last, 03 and 0003 have the same value but different lengths, and so different CIDs.
TEST(Type0Font, MapsCodesToGlyphsAndText) {
  const std::string_view true_type = "/FontFile2 @TrueType";
  check({
      {"text by the lowest character", composite(kIdentity, true_type), "\0\1\0\4"sv,
       "  20 1000, é 200 1000"},
      {"glyph map", composite(kIdentity, true_type, "/CIDToGIDMap @(\0\0\0\6)@"sv), "\0\1\0\2"sv,
       "È 400 1000, ? 10 1000"},
      {"odd length", composite(kIdentity, true_type), "\0\3\3"sv, "A 100 1000, ? 10 1000"},
      {"bare CFF", composite(kIdentity, "/FontFile3 @CidCff"), "\0\x22"sv, "\" 100 1000"},
      {"wrapped CFF", composite(kIdentity, "/FontFile3 @WrappedCidCff"), "\0\x22"sv, "\" 100 1000"},
      {"faulty wrapped CFF", composite(kIdentity, "/FontFile3 @FaultyWrappedCff"), "\0\2\0\3\0\4"sv,
       "? 30 1000, ? 100 1000, ? 200 1000"},
      {"name-keyed CFF", composite(kIdentity, "/FontFile3 @Cff"), "\0\5"sv, "fi 300 1000"},
      {"Type 1", composite(kIdentity, "/FontFile @Type1"), "\0\4"sv, "é 200 1000"},
      {"descendant's collection", composite(kIdentity, "/FontFile3 @CidCff", kJapanese), "\3\x4B",
       "あ 200 1000"},
      {"unmapped two-byte code", composite("/Encoding /90ms-RKSJ-H", "/FontFile3 @CidCff"),
       "\x85\x40\x82\xA0", "? 10 1000, あ 200 1000"},
      {"CID at the length read",
       composite("/Encoding @(begincmap 2 begincodespacerange <03> <03> <0000> <00FF> "
                 "endcodespacerange 2 begincidchar <03> 3 <0003> 6 endcidchar endcmap)@",
                 true_type),
       "\3\0\3"sv, "A 100 1000, È 400 1000"},
      {"unknown encoding", composite("/Encoding /Foo-H", true_type), "AA", "no font"},
  });
}

// Three maps are chained, and each supplies one code: 0004 comes from Identity-H, 0041 from the
// parent and 0042 from the child. The child's content names /Own in its usecmap, which leads
// nowhere, so only the dictionary's /UseCMap can find the parent.
TEST(Type0Font, FollowsUseCMapInTheDictionaryOfItsEncoding) {
  fixtures::PdfBuilder pdf;
  const auto add_cmap = [&](const std::string& parent, std::string_view content) {
    return fixtures::ref(pdf.add_stream("/UseCMap " + parent, content));
  };
  const std::string parent =
      add_cmap("/Identity-H", "begincmap 1 begincidchar <0041> 3 endcidchar endcmap");
  const std::string child =
      add_cmap(parent, "/Own usecmap begincmap 1 begincidchar <0042> 6 endcidchar endcmap");
  const int font = add_with_streams(
      pdf, fmt::format("<< {} >>", composite("/Encoding " + child, "/FontFile2 @TrueType ")));
  pdf.add_page("", "/Font << /F " + fixtures::ref(font) + " >>");
  Sample sample("");
  sample.pdf = pdf_syntax::open_pdf(pdf.build());
  EXPECT_EQ(describe(*sample.load(), "\0\4\0A\0B"sv), "é 200 1000, A 100 1000, È 400 1000");
}

// /W mixes two forms: "2 [5]" lists widths from CID 2 on, and "4 7 6" gives 6 to CIDs 4 to 7. What
// is in neither has /DW, or 1000 without one. Where entries overlap the last wins: CID 3 gets 1,
// then 500, then 7. The range up to 4294967295 must not be laid out one CID at a time.
TEST(Type0Font, ReadsWidthArrays) {
  const auto font = [](std::string_view widths) {
    return composite(kIdentity, "/FontFile2 @TrueType", widths);
  };
  const auto codes = "\0\2\0\3\0\4"sv;
  check({
      {"list and range", font("/DW 9 /W [2 [5] 4 7 6]"), codes, "- 30 5, A 100 9, é 200 6"},
      {"later entries hold", font("/W [3 [1 2] 0 4294967295 500 3 [7]]"), codes,
       "- 30 500, A 100 7, é 200 500"},
      {"malformed end", font("/W [2 [5 /x 6] 4 /x]"), codes, "- 30 5, A 100 1000, é 200 1000"},
      {"past the last CID", font("/DW 9 /W [2 [5] 4294967295 [1]]"), "\0\2"sv, "- 30 9"},
  });
}

TEST(Type0Font, DoesNotGrowWithEachReferenceToOneListOfWidths) {
  fixtures::PdfBuilder pdf;
  const std::vector list(50'000, 5);
  // 200 references to one list of 50,000 widths would make ten million if each were copied out.
  const std::vector entries(
      200, "0 " + fixtures::ref(pdf.add(fmt::format("[{}]", fmt::join(list, " ")))));
  const std::string widths = fmt::format("/W [{} 60000 [7]]", fmt::join(entries, " "));
  pdf.add_page("", fmt::format("/Font << /F << {} >> >>", composite(kIdentity, "", widths)));
  Sample sample("");
  sample.pdf = pdf_syntax::open_pdf(pdf.build());
  const auto font = sample.load();
  // 4141 is 16705, within the list. EA60 is 60000, whose entry comes after the repeated lists; the
  // default of 1000 shows that it is no longer read.
  EXPECT_EQ(font->read_code(support::as_bytes("AA")).advance, 5);
  EXPECT_EQ(font->read_code(support::as_bytes("\xEA\x60")).advance, 1000);
}

TEST(Type0Font, PlacesVerticalGlyphs) {
  Sample sample(composite("/Encoding /Identity-V", "/FontFile2 @TrueType",
                          "/W [3 [600]] /W2 [4 [-900 300 800]]"));
  // The origin is the negated offset from the glyph's origin to the pen. CID 3 has no entry in /W2
  // and takes the defaults: half its width of 600, a height of 880 and an advance of -1000. CID 4
  // has all three numbers from its entry.
  const auto metrics = [font = sample.load()](std::string_view code) {
    const Character character = font->read_code(support::as_bytes(code));
    return std::vector{character.advance, character.origin_x, character.origin_y};
  };
  EXPECT_THAT(metrics("\0\3"sv), testing::ElementsAre(-1000, -300, -880));
  EXPECT_THAT(metrics("\0\4"sv), testing::ElementsAre(-900, -300, -800));
}

// The symbols are fitted to their published boxes, which give the right edges here.
TEST(Substitute, DrawsTheRightCharacterOrNothing) {
  // WinAnsi must not turn the "a" of a Symbol font into a Latin letter. Where no shape is known,
  // as for /zz or a Thai letter, the edge is 0: the text stays and nothing wrong is drawn.
  check({
      {"dingbat", "/Subtype /Type1 /BaseFont /ZapfDingbats", "l", "● 757 791"},
      {"symbol", "/Subtype /Type1 /BaseFont /Symbol", "a", "α 622 631"},
      {"bold symbol", "/Subtype /TrueType /BaseFont /Symbol,Bold "s += kWinAnsi, "a", "α 622 631"},
      {"symbol by character",
       composite("/BaseFont /SymbolMT /Encoding /Identity-H " + to_unicode("<0003> <03B1>"), ""),
       "\0\3"sv, "α 622 1000"},
      {"unknown name", "/Subtype /Type1 /BaseFont /Courier /Encoding << /Differences [65 /zz] >>",
       "A", "A 0 0"},
      {"character missing",
       composite(fmt::format("{} {}", kIdentity, to_unicode("<0024> <0E01>")), ""), "\0\x24"sv,
       "ก 0 1000"},
  });

  // The two fonts should arrive at the same bold serif substitute, one by its name and one by flag
  // 2 and weight 700. Equal identifiers then show that the soft hyphen is drawn as the hyphen.
  Sample by_name("/Subtype /Type1 /BaseFont /Times-Bold "s += kWinAnsi);
  Sample by_text(
      composite(fmt::format("{} {}", kIdentity, to_unicode("<0001> <00B7> <0002> <00AD>")),
                "/Flags 2 /FontWeight 700"));
  const auto shape = [](Sample& sample, std::string_view code) {
    const auto font = sample.load();
    return font->identifier(font->read_code(support::as_bytes(code)));
  };
  EXPECT_EQ(shape(by_text, "\0\1"sv), shape(by_name, "\xB7"));
  EXPECT_EQ(shape(by_text, "\0\2"sv), shape(by_name, "-"));
}

// The resolver answers each query with Helvetica, so あ has no shape. CID 34 is A in Japan1. It
// must look the same whether the font's own map says so or leaves the code out, and the pattern
// makes sure that the edge is not 0.
TEST(Substitute, HasTheCharactersOfACollectionThatTheFontsOwnMapLacks) {
  const auto shape = [](std::string_view listed) {
    Sample sample(composite(fmt::format("{} {}", kIdentity, to_unicode(listed)), "", kJapanese));
    sample.settings.font_resolver = [](const FontQuery&) {
      return default_font_resolver(StandardFont::Helvetica);
    };
    const auto font = sample.load();
    EXPECT_EQ(describe(*font, "\3\x4B"), "あ 0 1000");
    return describe(*font, "\0\x22"sv);
  };
  EXPECT_EQ(shape("<0001> <0042>"), shape("<0022> <0041>"));
  EXPECT_THAT(shape("<0001> <0042>"), ::testing::MatchesRegex("A [1-9][0-9]+ 1000"));
}

// The same four letters are reached by glyph name and by /ToUnicode, in three styles of naming:
// afii numbers, uni with four hex digits, and a plain name. The limits on height and edge catch an
// empty or misplaced outline that both ways could share.
TEST(Substitute, HasCyrillicLettersHoweverTheyAreNamed) {
  for (int i = 0; i < 12; ++i) {
    const std::string name(postscript_name(static_cast<StandardFont>(i)));
    Sample simple("/Subtype /Type1 /BaseFont /" + name +
                  " /Encoding << /Differences [1 /afii10017 /uni0411 /Zhecyrillic /afii10098] >>");
    Sample composite_font(
        fmt::format("/Subtype /Type0 /BaseFont /{} {} {} /DescendantFonts [<< >>]", name, kIdentity,
                    to_unicode("<0001> <0410> <0002> <0411> <0003> <0416> <0004> <0491>")));
    const auto by_name = simple.load();
    const auto by_text = composite_font.load();
    for (uint8_t code = 1; code <= 4; ++code) {
      const geometry::Rect box = by_name->outline_glyph({.code = code}).bounds();
      EXPECT_GT(box.height(), 400) << name << " " << +code;
      EXPECT_LT(box.x1, 1200) << name << " " << +code;
      EXPECT_EQ(by_text->outline_glyph({.code = code, .cid = code, .length = 2}).bounds(), box)
          << name << " " << +code;
    }
  }
}

// The composite font supplies the expected shapes. The widths of 1000 leave the first two glyphs
// unstretched, so that their boxes can be equal. Code 3 checks that Latin letters still work
// beside them.
TEST(Substitute, HasChineseLettersInSimpleFontsToo) {
  Sample composite_font(composite("/Encoding /UniJIS-UCS2-H", ""));
  const auto expected = composite_font.load();
  for (const std::string_view subtype : {"Type1", "TrueType"}) {
    Sample sample(simple(subtype, "/Flags 4",
                         "/FirstChar 1 /LastChar 3 /Widths [1000 1000 600] "
                         "/Encoding << /Differences [1 /uni4E2D /uni3001 /A] >>"));
    const auto font = sample.load();
    const auto box = [&](uint8_t code) { return font->outline_glyph({.code = code}).bounds(); };
    const auto expected_box = [&](std::string_view code) {
      return expected->outline_glyph(expected->read_code(support::as_bytes(code))).bounds();
    };
    EXPECT_GT(box(1).height(), 700) << subtype;
    EXPECT_EQ(box(1), expected_box("\x4E\x2D")) << subtype;
    EXPECT_EQ(box(2), expected_box("\x30\x01")) << subtype;
    EXPECT_FALSE(box(3).is_empty()) << subtype;
  }
}

TEST(Substitute, HasEveryEncodedGlyph) {
  for (size_t i = 0; i < font_data::kStandardFontCount; ++i) {
    const auto standard = static_cast<StandardFont>(i);
    // A font that is not Latin runs twice with its built-in encoding, since WinAnsi does not apply
    // to it.
    for (const bool is_win_ansi : {false, is_latin(standard)}) {
      Sample sample(fmt::format("/Subtype /Type1 /BaseFont /{} {}", postscript_name(standard),
                                is_win_ansi ? kWinAnsi : ""));
      const auto font = sample.load();
      // Counts down because a uint8_t counting up to 255 would wrap to 0 and never end. Code 0 is
      // left out.
      for (uint8_t code = 255; code > 0; --code) {
        const auto name = is_win_ansi ? map_code(font_data::Encoding::WinAnsi, code)
                                      : built_in_glyph_name(standard, code);
        if (!name) continue;
        const Character character = font->read_code({&code, 1});
        EXPECT_GT(character.advance, 0) << i << " " << *name;
        // Only glyphs with names ending in "space" may be empty, and they must be.
        EXPECT_EQ(font->outline_glyph(character).empty(), name->ends_with("space"))
            << i << " " << *name;
      }
    }
  }
}

TEST(Substitute, IsStretchedForEachCodeUnlessItIsTheFontMeant) {
  for (const auto& [name, ratio] : {std::pair("Arial", 2.0), std::pair("Helvetica", 1.0)}) {
    Sample sample(
        fmt::format("/Subtype /TrueType /BaseFont /{} /FirstChar 1 /LastChar 2 "
                    "/Widths [400 800] /Encoding << /Differences [1 /A /A] >>",
                    name));
    const auto font = sample.load();
    const Character narrow{.code = 1};
    const Character wide{.code = 2};
    EXPECT_NEAR(font->outline_glyph(wide).bounds().x1 / font->outline_glyph(narrow).bounds().x1,
                ratio, 1e-5);
    EXPECT_EQ(font->identifier(narrow) == font->identifier(wide), ratio == 1);
  }
}

TEST(Substitute, IsStretchedToTheWidthOfACid) {
  // Both CIDs read as A, so only the widths of 400 and 800 can tell their outlines apart.
  Sample sample(composite(fmt::format("{} {}", kIdentity, to_unicode("<01> <0041> <02> <0041>")),
                          "", "/W [1 [400 800]]"));
  const auto right_edge = [font = sample.load()](std::string_view code) {
    return font->outline_glyph(font->read_code(support::as_bytes(code))).bounds().x1;
  };
  EXPECT_NEAR(right_edge("\0\2"sv) / right_edge("\0\1"sv), 2, 1e-5);
}

TEST(Substitute, IsNotStretchedToNothing) {
  // The letter's own width is 667.
  Sample sample(
      "/Subtype /TrueType /BaseFont /Arial /FirstChar 1 /LastChar 3 /Widths [667 0 -500] "
      "/Encoding << /Differences [1 /A /A /A] >>");
  const auto font = sample.load();
  // Code 1 is as wide as the letter itself, so its edge is the unstretched one. Widths of 0 and
  // -500 must leave that edge alone while still being reported as advances.
  const double right_edge = font->outline_glyph({.code = 1}).bounds().x1;
  EXPECT_EQ(describe(*font, "\2\3"), fmt::format("A {0:.0f} 0, A {0:.0f} -500", right_edge));
}

TEST(Substitute, TurnsTheLongVowelMarkInVerticalWriting) {
  // The mark is a horizontal bar in H, and must stand upright in V.
  for (const char mode : {'H', 'V'}) {
    Sample sample(composite(fmt::format("/Encoding /UniJIS-UCS2-{}", mode), ""));
    const auto font = sample.load();
    const geometry::Rect box =
        font->outline_glyph(font->read_code(support::as_bytes("\x30\xFC"))).bounds();
    EXPECT_EQ(box.height() > box.width(), mode == 'V') << mode;
  }
}

TEST(Substitute, IsChosenByNameAndDescriptor) {
  // The first name needs its subset prefix and its comma style understood. A weight of 600 already
  // counts as bold, while an angle of -5 is not yet oblique and -12 is. Flags 66 are 64 for italic
  // and 2 for serif, which with "Heavy" in the name gives bold italic Times.
  const struct {
    std::string_view name, descriptor;
    StandardFont expected;
    int warnings;
  } cases[] = {
      {"ABCDEF+TimesNewRoman,Bold", "", StandardFont::TimesBold, 0},
      {"DejaVuSansMono", "/FontWeight 600 /ItalicAngle -5", StandardFont::HelveticaBold, 0},
      {"X", "/FontFamily /Mono /ItalicAngle -12", StandardFont::CourierOblique, 0},
      {"Garamond-Heavy", "/Flags 66", StandardFont::TimesBoldItalic, 1},
      {"Courier", "/FontFile3 @TrueType /FontFile @Type1", StandardFont::Helvetica, 1},
  };
  for (const auto& c : cases) {
    Sample sample(fmt::format("/Subtype /Type1 /BaseFont /{} /FontDescriptor << {} >>", c.name,
                              c.descriptor));
    sample.settings.font_resolver = [&](const FontQuery& query) {
      EXPECT_EQ(std::get<StandardFont>(query), c.expected) << c.name;
      return default_font_resolver(query);
    };
    EXPECT_FALSE(sample.load()->outline_glyph({.code = 'A'}).empty());
    // The outline above made the font choose its substitute, which is when a warning can arise.
    // Counting from 0 over a second load shows that the cached font sends its warnings again.
    sample.warning_count = 0;
    sample.load();
    EXPECT_EQ(sample.warning_count, c.warnings) << c.name;
  }
}

TEST(Substitute, TakesThePlaceOfDamagedGlyphs) {
  const auto shape = [](const std::string& font, std::string_view code, bool is_damaged) {
    Sample sample(font);
    const auto loaded = sample.load();
    const Character character = loaded->read_code(support::as_bytes(code));
    EXPECT_EQ(loaded->is_damaged(character), is_damaged) << font;
    // Gives what a device would draw, so damaged and whole fonts can be compared by shape.
    return is_damaged ? loaded->substitute_outline(character) : loaded->outline_glyph(character);
  };
  const std::string_view widths = "/FirstChar 65 /LastChar 65 /Widths [900]";
  const std::string text =
      fmt::format("{} {}", kIdentity, to_unicode("<0003> <0041> <0022> <0041>"));
  for (const std::string_view name : {"Cff", "WrappedCff"}) {
    const std::string file = "/FontFile3 " + damaged_font(name);
    // One damaged glyph must look just as it would if the whole program had been unusable,
    // stretched to the same width.
    EXPECT_EQ(shape(simple("Type1", file, widths), "A", true),
              shape(simple("Type1", "/FontFile3 @(cut short)@", widths), "A", false));
    EXPECT_EQ(shape(composite(text, file), "\0\3"sv, true),
              shape(composite(text, ""), "\0\3"sv, false));
    // An intact glyph of the same program keeps its own outline.
    shape(simple("Type1", file), "-", false);
  }
  EXPECT_FALSE(
      shape(composite(text, "/FontFile3 " + damaged_font("CidCff")), "\0\x22"sv, true).empty());

  // It ends within the last glyph.
  const std::string& whole = sample_font("Type1");
  // The last 590 bytes are dropped. é comes before the cut and stays whole, while È counts as
  // damaged and has a substitute.
  const std::string cut = "/FontFile @(" + whole.substr(0, whole.size() - 590) + ")@";
  shape(simple("Type1", cut, kWinAnsi), "\xE9", false);
  EXPECT_FALSE(shape(simple("Type1", cut, kWinAnsi), "\xC8", true).empty());
  shape(simple("Type1", "/FontFile @Type1", kWinAnsi), "B", false);
}

TEST(LoadFont, LoadsOnceAndLeavesTheProgramAloneWhileOnlyTextIsWanted) {
  // The file is no font at all, so reading it would raise a warning. Text and a repeated load
  // leave the count at 0, and the second load returns the same object; only asking for an outline
  // opens the file, and the warning follows.
  Sample sample(simple("TrueType", "/FontFile2 @(no font)@",
                       "/FirstChar 65 /LastChar 65 /Widths [500] "s += kWinAnsi));
  const auto font = sample.load();
  EXPECT_EQ(font->char_code_to_unicode(font->read_code(support::as_bytes("A"))), "A");
  EXPECT_EQ(sample.load(), font);
  EXPECT_EQ(sample.warning_count, 0);

  EXPECT_FALSE(font->outline_glyph({.code = 'A'}).empty());
  font->warnings().send_new(sample.settings.warning_sink);
  EXPECT_EQ(sample.warning_count, 1);
}

TEST(LoadFont, SubstitutesATrueTypeFontWithoutTables) {
  // A header of twelve bytes that announces no tables.
  Sample sample(simple("TrueType", "/FontFile2 @(true\0\0\0\0\0\0\0\0)@"sv));
  EXPECT_FALSE(sample.load()->outline_glyph({.code = 'A'}).empty());
}

// The two dictionaries differ and so make two fonts, but they refer to one descriptor. Equal
// identifiers let a device reuse the glyphs of one for the other.
TEST(LoadFont, FontsThatEmbedOneFileShareItsGlyphs) {
  fixtures::PdfBuilder builder;
  const int descriptor = add_with_streams(builder, "<< /FontFile3 @Cff >>");
  builder.add_page(
      "", fmt::format("/Font << /A << /Subtype /Type1 {0} >> /B << /Subtype /MMType1 {0} >> >>",
                      "/FontDescriptor " + fixtures::ref(descriptor)));
  const pdf_syntax::Pdf pdf = pdf_syntax::open_pdf(builder.build());
  Cache cache;
  const auto shape = [&](std::string_view name) {
    return load_font(*pdf.pages()[0].resources().get_font(name), {}, cache)
        ->identifier({.code = 'A'});
  };
  EXPECT_EQ(shape("A"), shape("B"));
}

TEST(LoadFont, FontsThatShareAProgramSearchItOnce) {
  std::string letters;
  // One code maps to 200 letters, to give the search through the map a cost that can be measured.
  for (int i = 0; i < 200; ++i) letters += "0627";
  fixtures::PdfBuilder builder;
  const std::string map =
      "/ToUnicode " + fixtures::ref(builder.add_stream("", "begincmap 1 beginbfchar <0003> <" +
                                                               letters + "> endbfchar endcmap"));
  const std::string descriptor =
      "/FontDescriptor " + fixtures::ref(add_with_streams(builder, "<< /FontFile2 @TrueType >>"));
  const std::string simple = "/Subtype /TrueType /FirstChar 65 /Widths [500] " + descriptor + map;
  const std::string composite =
      fmt::format("/Subtype /Type0 {} {} /DescendantFonts [<< {} >>]", kIdentity, map, descriptor);
  // /Twin makes the second dictionary of each pair different, so it is loaded as a font of its own
  // and can share only what lies beneath it.
  builder.add_page("", fmt::format("/Font << /A << {0} >> /B << {0} /Twin true >> "
                                   "/C << {1} >> /D << {1} /Twin true >> >>",
                                   simple, composite));
  const pdf_syntax::Pdf pdf = pdf_syntax::open_pdf(builder.build());
  Cache cache;
  std::vector<std::shared_ptr<const Font>> fonts;
  const auto work_of = [&](std::string_view name) {
    // The limit is far above what is needed; it is there so that the work used can be read off as
    // a difference.
    const support::WorkLimit limit(1'000'000'000);
    const uint64_t before = support::work_left();
    // Keeping the fonts holds the first alive while the second is loaded and measured.
    fonts.push_back(load_font(*pdf.pages()[0].resources().get_font(name), {}, cache));
    fonts.back()->char_code_to_unicode({.code = 'A'});
    return before - support::work_left();
  };
  for (const auto& [first, second] : {std::pair("A", "B"), std::pair("C", "D")}) {
    EXPECT_GT(work_of(first), 20'000) << first;
    EXPECT_LT(work_of(second), 10'000) << second;
  }
}

TEST(LoadFont, SurvivesTruncatedPrograms) {
  for (const std::string_view name : {"Type1", "Cff", "CidCff", "TrueType", "WrappedCidCff"}) {
    const std::string& program = sample_font(name);
    // Cuts each program at every seventh byte, starting with nothing at all. The key is /FontFile2
    // whatever the format, so the loader must go by the content. Outlines and text may be
    // anything; only the default advance at the end is checked, besides getting there at all.
    for (size_t size = 0; size < program.size(); size += 7) {
      fixtures::PdfBuilder pdf;
      const std::string file = fixtures::ref(pdf.add_stream("", program.substr(0, size)));
      pdf.add_page(
          "", fmt::format("/Font << /F << {} >> >>", composite(kIdentity, "/FontFile2 " + file)));
      Sample sample("");
      sample.pdf = pdf_syntax::open_pdf(pdf.build());
      EXPECT_THAT(describe(*sample.load(), "\0\3\0\x22"sv), testing::EndsWith(" 1000"));
    }
  }
}

TEST(LoadFont, PaysForTheMemoryOfWhatItKeeps) {
  const std::string stream = "@(" + std::string(1 << 20, ' ') + ")@";
  // Four places from which a font can take a large stream: its program, its text map, its encoding
  // and its glyph map. Each holds one MiB of blanks, and loading or describing the font must
  // charge for it.
  const std::string fonts[] = {
      simple("TrueType", "/FontFile2 " + stream, kWinAnsi),
      simple("TrueType", "/FontFile2 @TrueType ", "/ToUnicode " + stream),
      composite("/Encoding " + stream, "/FontFile2 @TrueType "),
      composite(kIdentity, "/FontFile2 @TrueType ", "/CIDToGIDMap " + stream)};
  for (const std::string& entries : fonts) {
    Sample sample(entries);
    // For which a call may hold the stream's MiB.
    const support::WorkLimit limit(24 << 20);
    EXPECT_THROW(describe(*sample.load(), "A"), support::WorkLimitExceeded)
        << entries.substr(0, 60);
  }
}

TEST(LoadFont, PaysForAMapThatTakesSeveralTimesAsMuchAsItsStream) {
  std::string letters;
  // 65536 strings of four bytes make a stream of 256 KiB, but each becomes an entry of its own in
  // the map. The charge has to follow the size of the map, not that of the stream.
  for (int code = 0; code < 1 << 16; ++code) letters += "<41>";
  fixtures::PdfBuilder pdf;
  const std::string map = fixtures::ref(pdf.add_stream(
      "", "begincmap 1 beginbfrange <0000> <FFFF> [" + letters + "] endbfrange endcmap"));
  const std::string child = fixtures::ref(pdf.add_stream("/UseCMap " + map, "begincmap endcmap"));
  // The first page uses the map directly, the second through a child that only refers to it, which
  // must not get round the charge.
  for (const std::string& own : {map, child}) {
    const int font = add_with_streams(
        pdf,
        fmt::format("<< {} >>", simple("TrueType", "/FontFile2 @TrueType ", "/ToUnicode " + own)));
    pdf.add_page("", "/Font << /F " + fixtures::ref(font) + " >>");
  }
  Sample sample("");
  sample.pdf = pdf_syntax::open_pdf(pdf.build());
  for (const auto& page : sample.pdf.pages()) {
    const support::WorkLimit limit(24 << 20);
    const auto font = load_font(*page.resources().get_font("F"), {}, sample.cache);
    EXPECT_THROW(describe(*font, "A"), support::WorkLimitExceeded);
  }
}

}  // namespace
}  // namespace pdf_interpret::font
