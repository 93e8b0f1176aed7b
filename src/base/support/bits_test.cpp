/*
 * Walks a reader through nine bytes, with reads that straddle bytes, reads that are refused, and
 * the exact end.
 */
#include "base/support/bits.h"

#include <gtest/gtest.h>

namespace support {
namespace {

TEST(BitReader, ReadsFieldsAcrossBytesAndStopsAtTheEnd) {
  const uint8_t data[] = {0xA1, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF, 0x5A};
  BitReader reader(data);
  EXPECT_EQ(reader.read(4), 0xAU);
  EXPECT_EQ(reader.read(0), 0U);
  EXPECT_EQ(reader.read(33), std::nullopt);
  EXPECT_EQ(reader.read(32), 0x12345678U);
  reader.align();
  // Aligning moved from bit 36 to 40; the 25th bit is the top bit of 0x5A, a zero.
  EXPECT_EQ(reader.read(25), 0xABCDEFU << 1);
  EXPECT_EQ(reader.read(8), std::nullopt);
  EXPECT_EQ(reader.read(7), 0x5AU);
  EXPECT_TRUE(reader.at_end());
}

}  // namespace
}  // namespace support
