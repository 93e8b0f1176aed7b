/*
 * Opens small documents built in memory and checks which pages come out of their trees, in which
 * order and with which inherited rotation. Object 2 is the root of the tree, and `add` numbers its
 * objects from 3 upwards, so a reference such as 4 0 R is found by counting the calls. `labels`
 * reduces the result to a list of N values to compare.
 */
#include <fmt/core.h>
#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "base/support/parallel.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

using fixtures::PdfBuilder;
using fixtures::ref;
using testing::ElementsAre;

// The N entries by which these tests tell pages apart.
std::vector<int> labels(const Pdf& pdf) {
  std::vector<int> numbers;
  // An unreadable page has no N, so it shows up as 0.
  for (const Page& page : pdf.pages()) numbers.push_back(page.dict().get<int>("N").value_or(0));
  return numbers;
}

// Object 4 is a node, so its second mention is skipped, as is its kid 2 0 R, which leads back to
// the root. Object 3 is a page and counts both times.
TEST(PageTree, PassesOverDamagedAndRepeatedNodes) {
  PdfBuilder file;
  file.set(2,
           "<< /Type /Pages /Kids [3 0 R null 99 0 R 4 0 R 4 0 R"
           "  << /Type /Pages /Kids [<< /N 3 >>] >> << /Type /Pages >> 3 0 R] >>");
  file.add("<< /Type /Page /N 1 >>");
  file.add("<< /Type /Pages /Rotate 90 /Kids [2 0 R << /N 2 >>] >>");

  const Pdf pdf = open_pdf(file.build());
  ASSERT_THAT(labels(pdf), ElementsAre(1, 2, 3, 1));
  EXPECT_EQ(pdf.pages()[1].rotation(), Rotation::Quarter);
  EXPECT_EQ(pdf.pages()[2].rotation(), Rotation::None);
  EXPECT_FALSE(pdf.pages_found_by_brute_force());
  // At depth 0 only the root's own kids are left: the two mentions of object 3.
  EXPECT_THAT(labels(open_pdf(file.build(), "", {.max_page_tree_depth = 0})), ElementsAre(1, 1));
}

TEST(PageTree, KeepsThePlaceOfAnUnreadablePage) {
  PdfBuilder file;
  file.set(2, "<< /Kids [3 0 R 4 0 R 5 0 R 6 0 R 99 0 R] >>");
  file.add("<< /N 1 >>");
  // The MediaBox array is not closed, which spoils the dictionary. The page keeps its place, while
  // the null object 5 and the absent 99 take none.
  file.add("<< /N 2 /MediaBox [0 0 9 9 /Contents 7 0 R >>");
  file.add("null");
  file.add("<< /N 3 >>");
  const Pdf pdf = open_pdf(file.build());
  EXPECT_THAT(labels(pdf), ElementsAre(1, 0, 3));
  ASSERT_EQ(pdf.unreadable_pages().size(), 1U);
  EXPECT_EQ(pdf.unreadable_pages()[0].id, (ObjectIdentifier{4, 0}));
  EXPECT_EQ(pdf.unreadable_pages()[0].parent, (ObjectIdentifier{2, 0}));
}

// A Kids array with something in it makes a node even of a Type Page. Where it is empty or
// missing, 3 still counts by its Contents and 4 by its Type.
TEST(PageTree, KidsTellANodeFromAPage) {
  PdfBuilder file;
  file.set(2,
           "<< /Kids [<< /Kids [<< /N 1 >>] >> << /Type /Page /Kids [<< /N 2 >>] >>"
           "  << /Type /Pages /N 3 /Contents [] >> << /Type /Page /Kids [] /N 4 >>"
           "  << /Type /Pages /Kids [] >> << /Type /Pages >>] >>");
  EXPECT_THAT(labels(open_pdf(file.build())), ElementsAre(1, 2, 3, 4));
}

