/*
 * Checks the builder from outside: the exact content drawn for the kinds, the exact dictionary
 * written, and that adding an annotation inside a transaction can be interrupted without a trace.
 * The drawing cases compare whole strings, so a change in the order of operators fails them even
 * if the picture stays the same.
 */
#include "edit/pdf-annot/builder.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/fixtures/interruption.h"
#include "base/fixtures/pdf_builder.h"
#include "edit/pdf-annot/page_attach.h"
#include "model/morsane/testing/values.h"
#include "model/morsane/transaction.h"

namespace pdf_annot {
namespace {

using tavorine_morsane::Document;
using tavorine_morsane::parse;
using Kind = AnnotationKind;

// The appearance on one line, with whole numbers written without a fraction.
std::string drawn(const AnnotationBuilder& builder) {
  Document document;
  // Follows the annotation to its normal appearance; value() requires that the build succeeded.
  const auto* stream = document.lookup(builder.build(document).value())["AP"]["N"].stream();
  std::string text = plain_text(*stream);
  // Takes out the two characters ".0" and keeps the space, so "10.0 " becomes "10 " while "0.5 "
  // stays. It must run before the line breaks become spaces, though numbers are followed by a
  // space anyway.
  for (size_t at; (at = text.find(".0 ")) != std::string::npos;) text.erase(at, 2);
  std::ranges::replace(text, '\n', ' ');
  return text;
}

TEST(AnnotationBuilder, DrawsEachKindInsideItsBox) {
  constexpr geometry::Rect kBox{100, 200, 110, 220};
  // Beyond the plain shapes, the cases cover swapped corners, a markup width of 0 raised to 0.5,
  // an ink path with a single number, which draws nothing, and one with five, whose last is
  // dropped. The custom drawing has an opacity but gets no surrounding graphics state.
  const struct {
    AnnotationBuilder builder;
    std::string_view content;
  } cases[] = {
      {AnnotationBuilder::highlight({110, 220, 100, 200}),
       "q /GS0 gs q 1 1 0 rg 0 0 10 20 re f Q Q"},
      {{.kind = Kind::Square, .rect = kBox, .interior_color = Color{0, 0, 1}, .border_width = 2},
       "q 0 0 1 rg 0 0 0 RG 2 w 1 1 8 18 re B Q"},
      {{.kind = Kind::Circle, .rect = {0, 0, 2, 2}},
       "q 0 0 0 RG 1 w 2 1 m 2 1.5523 1.5523 2 1 2 c 0.4477 2 0 1.5523 0 1 c "
       "0 0.4477 0.4477 0 1 0 c 1.5523 0 2 0.4477 2 1 c h S Q"},
      {{.kind = Kind::Line, .rect = kBox, .line = {{101, 202, 103, 204}}},
       "q 0 0 0 RG 1 w 1 2 m 3 4 l S Q"},
      {{.kind = Kind::StrikeOut, .rect = kBox, .border_width = 0},
       "q 0 0 0 RG 0.5 w 0 10 m 10 10 l S Q"},
      {{.kind = Kind::Squiggly, .rect = kBox}, "q 0 0 0 RG 1 w 0 2 m 4 0 l 8 2 l 10 0 l S Q"},
      {{.kind = Kind::Ink, .rect = kBox, .ink_list = {{{100}, {100, 200, 105, 205, 107}}}},
       "q 0 0 0 RG 1 w 0 0 m 5 5 l S Q"},
      {{.kind = Kind::Polygon, .rect = kBox, .vertices = {{100, 200, 105, 205}}},
       "q 0 0 0 RG 1 w 0 0 m 5 5 l h S Q"},
      {{.kind = Kind::Stamp, .rect = kBox, .icon_name = "Draft"},
       "q 1 0 0 RG 2 w 1 1 8 18 re S Q q 1 0 0 rg BT /Helv 18 Tf 4 1 Td (Draft) Tj ET Q"},
      {AnnotationBuilder::free_text({0, 0, 90, 50}, "a\tb", 12),
       "q 1 1 1 rg 0 0 0 RG 1 w 0.5 0.5 89 49 re B Q "
       "q 0 0 0 rg BT /Helv 12 Tf 3 35 Td (a b) Tj ET Q"},
      // The line fills the room between the borders, a part of it below the baseline.
      {AnnotationBuilder::free_text({0, 0, 90, 13.5}, "a", 12),
       "q 1 1 1 rg 0 0 0 RG 1 w 0.5 0.5 89 12.5 re B Q "
       "q 0 0 0 rg BT /Helv 10 Tf 3 3.2 Td (a) Tj ET Q"},
      {{.rect = kBox, .opacity = 0.5, .custom_appearance = [](auto& out) { out.close_path(); }},
       "h"},
  };
  for (const auto& c : cases) EXPECT_EQ(drawn(c.builder), c.content);
}

// The rectangle is written as given, corners swapped, though the drawing uses positive sides. The
// appearance is object 2 because its graphics state is added before it.
TEST(AnnotationBuilder, WritesTheEntriesThatAreSet) {
  Document document;
  const AnnotationBuilder builder{.kind = Kind::Line,
                                  .rect = {4, 3, 2, 1},
                                  .opacity = 0.5,
                                  .dash_pattern = {{3, 1}},
                                  .line_endings = {{LineEnding::None, LineEnding::Slash}},
                                  .uri = "https://example.org"};
  const auto annotation = document.lookup(builder.build(document).value());
  EXPECT_EQ(*annotation.object(),
            parse("<< /Type /Annot /Subtype /Line /Rect [4.0 3.0 2.0 1.0] /F 4 /CA 0.5"
                  " /LE [/None /Slash] /BS << /W 1.0 /S /D /D [3.0 1.0] >>"
                  " /A << /S /URI /URI (https://example.org) >> /AP << /N 2 0 R >> >>"));
  EXPECT_EQ(*annotation["AP"]["N"]["Resources"]["ExtGState"]["GS0"].object(),
            parse("<< /Type /ExtGState /ca 0.5 /CA 0.5 >>"));
}

TEST(AddAnnotationToPage, ChangesNothingOnceUndone) {
  // The page has no list, a list of its own, or a reference to a list elsewhere; each is changed
  // in a different object.
  for (const char* annots : {"", "/Annots [null]", "/Annots 5 0 R"}) {
    fixtures::PdfBuilder pdf;
    pdf.add_page("", "", annots);
    // Adds arrays until number 5 is reached, so that the reference `5 0 R` leads to a list.
    while (pdf.add("[null]") < 5) {
    }
    for (const auto kind :
         {fixtures::Interruption::WorkLimit, fixtures::Interruption::FailedAllocation}) {
      Document document = tavorine_morsane::load(pdf.build());
      const auto annotate = [&] {
        // Opened before build(), which adds objects itself. If the assertion below fails, the
        // lambda returns before the commit.
        tavorine_morsane::Transaction change(document);
        const auto note = AnnotationBuilder::free_text({0, 0, 50, 20}, "Note", 12).build(document);
        ASSERT_TRUE(note && add_annotation_to_page(document, 1, *note));
        change.commit();
      };
      interrupt(kind, annotate, [&] { return saved(document); });
      // Pages are numbered from 1 for attaching but from 0 in page_ids(), so this is the same
      // page. The last entry is examined because two of the lists start with a null.
      const auto listed = document.lookup(document.page_ids().at(0))["Annots"].elements();
      EXPECT_EQ(listed.back()["Contents"].text(), "Note") << annots;
    }
  }
}

}  // namespace
}  // namespace pdf_annot
