#include "edit/pdf-forms/parse.h"

#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "model/pdf-syntax/testing/open.h"

namespace tavorine_forms {
namespace {

using fixtures::ref;
using testing::ElementsAre;

FieldTree parse(fixtures::PdfBuilder& pdf, const std::string& form) {
  pdf.add_page("");
  pdf.catalog_entries = "/AcroForm << " + form + " >>";
  return parse_acroform(pdf_syntax::open_pdf(pdf.build())).value();
}

TEST(ParseAcroform, ReadsTheEntriesOfAField) {
  fixtures::PdfBuilder pdf;
  pdf.add(
      "<< /T /caf#E9 /FT /Ch /Ff 3 /Q 5 /V [(a\\nb) /c 3] /DV <FEFF0142> /Rect [9 8 1 2] /AA null"
      " /Opt [(A) [(x) (Label)] [(y)] 5] /AP << /N << /Off 1 /On 1 >> >>"
      " /MK << /BC [] /BG [1 0] /R 90 >> /BS << /S /D >> >>");
  pdf.add("<< /AP << /N 5 0 R >> >>");
  pdf.add_stream("/Subtype /Form", "");
  for (int i = 0; i < 2; ++i) pdf.add_page("", "", "/Annots [null 99 0 R 3 0 R]");
  const FieldTree tree = parse(pdf, "/Fields [3 0 R 4 0 R] /CO [4 0 R 1 0 R 3 0 R] /Q 2");

  EXPECT_THAT(tree.calculation_order, ElementsAre(1, 0));
  EXPECT_EQ(tree.default_quadding, Quadding::Right);
  const FieldNode& field = tree.fields.at(0);
  EXPECT_EQ(field.partial_name, "café");
  EXPECT_EQ(field.page, 1u);
  EXPECT_EQ(field.quadding, Quadding::Left);
  EXPECT_EQ(field.value, FieldValue(std::vector<std::string>{"a\nb", "c"}));
  EXPECT_EQ(field.default_value, FieldValue("ł"));
  EXPECT_THAT(field.rect.value(), ElementsAre(1, 2, 9, 8));
  EXPECT_THAT(field.options, ElementsAre(ChoiceOption{"A", "A"}, ChoiceOption{"x", "Label"}));
  EXPECT_EQ(field.on_state, "On");
  EXPECT_FALSE(field.mk.value().border_color);
  EXPECT_THAT(field.mk->background_color.value(), ElementsAre(1, 0));
  EXPECT_EQ(field.border_style.value().style, 'D');
  EXPECT_TRUE(field.has_actions);
  EXPECT_FALSE(tree.fields.at(1).on_state) << "the keys of a stream are no states";
  EXPECT_FALSE(tree.fields.at(1).page);
}

TEST(ParseAcroform, PassesOverBadEntriesAndCycles) {
  fixtures::PdfBuilder pdf;
  pdf.add("<< /T (a) /Kids [null 3 0 R << /Kids [<< /T (b) >> << /T (c) >>] >> 4 0 R] >>");
  pdf.add("<< /T (d) /Kids 5 0 R >>");
  pdf.add("[<< /T (e) /Kids 5 0 R >> << /T (f) /Kids 5 0 R >>]");
  const FieldTree tree = parse(pdf, "/Fields [99 0 R 3 0 R 4 0 R]");
  std::vector<std::string> names;
  for (const size_t i : tree.terminal_fields()) names.push_back(tree.fully_qualified_name(i));
  EXPECT_THAT(names, ElementsAre("a.b", "a.c", "a.d.e", "a.d.f"));
}

TEST(ParseAcroform, StopsAtAHundredLevels) {
  fixtures::PdfBuilder pdf;
  for (int i = 0; i < 120; ++i) pdf.add("<< /Kids [" + ref(pdf.next_number() + 1) + "] >>");
  EXPECT_EQ(parse(pdf, "/Fields [3 0 R]").fields.size(), 100u);
}

}  // namespace
}  // namespace tavorine_forms
