// The fax and JBIG2 filters. Their decoders have tests of their own.
#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "model/pdf-syntax/filter/filter.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace {

using fixtures::from_hex;

// Decodes `hex` with the parameters parsed from the dictionary text in `params`; `height` stands
// for the image's own height. The result is copied into a string to compare with from_hex.
DecodeResult<std::string> run(Filter filter, std::string_view hex, std::string_view params,
                              const DecodeLimits& limits = {}, uint32_t height = 0) {
  const std::string input = from_hex(hex);
  const Dict dict = Reader(params).read_without_context<Dict>().value();
  TRY_ASSIGN(const auto result,
             filter::apply(filter, support::as_bytes(input), dict, {.height = height}, limits));
  return std::string(support::as_text(result.data));
}

TEST(FaxFilter, ReadsItsParametersAndKeepsWholeRows) {
  // In Group 4, each bit that is set makes one white row.
  EXPECT_EQ(run(Filter::CcittFax, "FF", "<</K -1/Columns 4>>", {}, 3), from_hex("F0F0F0"));
  // Without Columns a row has 1728 pixels, or 216 bytes. Rows stops the output after one row
  // although the input codes eight, and BlackIs1 turns white into zeros.
  EXPECT_EQ(run(Filter::CcittFax, "FF", "<</K -1/Rows 1/BlackIs1 true>>"), std::string(216, '\0'));
  // The first digit is Rows and the second the image height. The larger one counts, so each pair
  // gives three rows.
  for (const char* rows_and_height : {"13", "31", "33"}) {
    const std::string params = fmt::format("<</K -1/Columns 4/Rows {}>>", rows_and_height[0]);
    EXPECT_EQ(run(Filter::CcittFax, "FF", params, {}, rows_and_height[1] - '0'),
              from_hex("F0F0F0"));
  }
  // Two set bits make two rows, which are kept although the zeros after them code nothing. With
  // zeros alone there is no row to keep, and decoding fails.
  EXPECT_EQ(run(Filter::CcittFax, "C000", "<</K -1/Columns 4>>"), from_hex("F0F0"));
  EXPECT_FALSE(run(Filter::CcittFax, "0000", "<</K -1/Columns 4>>"));
  EXPECT_FALSE(run(Filter::CcittFax, "FF", "<</K -1/Columns 0>>"));
  // This is 2^32 + 8, which would pass as 8 columns if it were cut to 32 bits.
  EXPECT_FALSE(run(Filter::CcittFax, "FF", "<</K -1/Columns 4294967304>>"));
}

TEST(BilevelFilters, FailBeyondTheirLimits) {
  // Each image takes exactly 8 bytes and 64 pixels, so those limits just suffice and one less of
  // either must fail.
  const std::pair<Filter, std::string_view> images_of_8_by_8[] = {
      {Filter::CcittFax, "FF"},
      {Filter::Jbig2, "00000000 30 00 01 00000013 00000008 00000008 00000000 00000000 00 0000"}};
  for (const auto& [filter, hex] : images_of_8_by_8) {
    const std::string_view params = "<</K -1/Columns 8>>";
    EXPECT_EQ(run(filter, hex, params, {.max_bytes = 8, .max_pixels = 64}), std::string(8, '\xFF'));
    EXPECT_EQ(run(filter, hex, params, {.max_bytes = 7}),
              support::fail(DecodeFailure{DecodeFailure::StreamTooLarge, 8, 7}));
    EXPECT_EQ(run(filter, hex, params, {.max_pixels = 63}),
              support::fail(DecodeFailure{DecodeFailure::ImageDecode}));
  }
}

}  // namespace
}  // namespace pdf_syntax
