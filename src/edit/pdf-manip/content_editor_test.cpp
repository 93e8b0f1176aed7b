/*
 * Checks that edits touch only the chosen operations, that brackets and image marks inside strings
 * or image data are not mistaken for real ones, and that streams replaced on a page vanish from
 * the saved file unless another page uses them.
 */
#include "edit/pdf-manip/content_editor.h"

#include <gmock/gmock.h>

#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip::content_editor {
namespace {

using fixtures::ref;
using support::as_text;
using support::to_vector;
using tavorine_morsane::load;

// The six data bytes, 6 by 1 pixels of 8 bits, are " EI [(". They hold a false end mark and open
// brackets, so a reader has to go by the length.
constexpr std::string_view kImage = "BI /W 6 /H 1 /BPC 8 /CS /G ID  EI [( EI";

TEST(ContentEditor, LeavesOtherOperationsByteForByte) {
  const std::string rest = " 0.123456789012 0 m % note\n" + std::string(kImage);
  auto editor = ContentEditor::from_stream(to_vector("q(a)Tj(b)Tj 1 w" + rest)).value();
  editor.remove_range(1, 3);
  // Still index 3 for "1 w", although two operations before it are gone.
  editor.replace(3, {{"w", {2}}});
  // The stream has operations 0 to 5, so this changes nothing.
  editor.remove_range(6, 99);
  // Each removed Tj leaves one line feed, and the blank before "1 w" was outside both extents, so
  // it stays.
  EXPECT_EQ(as_text(editor.encode()), "q\n\n \n2 w\n" + rest);
}

TEST(ContentEditor, CountsOnlyRealBracketsAndImages) {
  const auto nested = [](size_t depth) {
    return ContentEditor::from_stream(
        to_vector(std::string(depth, '[') + std::string(depth, ']') + " TJ"));
  };
  EXPECT_TRUE(nested(64));
  EXPECT_EQ(nested(65).error().message(), "content stream rejected: array nesting too deep");
  // Within a string, brackets are plain text and add no depth.
  EXPECT_TRUE(ContentEditor::from_stream(to_vector("(" + std::string(99, '[') + ") Tj")));

  const auto stripped = strip_inline_images(to_vector("( BI ) Tj " + std::string(kImage) + " Q"));
  EXPECT_EQ(as_text(stripped.content), "( BI ) Tj \n Q");
  EXPECT_THAT(stripped.images, testing::ElementsAre(to_vector(kImage)));
}

TEST(ContentEditor, SavesNoFormerStreamsUnlessTheyAreShared) {
  fixtures::PdfBuilder pdf;
  const int shared = pdf.add_stream("", "1 w");
  const int own = pdf.add_stream("", "2 w");
  const int broken = pdf.add_stream("/Filter /Unknown", "3 w");
  for (const std::string& contents :
       {"[" + ref(shared) + " " + ref(own) + "]", ref(shared), ref(broken)}) {
    pdf.set(pdf.add_page(""), "<< /Type /Page /Parent 2 0 R /Contents " + contents + " >>");
  }
  Document document = load(pdf.build());

  auto editor = editor_for_page(document, 1).value();
  // Page 1 joins both streams, so index 1 is the "2 w" of its own stream.
  editor.remove_range(1, 2);
  ASSERT_TRUE(write_editor_to_page(document, 1, editor));
  EXPECT_EQ(first_page_content(document), "1 w\n\n");
  EXPECT_EQ(as_text(editor_for_page(document, 2)->encode()), "1 w");
  EXPECT_FALSE(load(saved(document)).objects().contains({static_cast<uint32_t>(own), 0}));
  EXPECT_FALSE(editor_for_page(document, 3));
  // Only three pages were added.
  EXPECT_FALSE(editor_for_page(document, 4));
}

}  // namespace
}  // namespace pdf_manip::content_editor
