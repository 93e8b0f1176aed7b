/*
 * Tries the edges of checked and saturating arithmetic: overflow, negative numbers for unsigned
 * types, and floats at or past the limits.
 */
#include "base/support/checked.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>

namespace support {
namespace {

TEST(Checked, RefusesWhatDoesNotFit) {
  // The product is formed in size_t, so 65536 * 65536 does not wrap to 0 as it would in 32 bits.
  EXPECT_EQ(checked_mul(65536U, 65536U, 3), 12884901888U);
  EXPECT_EQ(checked_mul<uint32_t>(65536, 65536), std::nullopt);
  EXPECT_EQ(checked_mul(-1, 4), std::nullopt);
  EXPECT_EQ(checked_add(SIZE_MAX, 1), std::nullopt);
  EXPECT_EQ(checked_add(size_t{5}, -2), 3U);
  EXPECT_EQ(ceil_div(SIZE_MAX, 2), size_t{1} << 63);
}

TEST(Checked, SaturatesFloats) {
  const struct {
    double value;
    int32_t expected;
  } cases[] = {{-1.9, -1},          {2147483647.5, INT32_MAX},  {1e300, INT32_MAX},
               {-1e300, INT32_MIN}, {-2147483648.0, INT32_MIN}, {NAN, 0}};
  for (const auto& c : cases) EXPECT_EQ(saturate_cast<int32_t>(c.value), c.expected) << c.value;
  // This is 2^64, to which UINT64_MAX itself rounds as a float, so only a >= comparison catches it
  // before the cast.
  EXPECT_EQ(saturate_cast<uint64_t>(18446744073709551616.0f), UINT64_MAX);
  EXPECT_EQ(saturate_cast<uint8_t>(-0.5), 0);
}

}  // namespace
}  // namespace support
