/*
 * Writes into bytes of all ones, so that a wrongly cleared neighbour would show.
 */
#include "model/pdf-syntax/filter/bit_writer.h"

#include <gtest/gtest.h>

namespace pdf_syntax::filter {
namespace {

TEST(BitWriter, ReplacesOnlyItsOwnBits) {
  support::ByteVector data(3, 0xFF);
  BitWriter writer(data);
  EXPECT_TRUE(writer.write(0xF0, 4));
  EXPECT_TRUE(writer.write(0x5A, 8));
  writer.align();
  // Aligning moved to bit 16, which leaves 8 bits.
  EXPECT_FALSE(writer.write(0, 9));
  EXPECT_TRUE(writer.write(1, 2));
  EXPECT_EQ(data, (support::ByteVector{0x05, 0xAF, 0x7F}));
}

}  // namespace
}  // namespace pdf_syntax::filter
