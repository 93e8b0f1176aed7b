/*
 * Tests the fax decoder from two sides. A drawn picture goes through a separate encoder in five
 * schemes and must come back unchanged, or as its first rows when the data is cut in half. Short
 * streams written out bit by bit then pin down where decoding stops, how many bytes it reports and
 * which pixels reach the sink before an error.
 */
#include "codecs/ccitt/ccitt.h"

#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "codecs/ccitt/testing/picture.h"

namespace tavorine_ccitt {
namespace {

using enum EncodingMode;
using enum DecodeError;
using support::as_bytes;
using support::as_text;

// Spaces between the digits are skipped.
support::ByteVector from_bits(std::string_view digits) {
  support::ByteVector bytes;
  for (size_t count = 0; const char digit : digits) {
    if (digit == ' ') continue;
    if (count % 8 == 0) bytes.push_back(0);
    // The first digit lands in the top bit, and the last byte is padded with zeros: "1000 0011 1"
    // gives 83 80.
    bytes.back() |= (digit - '0') << (7 - count++ % 8);
  }
  return bytes;
}

// Needs every run code of both colours, and then edges that wander for the other modes.
Picture every_code() {
  Picture picture = Picture::blank(5403, 150);
  // Row i is i white pixels, then i black ones, which takes the terminating codes.
  for (uint32_t i = 0; i < 64; ++i) picture.fill(i, i, i);
  // A run of 65 * i is 64 * i + i, a make-up code and then a terminating one. Row 40 uses the
  // longest, 2560 + 40; row 41 has 2665 pixels and needs two make-up codes.
  for (uint32_t i = 0; i <= 41; ++i) picture.fill(65 * i, 64 + i, 65 * i);
  for (uint32_t y = 106; y < 149; ++y) {
    // The spacing cycles through 90, 91 and 92, so edges drift against the row above by varying
    // distances, to either side.
    for (uint32_t x = 0; x < 5000; x += 90 + y % 3) picture.fill(x + y * y % 7, y, 1 + x * y % 11);
  }
  // A row that is black from its first pixel starts with a white run of 0.
  picture.fill(0, 149, picture.width);
  return picture;
}

TEST(Fax, DecodesWhatAnIndependentEncoderWrote) {
  const Picture picture = every_code();
  const struct {
    std::string_view scheme;
    EncodingMode mode;
    bool fill;
  } cases[] = {{"g3:1d", Group3_1D},
               {"g3:1d:fill", Group3_1D, true},
               {"g3:2d", Group3_2D},
               {"g3:2d:fill", Group3_2D, true},
               {"g4", Group4}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.scheme);
    const std::string data = encode_fax(picture, c.scheme);
    const DecodeSettings settings{.mode = c.mode,
                                  .columns = picture.width,
                                  .rows = picture.height,
                                  .end_of_line = c.mode != Group4,
                                  .encoded_byte_align = c.fill,
                                  .black_is_1 = true};
    ByteDecoder whole;
    EXPECT_TRUE(decode(as_bytes(data), whole, settings));
    EXPECT_TRUE(as_text(whole.output) == picture.pixels);

    // The result is ignored because the cut may fall inside a row. What matters is that the rows
    // before it arrive.
    ByteDecoder cut;
    (void)decode(as_bytes(data).first(data.size() / 2), cut, settings);
    EXPECT_GT(cut.rows, 64U);
    EXPECT_LT(cut.rows, picture.height);
    // Part of a broken row may follow the complete ones in `output`, so the comparison stops after
    // the last row counted.
    EXPECT_TRUE(
        picture.pixels.starts_with(as_text(cut.output).substr(0, cut.rows * picture.stride())));
  }
}

TEST(Fax, EndsAtMarksLimitsAndDamage) {
  const std::string eol = " 000000000001 ";
  const std::string row = " 1000 0011 1000 ";  // 3 white, 5 black, 3 white
  // Eleven pixels fill two bytes with five bits of padding, so a white row reads FFE0, as white is
  // 1 by default.
  const DecodeSettings g3{.mode = Group3_1D, .columns = 11};
  const DecodeSettings g4{.mode = Group4, .columns = 11};
  const struct {
    std::string_view name;
    DecodeSettings settings;
    std::string bits;
    std::string_view pixels;
    // Bytes consumed, rounded up. "RTC" reads 12 bits of row and six EOL codes of 12, 84 bits or
    // 11 bytes, and leaves the second row alone. "long fill" reads 12 + 100 + 12 + 12 = 136 bits,
    // or 17 bytes.
    Result<size_t> result;
  } cases[] = {
      {"no row limit", g4, "1 1" + eol + eol + "11111111", "FFE0 FFE0", 4},
      {"row limit", {.columns = 11, .rows = 1}, "1111 1111 1", "FFE0", 1},
      {"aligned rows", {.columns = 11, .encoded_byte_align = true}, "10000000 1", "FFE0 FFE0", 2},
      {"EOFB not expected",
       {.columns = 11, .end_of_block = false},
       "1" + eol + eol,
       "FFE0",
       support::fail(InvalidCode)},
      {"left of the row", g4, "001 00110101 0000101 010", "0000", support::fail(Overflow)},
      {"no data", g4, "", "", 0},
      {"no tag", {.mode = Group3_2D, .columns = 11}, "", "", support::fail(UnexpectedEof)},
      {"RTC", g3, row + eol + eol + eol + eol + eol + eol + row, "E0E0", 11},
      {"long fill", g3, row + std::string(100, '0') + eol + row, "E0E0 E0E0", 17},
      {"run cut at the row end", g3, "1000 0000111", "E000", support::fail(UnexpectedEof)},
      {"the other colour's code", {.mode = Group3_1D, .columns = 8}, "1011 11 11", "F3", 1},
      {"no width", {.mode = Group3_1D}, row, "", support::fail(Overflow)},
      {"huge width", {.columns = UINT32_MAX}, "1", "", support::fail(Overflow)},
  };
  for (const auto& c : cases) {
    ByteDecoder sink;
    EXPECT_EQ(decode(from_bits(c.bits), sink, c.settings), c.result) << c.name;
    // Checked after failures too. "left of the row" delivers a black row, 0000, before VL1 points
    // to position -1 in the next.
    EXPECT_EQ(as_text(sink.output), fixtures::from_hex(c.pixels)) << c.name;
  }
}

}  // namespace
}  // namespace tavorine_ccitt
