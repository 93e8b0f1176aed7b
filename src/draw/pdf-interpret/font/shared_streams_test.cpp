/*
 * Counts how often the reader runs, to check that a shared stream is read again only after its
 * last holder lets go, and that a failed read is not repeated.
 */
#include "draw/pdf-interpret/font/shared_streams.h"

#include <gtest/gtest.h>

#include "draw/pdf-interpret/font/testing/sample_fonts.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret::font {
namespace {

TEST(SharedStreams, ReadsAStreamOnceWhileItsValueIsHeldAndRemembersFailures) {
  const auto pdf = pdf_syntax::open_pdf(page_with_font("/Good @(abc)@ /Bad @(x)@", ""));
  const auto font = *pdf.pages()[0].resources().get_font("F");
  const SharedStreams<size_t> sizes;
  int reads = 0;
  const auto get = [&](std::string_view key) {
    return sizes.get(*font.get<pdf_syntax::Stream>(key), ignore_warning, [&](support::Bytes data) {
      ++reads;
      return data.size() > 1 ? std::make_shared<const size_t>(data.size()) : nullptr;
    });
  };

  auto held = get("Good");
  EXPECT_EQ(get("Good"), held);
  EXPECT_EQ(get("Bad"), nullptr);
  EXPECT_EQ(get("Bad"), nullptr);
  EXPECT_EQ(reads, 2);
  // Drops the only owner the test keeps, so the value is gone and the next get must run the reader
  // a third time.
  held.reset();
  EXPECT_EQ(*get("Good"), 3u);
  EXPECT_EQ(reads, 3);
}

}  // namespace
}  // namespace pdf_interpret::font