TEST(PageTree, AnyDepthFitsASmallStack) {
  PdfBuilder file;
  file.set(2, "<< /Kids [3 0 R] >>");
  for (int depth = 0; depth < 40'000; ++depth) {
    file.add("<< /Type /Pages /Kids [" + ref(file.next_number() + 1) + "] >>");
  }
  file.add("<< /N 1 >>");

  EXPECT_FALSE(try_open_pdf(file.build()));
  // 512 KiB over 40,000 levels is about 13 bytes each, too little for a recursive walk or release.
  support::run_with_stack(512 << 10, [&] {
    EXPECT_THAT(labels(open_pdf(file.build(), "", {.max_page_tree_depth = 50'000})),
                ElementsAre(1));
  });
}

TEST(PageTree, DirectNodesThatShareTheirKidsAreWalkedOnce) {
  PdfBuilder file;
  file.set(2, "<< /Kids 3 0 R >>");
  // Each level names the next one twice, so following every path would mean 2^100 visits.
  for (int depth = 0; depth < 100; ++depth) {
    file.add(fmt::format("[<< /Type /Pages /Kids {0} >> << /Type /Pages /Kids {0} >>]",
                         ref(file.next_number() + 1)));
  }
  file.add("[<< /N 1 >>]");
  EXPECT_THAT(labels(open_pdf(file.build())), ElementsAre(1, 1));
}

TEST(PageTree, ReplacesALostNodeByWhatNamesItAsItsParent) {
  PdfBuilder file;
  // Objects 4 and 5 stand in for 90 0 R and inherit the root's rotation. As 5 lists 7 before 6,
  // the labels run 1, 2, 3, and then comes object 3 with its 4.
  file.set(2, "<< /Kids [90 0 R 3 0 R] /Rotate 90 >>");
  file.add("<< /Type /Page /N 4 >>");
  file.add("<< /Type /Page /N 1 /Parent 90 0 R >>");
  file.add("<< /Type /Pages /Parent 90 0 R /Kids [7 0 R 6 0 R] >>");
  file.add("<< /Type /Page /N 3 /Parent 5 0 R >>");
  file.add("<< /Type /Page /N 2 /Parent 5 0 R >>");
  file.add("<< /Type /Page /N 5 /Parent 2 0 R >>");  // no longer listed

  const Pdf pdf = open_pdf(file.build());
  EXPECT_THAT(labels(pdf), ElementsAre(1, 2, 3, 4));
  EXPECT_EQ(pdf.pages()[0].rotation(), Rotation::Quarter);
  EXPECT_TRUE(pdf.pages_found_by_brute_force());
}

TEST(PageTree, SearchesForPagesWhereItLeadsToNone) {
  for (const char* root : {"null", "<< /Type /Pages >>", "<< /Type /Pages /Kids [99 0 R] >>"}) {
    PdfBuilder file;
    file.set(2, root);
    // None of these three passes for a page, so opening fails until real ones are added.
    file.add("<< /Type /Annot /Contents (note) >>");
    file.add("<< /ByteRange [] /Contents <00> >>");
    const int content = file.add_stream("/Type /Page", "");
    EXPECT_EQ(try_open_pdf(file.build()).error().message(), "Invalid");

    file.add("<< /Type /Page /N 1 >>");
    file.add("<< /Type /Page /N 3 /Parent 9 0 R >>");
    file.add("<< /N 2 /Parent 9 0 R /Contents " + ref(content) + " >>");
    // Object 7 comes first in the file, but this node lists 8 before it, so N 2 precedes N 3.
    file.add("<< /Type /Pages /Kids [8 0 R 7 0 R] /Rotate 90 >>");
    const Pdf pdf = open_pdf(file.build());
    EXPECT_THAT(labels(pdf), ElementsAre(1, 2, 3));
    EXPECT_EQ(pdf.pages()[2].rotation(), Rotation::Quarter);
    EXPECT_TRUE(pdf.pages_found_by_brute_force());
  }
}

TEST(PageTree, RefusesTooManyPages) {
  const auto open_with_pages = [](size_t count) {
    std::string kids;
    while (count-- > 0) kids += "<<>>";
    PdfBuilder file;
    file.set(2, "<< /Kids [" + kids + "] >>");
    return try_open_pdf(file.build());
  };
  EXPECT_TRUE(open_with_pages(50'000));
  // The 2 counts cross-reference entries: the pages are direct objects and have none of their own.
  EXPECT_EQ(open_with_pages(50'001).error().message(), "TooLarge(2, 50001)");
}

}  // namespace
}  // namespace pdf_syntax
