/*
 * Runs parse_acroform on small PDFs built in memory and checks the plain tree that comes out. The
 * tests go from the entries of one dictionary to the shape of the tree, its depth limit, the
 * fields that only pages show, and the charge for work. The parse helper adds the last page and
 * the catalog entry, so pages whose indexes matter have to be added before it is called. Objects
 * are numbered from 3 in the order they are added.
 */
#include "edit/pdf-forms/parse.h"

#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "base/support/work.h"
#include "edit/pdf-forms/locate.h"
#include "model/morsane/testing/values.h"
#include "model/pdf-syntax/testing/open.h"

namespace tavorine_forms {
namespace {

using fixtures::ref;
using testing::ElementsAre;

// Changes the builder that it is given, so a later build has the same form and extra page. The
// tree borrows nothing and can outlive the opened PDF.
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
  // Both pages list object 3 and the last one wins, so its page is 1. The null and the missing
  // object 99 are passed over.
  for (int i = 0; i < 2; ++i) pdf.add_page("", "", "/Annots [null 99 0 R 3 0 R]");
  // /CO keeps its own order: object 4 is node 1 and object 3 is node 0, while object 1 is no field
  // and drops out.
  const FieldTree tree = parse(pdf, "/Fields [3 0 R 4 0 R] /CO [4 0 R 1 0 R 3 0 R] /Q 2");

