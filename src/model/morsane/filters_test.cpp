/*
 * Checks how streams are decoded, verified and compressed, on small inputs written out in the
 * tests. Two tables pair dictionary entries and raw data with the expected bytes or with part of
 * the error message. A third has zlib data cut at several places, for which the answer is whether
 * they are whole. The last test takes streams through compression and back, and makes sure that a
 * refused operation changes nothing.
 */
#include <gmock/gmock.h>

#include "base/fixtures/workspace.h"
#include "base/support/deflate.h"
#include "model/morsane/testing/values.h"

namespace tavorine_morsane {
namespace {

using fixtures::from_hex;

// The entries must form a valid dictionary, since the pointer is used without a test.
Stream stream_of(std::string_view entries, std::string_view data) {
  return {*parse("<<" + std::string(entries) + ">>").get_if<Dictionary>(), data};
}

std::string deflated(std::string_view hex) {
  return std::string(support::as_text(support::deflate(support::as_bytes(from_hex(hex)))));
}

// In the RunLength case, 02 copies the next three bytes, FE repeats 44 three times (257 - 254) and
// 80 ends the data. With Predictor 12, the second row adds the one above: 01 + 01 = 02. Nine
// columns of one bit take two bytes per row.
TEST(StreamFilters, DecodesChainsWithTheirOwnParameters) {
  const struct {
    std::string_view entries;
    std::string data;
    std::string_view plain_hex;
  } cases[] = {
      {"/Filter[]", "A", "41"},
      {"/Filter/AHx", "41 424>", "414240"},
      {"/Filter/ASCII85Decode", "z5sdp~>\n", "00000000 414243"},
      {"/Filter[/AHx/RL]", "02414243FE4480", "414243444444"},
      // The example of ISO 32000-1, 7.4.4.2.
      {"/Filter/LZWDecode", from_hex("800B6050220C0C8501"), "2D2D2D2D2D412D2D2D42"},
      {"/Filter/FlateDecode", from_hex("7801 010500FAFF 414243"), "414243"},
      {"/Filter[/FlateDecode/DCT]/DecodeParms[<</Predictor 12/Columns 3>> null]",
       deflated("02010101 02010101"), "010101 020202"},
      {"/Filter/FlateDecode/DecodeParms<</Predictor 2/Columns 3>>", deflated("010101"), "010203"},
      {"/Filter/FlateDecode/DecodeParms<</Predictor 15/Columns 9/BitsPerComponent 1>>",
       deflated("00F080 020F00"), "F080 FF80"},
      // Two white rows and the end-of-block mark, with no number of rows given.
      {"/Filter/CCF/DecodeParms<</K -1/Columns 4>>", from_hex("C0040040"), "F0 F0"},
      {"/Filter/JBIG2Decode",
       from_hex("00000000 30 00 01 00000013 00000004 00000002 00000000 00000000 00 0000"), "F0 F0"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(plain_text(stream_of(c.entries, c.data)), from_hex(c.plain_hex)) << c.entries;
  }
}

// The Crypt case needs no data, because the names are resolved before any decoding. In the Columns
// 2 case, a row takes three bytes with its type, and two are given.
TEST(StreamFilters, FailsRatherThanReturnWrongBytes) {
  const struct {
    std::string_view entries;
    std::string data;
    std::string_view message;
  } cases[] = {
      {"/Filter 5 0 R", "", "expected type Name or Array but found type Reference"},
      {"/Filter/Crypt", "", "decompression algorithms"},
      {"/Filter/AHx", "41G2", "decoding ASCIIHex failed: invalid hex digit"},
      {"/Filter/ASCII85Decode", "!!z~>", "in the middle of a group"},
      {"/Filter/ASCII85Decode", "uuuuu~>", "multiplication overflow"},
      {"/Filter/JBIG2Decode/DecodeParms<</JBIG2Globals 5 0 R>>", "", "global segments"},
      {"/Filter/JPXDecode", "junk", "JPXDecode failed"},
      {"/Filter/FlateDecode/DecodeParms<</Predictor 10>>", deflated("0500"), "filter type (5)"},
      {"/Filter/FlateDecode/DecodeParms<</Predictor 10/Columns 2>>", deflated("0000"), "to fill"},
      {"/Filter/FlateDecode/DecodeParms<</Predictor 10/Colors 4/Columns 9223372036854775807>>",
       deflated("00"), "unusable predictor"},
  };
  for (const auto& c : cases) {
    const auto plain = stream_of(c.entries, c.data).get_plain_content();
    ASSERT_FALSE(plain) << c.entries;
    EXPECT_THAT(plain.error().message(), testing::HasSubstr(c.message));
  }
}

TEST(StreamFilters, TellsCutDataFromThoseThatWereNeverFinished) {
  // "ABC", as zlib gives it when it is flushed, and then "DEF".
  const std::string flushed = from_hex("789C 7274720600 0000FFFF");
  // Five bytes of compressed data and four of checksum. Keeping five therefore loses just the
  // checksum, while keeping three cuts the last block.
  const std::string end = from_hex("7371750300 057E0196");
  const std::pair<std::string, bool> cases[] = {
      {flushed + end, true},
      {flushed + end.substr(0, 5), true},  // without the checksum
      {flushed + end.substr(0, 3), false},
      {flushed, true},
      {flushed.substr(0, flushed.size() - 1), false},
      {from_hex("789C 07 0000FFFF"), false},  // a block of no known kind
  };
  for (const auto& [data, is_whole] : cases) {
    // get_plain_content would not do here, as it returns what it can read of cut data and
    // succeeds.
    EXPECT_EQ(stream_of("/Filter/FlateDecode", data).check_complete().has_value(), is_whole)
        << testing::PrintToString(data);
  }
}

TEST(StreamFilters, CompressesOnlyWhenItPaysAndDecompressesAllButJpeg) {
  const std::string text(1000, 'a');
  Stream stream = stream_of("/DecodeParms<</Predictor 12>>", text);
  stream.compress();
  EXPECT_EQ(stream.dict.name("Filter"), "FlateDecode");
  EXPECT_LT(stream.dict.integer("Length"), 100);
  ASSERT_TRUE(stream.decompress());
  // Equality with a stream without entries shows that Filter and DecodeParms are both gone.
  EXPECT_EQ(stream, Stream({}, text));
  // With no Filter left, a second call fails on the missing key.
  EXPECT_EQ(stream.decompress().error(), Error::DictKey);

  // The first stream is too short to gain from compression and has no filter to undo. The second
  // already has a filter, and it is the JPEG one, which decompress refuses.
  for (const Stream& original :
       {stream_of("", "0123456789 abcdefghijklmnop"), stream_of("/Filter/DCTDecode", text)}) {
    Stream copy = original;
    copy.compress();
    EXPECT_FALSE(copy.decompress());
    EXPECT_EQ(copy, original);
  }
}

}  // namespace
}  // namespace tavorine_morsane
