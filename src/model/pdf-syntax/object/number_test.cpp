/*
 * Pins down which number tokens are accepted, which value and kind they give, and where the reader
 * stops. A second test covers the conversion to C++ types, where reals are truncated and values
 * out of range are refused.
 */
#include "model/pdf-syntax/object/number.h"

#include <gtest/gtest.h>

#include <cmath>

#include "model/pdf-syntax/testing/parse.h"

namespace pdf_syntax {
namespace {

TEST(Number, ReadsTheLenientGrammar) {
  constexpr auto integer = Number::integer;
  constexpr auto real = Number::real;
  const struct {
    // `rest` follows the token in the input and must be left unread.
    std::string_view token, rest;
    Number value;
  } cases[] = {
      // ISO 32000-1, 7.3.3
      {"43445", "", integer(43445)},
      {"+17", " ", integer(17)},
      {"-98", "/Name", integer(-98)},
      {"34.5", "]", real(34.5)},
      {"-3.62", "", real(-3.62)},
      {"+123.6", "", real(123.6)},
      {"4.", "", real(4)},
      {"-.002", "", real(-.002)},
      // Damage that is tolerated
      {"-", " ", integer(0)},
      {"--5", "]", integer(-5)},
      {".", "(", integer(0)},
      {"12-34", " ", integer(12)},
      {"1.5-2", "", real(1.5)},
      // More digits than 64 bits hold
      {"612.000000000000000000", "", real(612)},
      {"+.000000000000000000001", "", real(1e-21)},
      {"00000000000000000000007", "", integer(7)},
      {"9223372036854775807", "", integer(INT64_MAX)},
      {"-9223372036854775808", "", integer(INT64_MIN)},
      {"9223372036854775808", "", real(0x1p63)},
      {"--18446744073709551616-1", "", real(-0x1p64)},
      {"10000000000000000000.", "", real(1e19)},
  };
  for (const auto& c : cases) {
    const std::string text = std::string(c.token) + std::string(c.rest);
    Reader reader(text);
    EXPECT_EQ(Number::read(reader), c.value) << text;
    EXPECT_EQ(reader.position(), c.token.size()) << text;
  }
  // Here the sign, the point or the tail breaks the token: "1-2.5" fails because a point may not
  // follow the second minus.
  for (const char* text : {"+", "+x", "+-1", "1.2.3", "12abc", "1e5", "1-2.5", "-nan", "..", ""}) {
    EXPECT_FALSE(parse_object<Number>(text)) << text;
  }
  // The sign bit is tested because -0.0 == 0.0 holds.
  EXPECT_TRUE(std::signbit(*parse_object<double>("-0.0")));
  EXPECT_TRUE(std::isfinite(*parse_object<double>(std::string(400, '9'))));
}

TEST(Number, TruncatesRealsAndChecksRanges) {
  // Truncation comes before the range check, so 255.9 fits a byte and 256 does not.
  EXPECT_EQ(parse_object<uint8_t>("255.9"), 255);
  EXPECT_EQ(parse_object<uint8_t>("-0.5"), 0);
  // A real saturates at the 64-bit limits first, and INT64_MAX then fits the type asked for.
  EXPECT_EQ(parse_object<int64_t>("10000000000000000000."), INT64_MAX);
  EXPECT_FALSE(parse_object<uint8_t>("256"));
  EXPECT_FALSE(parse_object<size_t>("-1"));
  EXPECT_FALSE(parse_object<int32_t>("2147483648"));
}

}  // namespace
}  // namespace pdf_syntax