  EXPECT_THAT(tree.calculation_order, ElementsAre(1, 0));
  EXPECT_EQ(tree.default_quadding, Quadding::Right);
  const FieldNode& field = tree.fields.at(0);
  EXPECT_EQ(field.partial_name, "café");
  EXPECT_EQ(field.page, 1u);
  EXPECT_EQ(field.quadding, Quadding::Left);
  // The 3 in the array is neither a string nor a name, so it leaves no text.
  EXPECT_EQ(field.value, FieldValue(std::vector<std::string>{"a\nb", "c"}));
  EXPECT_EQ(field.default_value, FieldValue("ł"));
  EXPECT_THAT(field.rect.value(), ElementsAre(1, 2, 9, 8));
  EXPECT_THAT(field.options, ElementsAre(ChoiceOption{"A", "A"}, ChoiceOption{"x", "Label"}));
  EXPECT_EQ(field.on_state, "On");
  EXPECT_FALSE(field.mk.value().border_color);
  EXPECT_THAT(field.mk->background_color.value(), ElementsAre(1, 0));
  EXPECT_EQ(field.border_style.value().style, 'D');
  // The key alone counts, even with a null value.
  EXPECT_TRUE(field.has_actions);
  EXPECT_FALSE(tree.fields.at(1).on_state) << "the keys of a stream are no states";
  EXPECT_FALSE(tree.fields.at(1).page);
}

TEST(ParseAcroform, PassesOverBadEntriesAndCycles) {
  fixtures::PdfBuilder pdf;
  pdf.add("<< /T (a) /Kids [null 3 0 R << /Kids [<< /T (b) >> << /T (c) >>] >> 4 0 R] >>");
  pdf.add("<< /T (d) /Kids 5 0 R >>");
  pdf.add("[<< /T (e) /Kids 5 0 R >> << /T (f) /Kids 5 0 R >>]");
  pdf.add_stream("/T (g)", "");  // as some programs write all fields
  // Object 4 is reached through 3 first, so its second place in /Fields adds nothing. The array 5
  // is read once, below d: e and f refer back to it, get no kids and so are leaves.
  const FieldTree tree = parse(pdf, "/Fields [99 0 R 3 0 R 4 0 R 6 0 R]");
  std::vector<std::string> names;
  for (const size_t i : tree.terminal_fields()) names.push_back(tree.fully_qualified_name(i));
  EXPECT_THAT(names, ElementsAre("a.b", "a.c", "a.d.e", "a.d.f", "g"));
}

TEST(ParseAcroform, StopsAtAHundredLevels) {
  fixtures::PdfBuilder pdf;
  // Each object has the next one as its only kid. The limit counts the root, so the last 20 of
  // these are dropped.
  for (int i = 0; i < 120; ++i) pdf.add("<< /Kids [" + ref(pdf.next_number() + 1) + "] >>");
  EXPECT_EQ(parse(pdf, "/Fields [3 0 R]").fields.size(), 100u);
}

TEST(ParseAcroform, ReadsTheFieldsThatOnlyPagesShowAsTheyAreFilled) {
  const std::string widget = "<< /Subtype /Widget ";
  const struct {
    std::string_view name;             // none if it is no such field
    std::vector<std::string> objects;  // from the fifth on, and all on the page
    std::vector<uint32_t> widgets;
  } cases[] = {
      {"a", {widget + "/FT /Tx /T (a) >>"}, {5}},
      {"g.a", {widget + "/FT /Ch /T (a) /Parent 3 0 R >>"}, {5}},
      {"ł\uFFFD", {widget + "/FT /Sig /T <FEFF0142D800> >>"}, {5}},
      {"r.s",
       {widget + "/Parent 7 0 R >>", widget + "/Parent 7 0 R >>",
        widget + "/T (s) /FT /Btn /Parent 8 0 R /Kids [5 0 R 6 0 R] >>", "<< /T (r) >>"},
       {5, 6}},
      // Two have the name, or the form lists it.
      {"", {widget + "/FT /Btn /T (a) >>", widget + "/FT /Tx /T (a) >>"}, {}},
      {"", {widget + "/FT /Btn /T (g.b) >>"}, {}},
      {"", {widget + "/FT /Tx /T (g) >>"}, {}},
      {"", {widget + "/FT /Tx /T (s) >>"}, {}},
      {"", {widget + "/FT /Tx /Parent 3 0 R >>"}, {}},
      // There is no widget, no name or no type, or only the widget has one.
      {"", {"<< /Subtype /Link /FT /Tx /T (a) >>"}, {}},
      {"", {widget + "/FT /Tx >>"}, {}},
      {"", {widget + "/T (a) >>"}, {}},
      {"", {widget + "/FT /Btn /Parent 6 0 R >>", "<< /T (a) >>"}, {}},
      // It is a part of itself, or of a stream.
      {"", {widget + "/FT /Tx /T (a) /Parent 6 0 R >>", "<< /Parent 5 0 R >>"}, {}},
      {"", {widget + "/Parent 6 0 R >>", fixtures::stream("/FT /Tx /T (a)", "")}, {}},
  };
  for (const auto& c : cases) {
    fixtures::PdfBuilder pdf;
    pdf.add("<< /T (g) /Kids [4 0 R] >>");
    pdf.add("<< /T (b) /FT /Tx >>");
    std::string shown;
    for (const std::string& object : c.objects) shown += ref(pdf.add(object)) + ' ';
    pdf.add_page("", "", "/Annots [" + shown + "]");
    const int stream = pdf.add_stream("/T (s)", "");
    const FieldTree tree = parse(pdf, "/Fields [3 0 R " + ref(stream) + "]");
    // The index has to agree with the parser on which widgets make up such a field.
    const FieldIndex index(tavorine_morsane::load(pdf.build()));

    std::vector<uint32_t> listed;
    for (const size_t field : tree.terminal_fields()) {
      const int number = tree.fields[field].object_id.value().obj_number;
      // Object 4, which is g.b, and the stream s are listed by the form in each case, so they are
      // leaves besides the ones expected.
      if (number == 4 || number == stream) continue;
      EXPECT_EQ(tree.fully_qualified_name(field), c.name);
      EXPECT_EQ(tree.fields[field].page, 0u);
      listed.push_back(number);
    }
    EXPECT_EQ(listed, c.widgets) << c.objects[0];
    const FieldParts* const field = index.find(ObjectId{5});
    EXPECT_EQ(field, c.widgets.empty() ? nullptr : index.find(c.name)) << c.objects[0];
    EXPECT_EQ(field ? field->widget_ids : std::vector<ObjectId>(),
              std::vector<ObjectId>(c.widgets.begin(), c.widgets.end()))
        << c.objects[0];
  }
}

TEST(ParseAcroform, CountsTheLongNamesThatItJoins) {
  fixtures::PdfBuilder pdf;
  pdf.add("(" + std::string(10'000, 'a') + ")");
  // The names share one string of 10'000 characters, but each of the 86 levels copies what is
  // joined so far: 10'000 times 1 + 2 + ... + 86, or about 37 million characters. With the widget
  // and object 90 the chain has 88 dictionaries, which is below kMaxFieldDepth, so depth does not
  // end the walk.
  for (int i = 4; i < 90; ++i) pdf.add("<< /T 3 0 R /Parent " + ref(i + 1) + " >>");
  pdf.add("<< /FT /Tx >>");
  const int widget = pdf.add("<< /Subtype /Widget /T (b) /Parent 4 0 R >>");
  pdf.add_page("", "", "/Annots [" + ref(widget) + "]");
  const support::WorkLimit limit(200'000'000);
  EXPECT_THROW(parse(pdf, ""), support::WorkLimitExceeded);
}

}  // namespace
}  // namespace tavorine_forms
