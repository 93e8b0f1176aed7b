/*
 * Tests pages through whole files built in memory and opened as a Pdf. Most put a single page
 * straight into the root node of the page tree, so that inherited and own entries can be varied
 * side by side. They cover the boxes and rotation, the joining of content streams, annotations,
 * and the lookup of resources through the levels of the tree.
 */
#include "model/pdf-syntax/page/page.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

using fixtures::PdfBuilder;
using fixtures::ref;

// A file of one page, written directly into the Kids of the root.
std::string with_page(PdfBuilder& file, std::string_view page, std::string_view root = "") {
  // Object 2 is the root of the page tree. The page is a direct dictionary in its Kids, so it
  // takes no object number and added objects start at 3.
  file.set(2, fmt::format("<< /Type /Pages {} /Kids [<< {} >>] >>", root, page));
  return file.build();
}

TEST(Page, SizeFollowsInheritedBoxesAndRotation) {
  // Forty nines exceed the range of a float, so the box has no usable height and the size falls
  // back to US Letter.
  const std::string beyond_floats = fmt::format("/MediaBox [0 {0} 9 {0}]", std::string(40, '9'));
  // In the fourth case the inherited crop box [10 10 50 30] is clipped by the page's media box to
  // [10 10 40 30], 30 by 20. The turn of -90 degrees counts as 270 and swaps the sides to 20 by
  // 30.
  const struct {
    std::string_view root, page;
    int degrees;
    PageSize size;
  } cases[] = {
      {"", "", 0, {612, 792}},
      {"/MediaBox [0 0 100 200] /Rotate 450", "", 90, {200, 100}},
      {"/MediaBox [0 0 100 200] /Rotate 90", "/Rotate 45 /MediaBox [0 0 9]", 0, {100, 200}},
      {"/CropBox [10 10 50 30]", "/MediaBox [0 0 40 200] /Rotate -90", 270, {20, 30}},
      {"", "/MediaBox [0 0 100 200] /CropBox [-50 -50 60 300]", 0, {60, 200}},
      {"", "/MediaBox [0 0 100 200] /CropBox [300 0 400 10] /Rotate 90", 90, {200, 100}},
      {"", "/MediaBox [5 5 105 205] /CropBox [0 0 0 0]", 0, {100, 200}},
      {"", "/MediaBox [5 5 5 205] /CropBox [0 0 9 9] /Rotate 90", 90, {792, 612}},
      {"", "/MediaBox [0 0 0.5 10] /Rotate 180", 180, {1, 10}},
      {"", beyond_floats, 0, {612, 792}},
  };
  for (const auto& c : cases) {
    PdfBuilder file;
    const Pdf pdf = open_pdf(with_page(file, c.page, c.root));
    EXPECT_EQ(degrees(pdf.pages()[0].rotation()), c.degrees) << c.page;
    EXPECT_EQ(pdf.pages()[0].render_dimensions(), c.size) << c.page;
  }
}

TEST(Page, JoinsWhatItCanOfItsContents) {
  // Objects 3 and 4 decode to "one" and "two", object 5 fails to decode and object 99 does not
  // exist. In an array the bad elements are left out, but a lone bad stream fails the whole call.
  // Three times "one" needs 3 + 1 + 3 + 1 + 3 = 11 bytes, one over the limit of 10.
  const struct {
    std::string_view contents;
    std::optional<std::string_view> expected;
  } cases[] = {
      {"3 0 R", "one"},
      {"[3 0 R null 99 0 R 5 5 0 R 4 0 R]", "one two "},
      {"[]", ""},
      {"5 0 R", std::nullopt},
      {"(text)", std::nullopt},
      {"[3 0 R 3 0 R 3 0 R]", std::nullopt},  // over the limit
  };
  for (const auto& c : cases) {
    PdfBuilder file;
    file.add_stream("", "one");
    file.add_stream("/Filter /ASCIIHexDecode", "74776f>");
    file.add_stream("/Filter /ASCIIHexDecode", "not hex");
    const Pdf pdf = open_pdf(with_page(file, fmt::format("/Contents {}", c.contents)), "",
                             {.max_stream_bytes = 10});
    const auto content = pdf.pages()[0].page_stream();
    EXPECT_EQ(content ? std::optional(support::as_text(*content)) : std::nullopt, c.expected)
        << c.contents;
  }
}

TEST(Page, AnnotationsGoOnAfterABadElement) {
  PdfBuilder file;
  const int annotation = file.add("<< /N 2 >>");
  const Pdf pdf =
      open_pdf(with_page(file, "/Annots [<< /N 1 >> null 99 0 R " + ref(annotation) + "]"));
  const auto annots = pdf.pages()[0].annots();
  // The null and the reference to a missing object are dropped, so the indirect annotation moves
  // up to index 1.
  ASSERT_EQ(annots.size(), 2U);
  EXPECT_EQ(annots[1].get<int>("N"), 2);
}

TEST(Resources, TheInnermostValueOfTheRightTypeWins) {
  PdfBuilder file;
  const int form = file.add_stream("", "");
  // On the page, font B is a number and X is a dictionary, not a stream. Neither has the right
  // type, so the lookup goes on to the values of the root.
  const Pdf pdf = open_pdf(with_page(
      file, "/Resources << /Font << /A << /Own true >> /B 5 >> /XObject << /X << >> >> >>",
      "/Resources << /Font << /A << >> /B << >> /C << >> >> /XObject << /X " + ref(form) +
          " >> >>"));

  const Resources& page = pdf.pages()[0].resources();
  // A level without a dictionary of its own, so each lookup must pass through to the page and its
  // ancestors.
  const Resources nested = Resources::from_parent(std::nullopt, page);
  EXPECT_TRUE(nested.get_font("A").value().contains_key("Own"));
  EXPECT_TRUE(nested.get_font("B"));
  EXPECT_TRUE(nested.get_font("C"));
  EXPECT_FALSE(nested.get_font("D"));
  EXPECT_TRUE(nested.get_x_object("X"));

  EXPECT_FALSE(nested.dict());
  // fonts() covers one level only: A and B here, with C left to the parent.
  EXPECT_EQ(page.fonts().size(), 2U);
  EXPECT_EQ(page.parent()->fonts().size(), 3U);
}

// Both pages name object 3 as their Resources, but only the second lies under a node whose fonts
// are object 4. A level cached by its dictionary alone would give both pages the same ancestors.
TEST(Resources, PagesThatShareADictionaryKeepTheirOwnAncestors) {
  PdfBuilder file;
  file.add("<< /Font << /A << >> >> /ExtGState << /G << >> >> /Shading 4 0 R >>");
  file.add("<< /S << >> >>");
  file.set(2,
           "<< /Kids [<< /Resources 3 0 R >> << /Type /Pages /Resources << /Font 4 0 R >>"
           " /Kids [<< /Resources 3 0 R >>] >>] >>");

  const Pdf pdf = open_pdf(file.build());
  for (const Page& page : pdf.pages()) {
    const Resources& resources = page.resources();
    EXPECT_TRUE(resources.get_font("A") && resources.get_ext_g_state("G"));
    EXPECT_TRUE(resources.get_shading("S"));
    EXPECT_FALSE(resources.get_font("G"));
  }
  // S is a shading for both pages through object 3, and a font only where the inner node lists
  // object 4 as Font.
  EXPECT_FALSE(pdf.pages()[0].resources().get_font("S"));
  EXPECT_TRUE(pdf.pages()[1].resources().get_font("S"));
}

}  // namespace
}  // namespace pdf_syntax
