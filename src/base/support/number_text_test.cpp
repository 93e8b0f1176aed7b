/*
 * Checks both directions of the conversion at their edges: malformed text, numbers out of range,
 * the change from fixed notation to padded digits, and rounding to a few decimals.
 */
#include "base/support/number_text.h"

#include <gtest/gtest.h>

#include <cmath>

namespace support {
namespace {

TEST(NumberText, ReadsWholeNumbersOnly) {
  EXPECT_EQ(parse_integer<int>("+12"), 12);
  for (const auto text : {"", "+", "+-1", "1 ", "1.0", "256"}) {
    EXPECT_EQ(parse_integer<uint8_t>(text), std::nullopt) << text;
  }
  // The last exponent does not fit int32_t, so its minus sign alone makes the result zero.
  const struct {
    std::string_view text;
    double value;
  } reals[] = {{"+.5", 0.5},          {"-2.e1", -20}, {"1e999", INFINITY},
               {"-1e999", -INFINITY}, {"1e-999", 0},  {"0.01e-99999999999", 0}};
  for (const auto& c : reals) EXPECT_EQ(parse_double(c.text), c.value) << c.text;
  for (const auto text : {"", "--1", "1,5", "1e", "nan(1)"}) {
    EXPECT_FALSE(parse_double(text)) << text;
  }
}

TEST(NumberText, WritesNoExponent) {
  const auto format_decimal = [](double value, int decimals = 4) {
    std::string text;
    append_decimal(text, value, decimals);
    return text;
  };
  EXPECT_EQ(format_shortest(0.1f), "0.1");
  EXPECT_EQ(format_shortest(1e-7), "0.0000001");
  // Beyond 2^24, where plain fixed notation would give the float's exact value, 1249999948742656,
  // instead of zeros.
  EXPECT_EQ(format_shortest(-1.25e15f), "-1250000000000000");
  EXPECT_EQ(format_shortest(1e23), "1" + std::string(23, '0'));
  EXPECT_EQ(format_real(-3.0), "-3.0");
  EXPECT_EQ(format_real(0.1f), "0.1");
  EXPECT_EQ(format_real(INFINITY), "inf");
  EXPECT_EQ(format_decimal(100), "100");
  EXPECT_EQ(format_decimal(1.23456), "1.2346");
  EXPECT_EQ(format_decimal(-0.00001), "0");
  EXPECT_EQ(format_decimal(INFINITY), "0");
  // A minus sign and 309 digits; the 17 decimals are all zeros and go, along with the point.
  EXPECT_EQ(format_decimal(-1.7e308, 17).size(), 310U);
}

}  // namespace
}  // namespace support
