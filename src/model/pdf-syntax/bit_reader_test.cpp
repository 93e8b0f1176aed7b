/*
 * Takes a reader and a writer through fields that cross byte borders, and checks that a refused
 * request does not move them.
 */
#include "model/pdf-syntax/bit_reader.h"

#include <gtest/gtest.h>

namespace pdf_syntax {
namespace {

TEST(BitReader, ReadsFieldsAcrossBytesAndStopsAtTheEnd) {
  const uint8_t data[] = {0xA1, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF, 0x5A};
  BitReader reader(data);
  EXPECT_EQ(reader.read(4), 0xAU);
  EXPECT_EQ(reader.read(0), 0U);
  EXPECT_EQ(reader.read(33), std::nullopt);
  // Starts in the middle of a byte and so touches five bytes.
  EXPECT_EQ(reader.read(32), 0x12345678U);
  reader.align();
  // The last of the 25 bits is the top bit of 0x5A, a zero.
  EXPECT_EQ(reader.read(25), 0xABCDEFU << 1);
  EXPECT_EQ(reader.read(8), std::nullopt);
  EXPECT_EQ(reader.read(7), 0x5AU);
  EXPECT_TRUE(reader.at_end());
}

TEST(BitWriter, ReplacesOnlyItsOwnBits) {
  support::ByteVector data(3, 0xFF);
  BitWriter writer(data);
  // Only the low four bits count, so this writes zeros.
  EXPECT_TRUE(writer.write(0xF0, 4));
  EXPECT_TRUE(writer.write(0x5A, 8));
  writer.align();
  EXPECT_FALSE(writer.write(0, 9));
  EXPECT_TRUE(writer.write(1, 2));
  EXPECT_EQ(data, (support::ByteVector{0x05, 0xAF, 0x7F}));
}

}  // namespace
}  // namespace pdf_syntax
