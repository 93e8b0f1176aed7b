/*
 * Checks `CmapSubtable` and the inverse map on tables written out in hexadecimal. Each table goes
 * through `read_cmap` first, so the records and offsets in the digits have to fit the bytes that
 * follow. Small tables cover the arithmetic of the formats, and large ones show that walks neither
 * repeat codes nor run past a work limit.
 */
#include "fonts/sfnt/cmap.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "base/fixtures/workspace.h"
#include "base/support/work.h"

namespace sfnt {
namespace {

using Mappings = std::map<uint32_t, uint16_t>;

TEST(Cmap, LooksUpAndWalksEachFormat) {
  const struct {
    std::string digits;
    Mappings mappings;
  } cases[] = {
      {"0000 0106 0000  00 07 00 09", {{1, 7}, {3, 9}}},
      // The lead byte 1 has the second subheader; the first serves single bytes.
      {"0002 0000 0000  0000 0008" + std::string(254 * 4, '0') +
           "0020 0001 0000 000A  0040 0002 0001 0004  0005 0006 0000",
       {{0x20, 5}, {0x140, 7}}},
      // One segment by delta and one through the glyph array, in a subtable with a wrong length.
      {"0004 0000 0000 0006 0000 0000 0000  0042 0062 FFFF 0000  0041 0061 FFFF  FFC0 0001 0001"
       "0000 0004 0000  0008 0000",
       {{0x41, 1}, {0x42, 2}, {0x61, 9}}},
      {"0006 0000 0000 0030 0002  0004 0005 0006", {{0x30, 4}, {0x31, 5}}},
      {"000A 0000 00000000 00000000 00010000 00000001  0004 0005", {{0x10000, 4}}},
      {"000C 0000 00000000 00000000 FFFFFFFF  0001F600 0001F602 0000FFFE",
       {{0x1F600, 0xFFFE}, {0x1F601, 0xFFFF}}},
      {"000D 0000 00000000 00000000 00000001  00000005 00000006 00000003", {{5, 3}, {6, 3}}},
  };
  for (const auto& c : cases) {
    // One record for platform 0, encoding 4, whose offset 0x0C is the end of this 12-byte header,
    // where the digits of the case begin.
    const std::string table = fixtures::from_hex("0000 0001  0000 0004 0000000C" + c.digits);
    const CmapSubtable subtable = read_cmap(support::as_bytes(table)).at(0);
    Mappings walked;
    subtable.for_each_mapping([&](uint32_t code, uint16_t glyph) { walked[code] = glyph; });
    EXPECT_EQ(walked, c.mappings) << subtable.format;
    for (const auto& [code, glyph] : c.mappings) EXPECT_EQ(subtable.glyph_index(code), glyph);
    // No case maps 0x43. In format 4 it falls into the gap between segments: the search stops at
    // the one that ends at 0x62, and its start 0x61 rules it out.
    EXPECT_EQ(subtable.glyph_index(0x43), std::nullopt);
  }
}

TEST(Cmap, InverseTakesTheWidestSubtableAndItsLowestCharacter) {
  const std::string table = fixtures::from_hex(
      "0000 0002  0003 000A 00000022  0003 0001 00000014"
      "0006 0000 0000 0041 0002 0001 0002"
      "000D 0000 00000000 00000000 00000001  00000391 00000399 00000001");
  // Glyph 1 has 0x41 in the format 6 subtable, but (3, 10) ranks before (3, 1) and its lowest code
  // is 0x391. Glyph 2 appears just in format 6, so it keeps 0x42.
  EXPECT_THAT(build_truetype_cmap_inverse(read_cmap(support::as_bytes(table))),
              testing::ElementsAre(0, 0x391, 0x42));
}

TEST(Cmap, WalksOverlappingFullRangesOnce) {
  std::string table =
      fixtures::from_hex("0000 0001 0003 000A 0000000C 000D 0000 00000000 00000000 00001000");
  // Each of the 4,096 groups is cut to U+10FFFF, and all but the first find their codes already
  // passed.
  for (int i = 0; i < 0x1000; ++i) table += fixtures::from_hex("00000000 FFFFFFFF 00000001");
  size_t count = 0;
  read_cmap(support::as_bytes(table)).at(0).for_each_mapping([&](uint32_t, uint16_t) { ++count; });
  EXPECT_EQ(count, 0x110000);
}

TEST(Cmap, BoundsManyRecordsOfOneHugeSubtable) {
  // 255 records, and at 4 + 8 * 255 a group that covers all of Unicode.
  std::string digits = "0000 00FF";
  for (int i = 0; i < 255; ++i) digits += "0000 0004 000007FC";
  const std::string table = fixtures::from_hex(
      digits + "000D 0000 00000000 00000000 00000001  00000000 0010FFFF 00000003");
  const auto subtables = read_cmap(support::as_bytes(table));
  ASSERT_EQ(subtables.size(), 64U);

  // The group costs 5 * 1,114,112 = 5,570,560, far above this limit, so the walk throws before its
  // first visit.
  const support::WorkLimit limit(100'000);
  EXPECT_THROW(subtables[0].for_each_mapping([](uint32_t, uint16_t) {}),
               support::WorkLimitExceeded);
}

}  // namespace
}  // namespace sfnt
