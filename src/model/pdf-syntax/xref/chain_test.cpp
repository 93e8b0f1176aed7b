#include "model/pdf-syntax/xref/chain.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/support/deflate.h"
#include "model/pdf-syntax/testing/file_writer.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

using support::as_bytes;

TEST(XRefChain, TheNewestEntryOfANumberDecides) {
  FileWriter file;
  for (const int number : {3, 4, 5, 6, 2'000'000}) file.object(number, "1");
  const size_t first = file.table();
  file.object(3, "2");
  file.free(4);
  file.object(5, "2", 1);
  const size_t second = file.stream(9, "/Marker true");

  const Pdf pdf = open_pdf(file.text);
  const XRef& xref = pdf.xref();
  EXPECT_EQ(xref.get<int>({3, 0}), 2);
  EXPECT_FALSE(xref.get({4, 0}));
  EXPECT_FALSE(xref.get({5, 0}));
  EXPECT_EQ(xref.get<int>({5, 1}), 2);
  EXPECT_EQ(xref.get<int>({2'000'000, 0}), 1);
  EXPECT_EQ(xref.len(), 6U);
  EXPECT_EQ(xref.object_offset({3, 0}), file.text.rfind("3 0 obj"));
  EXPECT_TRUE(xref.trailer().contains_key("Marker"));
  EXPECT_FALSE(xref.is_repaired());

  const auto sections = xref::find_sections(pdf.data().bytes());
  ASSERT_EQ(sections.size(), 2U);
  EXPECT_EQ(sections[0].offset, second);
  EXPECT_EQ(sections[0].kind, xref::Section::Kind::Stream);
  EXPECT_EQ(sections[1].offset, first);
}

TEST(XRefChain, AHybridStreamOverridesOnlyTheFreeEntriesOfItsTable) {
  FileWriter file;
  const auto basics = std::exchange(file.pending, {});
  file.object_stream(7, {{3, "1"}, {4, "1"}, {5, "1"}});
  const std::string link = fmt::format("/XRefStm {}", file.stream(8));
  file.previous = 0;
  file.pending = basics;
  file.free(3);
  file.object(4, "2");
  file.table(link);
  // Later updates copy the link, which must not bring the old object 5 back.
  file.object(5, "3");
  file.table(link);
  file.table(link);

  const Pdf pdf = open_pdf(file.text);
  EXPECT_EQ(pdf.xref().get<int>({3, 0}), 1);
  EXPECT_EQ(pdf.xref().get<int>({4, 0}), 2);
  EXPECT_EQ(pdf.xref().get<int>({5, 0}), 3);
  EXPECT_FALSE(pdf.xref().is_repaired());
}

TEST(XRefChain, ReadsFieldsOfEveryWidthAndIgnoresUnknownTypes) {
  for (int width = 1; width <= 8; ++width) {
    FileWriter file;
    file.object_stream(4, {{3, "7"}});
    file.pending[5] = {3, 9, 0};
    file.stream(9, "", /*type_width=*/width, width);

    const Pdf pdf = open_pdf(file.text);
    EXPECT_EQ(pdf.xref().get<int>({3, 0}), 7) << width;
    EXPECT_EQ(pdf.len(), 4U) << width;
    EXPECT_FALSE(pdf.xref().is_repaired()) << width;
  }
}

TEST(XRefChain, WalksLongChainsWithDoubledLinks) {
  FileWriter file;
  file.table();
  for (int i = 0; i < 20'000; ++i) file.table(fmt::format("/XRefStm {}", file.previous));
  EXPECT_FALSE(open_pdf(file.text).xref_rebuilt());
}

TEST(XRefChain, OneBadSectionSpoilsTheChain) {
  const size_t own_offset = FileWriter().text.size();
  const std::string cases[] = {fmt::format("/Prev {}", own_offset),
                               "/Prev -1",
                               "/Prev 99999",
                               "/W [0 0 0] /Index [0 4000000000]",
                               "/W [1 9 1]",
                               "/Index [0 3]",
                               "/Index [2147483647 2]",
                               "/Size null"};
  for (const std::string& entries : cases) {
    FileWriter file;
    file.stream(9, entries);
    const auto chain = xref::read_chain(as_bytes(file.text));
    ASSERT_FALSE(chain) << entries;
    EXPECT_EQ(chain.error().message(), "Invalid") << entries;
    EXPECT_TRUE(open_pdf(file.text).xref_rebuilt()) << entries;
  }
}

TEST(XRefChain, StopsAtTheEntryLimit) {
  const auto open_with_entries = [](size_t count) {
    FileWriter file;
    file.table();
    const size_t offset = file.text.size();
    file.object(
        3, fixtures::stream(fmt::format("/Root 1 0 R /Size 1 /W [0 1 0] /Index [3 {}] /Prev {}",
                                        count - 2, file.previous),
                            std::string(count, '\t')));
    return try_open_pdf(file.text + fmt::format("startxref {}", offset));
  };
  EXPECT_TRUE(open_with_entries(500'000));
  EXPECT_EQ(open_with_entries(900'000).error().message(), "TooLarge(500001, 0)");
}

TEST(XRefChain, ItsStreamsShareOneSizeLimit) {
  const ByteVector zeros = support::deflate(ByteVector(40 << 20));
  FileWriter file;
  file.table();
  const auto reads_with_one_more = [&] {
    const size_t previous = std::exchange(file.previous, file.text.size());
    file.object(3,
                fixtures::stream(fmt::format("/Size 0 /W [1 0 0] /Filter /Fl /Prev {}", previous),
                                 support::as_text(zeros)));
    file.text += fmt::format("startxref {}\n", file.previous);
    return xref::read_chain(as_bytes(file.text)).has_value();
  };
  EXPECT_TRUE(reads_with_one_more());
  EXPECT_FALSE(reads_with_one_more());
}

}  // namespace
}  // namespace pdf_syntax
