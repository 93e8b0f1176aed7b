/*
 * Checks the CMap readers from both ends: small maps written out in the tests, whose lookups are
 * compared with values worked out by hand, and the whole built-in collection, which is compared
 * with the source files it was packed from. The text cases go through `parse` with the default
 * resolver, so a `usecmap` in them can reach the predefined maps. Refusals are tested as a null
 * result, except for a collection that cannot be unpacked, which throws.
 */
#include "fonts/pdf-font/cmap/parse.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/fixtures/workspace.h"
#include "fonts/pdf-font/cmap/bcmap/bundle.h"
#include "fonts/pdf-font/testing/fonts.h"

namespace pdf_font::cmap {
namespace {

using support::as_bytes;

SharedCMap parse(std::string_view text) { return parse_inner(as_bytes(text)); }

std::string text_of(const CMap& cmap, uint32_t code) {
  const auto string = cmap.lookup_bf_string(code);
  return string ? string->text() : "none";
}

// Where ranges overlap, the one that starts last answers: 0x30 lies in <20> <7E>, but its own
// entry gives "fi". The glyph name at 0x31 adds nothing, so the range still gives "1". An offset
// is added to the last unit: 0x91 turns DE00 into DE01, while FFFF has no successor and leaves
// 0xA1 without text.
TEST(CMap, MapsCodesToText) {
  const SharedCMap cmap = parse(R"(
      beginbfrange <20> <7E> <0020> <80> <82> [<0041> <> <0043>] <90> <91> <D83DDE00>
                   <A0> <A1> <FFFF> <FFFFFFFF> <FFFFFFFF> [<005A>] endbfrange
      beginbfchar <30> <00660069> <31> /space <01> <> <02> <41> <03> <D800> endbfchar)");
  ASSERT_TRUE(cmap);
  const std::pair<uint32_t, std::string_view> cases[] = {
      {0x2F, "/"},    {0x30, "fi"}, {0x31, "1"},      {0x7E, "~"},    {0x7F, "none"},
      {0x81, "none"}, {0x82, "C"},  {0x91, "😁"},     {0xA1, "none"}, {1, "none"},
      {2, "A"},       {3, "none"},  {0xFFFFFFFF, "Z"}};
  for (const auto& [code, text] : cases) EXPECT_EQ(text_of(*cmap, code), text) << code;
  EXPECT_EQ(cmap->lookup_cid_code(0x90, 2), 0x1F600);
  // A text of two characters has no single code to return.
  EXPECT_EQ(cmap->lookup_cid_code(0x30, 1), std::nullopt);
}

// 1024 hex digits are 512 bytes or 256 units of U+4444, each of which takes 3 bytes in UTF-8. Four
// digits more make 257 units, which is over the limit.
TEST(CMap, DoesNotLetOneCodeStandForEndlessText) {
  const SharedCMap cmap = parse("beginbfchar <01> <" + std::string(1024, '4') + "> <02> <" +
                                std::string(1028, '4') + "> endbfchar");
  EXPECT_EQ(text_of(*cmap, 1).size(), 256 * 3);
  EXPECT_EQ(text_of(*cmap, 2), "none");
}

// Of the ranges that start at <10>, the later one gives 0x11 the CID 200 + 1, and 0x12, which it
// does not reach, falls back to 100 + 2. 0x1F belongs to <18>, hence 300 + 7. A notdef range adds
// no offset, so 0x85 gives plain 7. The two-byte code 6 comes from the Identity-H parent, and at
// 0xF0000000 the sum no longer fits.
TEST(CMap, MapsCodesToCids) {
  const SharedCMap cmap = parse(R"(/Identity-H usecmap /WMode 1 def /CMapName /A#42 def
      /CIDSystemInfo << /Registry (Adobe) /Ordering /GB1 /Supplement 2 >> def
      begincodespacerange <8140> <9FFC> endcodespacerange
      begincidrange <10> <1F> 100 <00> <7F> 0 <10> <11> 200 <18> <28> 300
                    <00000000> <FFFFFFFF> 2147483647 endcidrange
      beginnotdefrange <00> <8F> 7 endnotdefrange begincidchar <0005> 9 endcidchar)");
  ASSERT_TRUE(cmap);
  const struct {
    uint32_t code;
    size_t length;
    std::optional<uint32_t> cid;
  } cases[] = {{0x0F, 1, 15},   {0x11, 1, 201},      {0x12, 1, 102}, {0x1F, 1, 307},
               {0x29, 1, 0x29}, {0x85, 1, 7},        {0x90, 1, {}},  {5, 2, 9},
               {6, 2, 6},       {0xF0000000, 4, {}}, {1, 5, {}}};
  for (const auto& c : cases) EXPECT_EQ(cmap->lookup_cid_code(c.code, c.length), c.cid) << c.code;
  EXPECT_TRUE(cmap->in_codespace(0x9040, 2));
  // Codespace ranges hold byte by byte: 0x9020 lies between the two ends as a number, but its
  // second byte is below 0x40.
  EXPECT_FALSE(cmap->in_codespace(0x9020, 2));
  EXPECT_EQ(cmap->metadata().name, "AB");
  EXPECT_EQ(cmap->metadata().writing_mode, WritingMode::Vertical);
  EXPECT_EQ(cmap->metadata().character_collection, (CharacterCollection{{CidFamily::GB1}, 2}));
}

TEST(CMap, PassesOverOddTokensBetweenSections) {
  const SharedCMap cmap = parse(
      "/CMapName /A - B def { 12ab } ) ] > 1 begincodespacerange <00> <FF> endcodespacerange1 "
      "beginbfchar <01> <41> endbfchar (open");
  ASSERT_TRUE(cmap);
  EXPECT_EQ(text_of(*cmap, 1), "A");
}

// Among these are a section without its end, a negative CID, a code of five bytes, ends of unequal
// length, an array shorter than its range, and a parent that is not named or not found.
TEST(CMap, RefusesMalformedTextAndCycles) {
  for (const char* text : {"begincidrange <00> <FF> 0", "begincidchar <00> -1 endcidchar",
                           "begincidchar <0000000000> 1 endcidchar", "beginbfchar <01> endbfchar",
                           "begincodespacerange <00> <FFFF> endcodespacerange",
                           "beginbfrange <00> <FFFFFFFF> [<41>] endbfrange", "usecmap",
                           "/Unknown usecmap", "bcmap", "{ 1 }"}) {
    EXPECT_FALSE(parse(text)) << text;
  }
  // This resolver gives the same text for every name, so the map is its own ancestor and only the
  // depth limit ends the loading.
  EXPECT_FALSE(load(kIdentityH, [](CMapName) { return as_bytes("/Self usecmap"); }));
}

TEST(BinaryCMap, RefusesEveryCutThroughARecord) {
  const std::string file = fixtures::from_hex(
      "62636d6170 01 00000021  0a 0000000c 01 0001 20 7e 0005  0e 0000000b 4100 4200 0003");
  ASSERT_TRUE(parse(file));
  EXPECT_EQ(parse(file)->lookup_cid_code(0x41, 1), 5);
  // Byte 9 is the low byte of the total size in the header. The header ends at 10, the first
  // record at 10 + 12 = 22 and the second at 22 + 11 = 33, so only these sizes cut between
  // records; 34 reaches past the data.
  for (char size = 0; size <= 34; ++size) {
    std::string cut = file;
    cut[9] = size;
    EXPECT_EQ(parse(cut) != nullptr, size == 10 || size == 22 || size == 33) << int{size};
  }
}

TEST(BuiltInCMaps, AnswerAsTheirSourceFilesDo) {
  size_t checked = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(TAVORINE_CMAP_DIR)) {
    const std::string name = file.path().filename();
    const auto binary = load_embedded(CMapName::from_bytes(name));
    // Files that are not in the collection are passed over; the count at the end shows that no
    // predefined map was missed.
    if (!binary) continue;
    SCOPED_TRACE(name);
    ++checked;
    const std::string text = testing::read_file(file.path().string());
    const SharedCMap source = parse(text);
    const SharedCMap packed = parse_inner(*binary);
    ASSERT_TRUE(source && packed);
    EXPECT_EQ(packed->metadata().name, name);
    EXPECT_EQ(packed->metadata().character_collection, source->metadata().character_collection);
    EXPECT_EQ(packed->metadata().writing_mode.has_value(), name.ends_with('V'));
    EXPECT_TRUE(std::ranges::equal(packed->codespace_ranges(), source->codespace_ranges()));

    // Every code that the file spells out, and its neighbours.
    for (size_t at = text.find('<'); at != std::string::npos; at = text.find('<', at + 1)) {
      // The distance between the brackets is twice the number of bytes plus one, and the division
      // drops the one: for <8140> it is 5, which gives 2.
      const size_t length = (text.find('>', at) - at) / 2;
      const auto spelled = static_cast<uint32_t>(std::strtoul(&text[at + 1], nullptr, 16));
      // The neighbours of 0 and 0xFFFFFFFF wrap around, which does no harm because both maps are
      // asked the same question.
      for (const uint32_t code : {spelled - 1, spelled, spelled + 1}) {
        ASSERT_EQ(packed->lookup_cid_code(code, length), source->lookup_cid_code(code, length));
        ASSERT_EQ(packed->lookup_bf_string(code), source->lookup_bf_string(code));
      }
    }
  }
  EXPECT_EQ(checked, kPredefinedNames.size());
}

TEST(BuiltInCMaps, DecodeShiftJisAndAreShared) {
  const std::string text = "PDFの日本語テキスト";
  const std::string encoded = fixtures::Workspace().run_python(
      "import sys; sys.stdout.buffer.write('" + text + "'.encode('cp932'))");
  const SharedCMap encoding = load(CMapName::from_bytes("90ms-RKSJ-H"));
  const SharedCMap unicode = load(*encoding->metadata().character_collection->family.ucs2_cmap());
  std::string decoded;
  uint32_t code = 0;
  // A byte that has no CID by itself is kept as the lead of a two-byte code: 0x93 finds nothing,
  // then 0x93FA is looked up with length 2.
  for (const uint8_t byte : encoded) {
    code = code << 8 | byte;
    if (const auto cid = encoding->lookup_cid_code(code, code > 0xFF ? 2 : 1)) {
      decoded += text_of(*unicode, *cid);
      code = 0;
    }
  }
  EXPECT_EQ(decoded, text);
  // Comparing pointers shows that the vertical map holds the very object that `load` returned, not
  // an equal copy.
  EXPECT_EQ(load(CMapName::from_bytes("90ms-RKSJ-V"))->usecmap(), encoding.get());
}

TEST(BuiltInCMaps, DamageToTheCollectionThrows) {
  EXPECT_THROW(bcmap::Bundle{as_bytes("no Brotli stream")}, std::runtime_error);
}

}  // namespace
}  // namespace pdf_font::cmap
