/*
 * Checks that the index resolves full names and object numbers to the right field. Each test
 * writes a small PDF whose objects are numbered from 3 in the order they are added, since
 * references and expectations name them by number. The index is then built from the loaded
 * document and asked by name, by object or both. The tests vary what decides whether objects are
 * one field: what the form lists, what pages show, and the type and value.
 */
#include "edit/pdf-forms/locate.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "model/morsane/testing/values.h"

namespace tavorine_forms {
namespace {

TEST(FieldIndex, FindsFieldsByTheirFullNames) {
  fixtures::PdfBuilder pdf;
  // Object 5 is listed below 3 and again at the top. It keeps the name a.b of its first place, so
  // b finds nothing. Object 6 spells a.b in one piece, but comes later and has a type that 5
  // lacks, so it is no twin.
  pdf.catalog_entries = "/AcroForm << /Fields [3 0 R 6 0 R 5 0 R] >>";
  pdf.add("<< /T (a) /Kids [4 0 R 5 0 R] >>");
  pdf.add("<< /T <FEFF0142> >>");
  pdf.add("<< /T (b) /Kids [<< /Rect [0 0 9 9] >>] >>");  // at two places
  pdf.add("<< /T (a.b) /FT /Btn >>");
  Document document = tavorine_morsane::load(pdf.build());
  const FieldIndex index(document);
  const std::pair<std::string_view, uint32_t> cases[] = {{"a.ł", 4}, {"a.b", 5}, {"b", 0},
                                                         {"a", 0},   {"a.", 0},  {"", 0}};
  for (const auto& [name, number] : cases) {
    const FieldParts* const found = index.find(name);
    EXPECT_EQ(found ? found->object_ids : std::vector<ObjectId>(),
              number ? std::vector{ObjectId{number}} : std::vector<ObjectId>())
        << name;
  }
}

TEST(FieldIndex, KnowsTheFieldOfWhateverAPageShows) {
  fixtures::PdfBuilder pdf;
  pdf.catalog_entries = "/AcroForm << /Fields [3 0 R 5 0 R 17 0 R] >>";
  pdf.add("<< /T (a) /FT /Tx /V (1) /Kids [4 0 R] >>");
  pdf.add("<< /Subtype /Widget >>");
  pdf.add("<< /T (b) /Kids [6 0 R] >>");
  pdf.add("<< /T (c) /FT /Tx /V (new) /Parent 5 0 R /Subtype /Widget /Rect [0 0 9 9] >>");
  // The form lists none of these.
  pdf.add("<< /Parent 3 0 R /Subtype /Widget >>");
  pdf.add("<< /Parent 9 0 R /Subtype /Widget >>");
  pdf.add("<< /T (a) /FT /Tx /V (1) >>");  // of a joined file
  pdf.add("<< /T (c) /FT /Tx /V (old) /Parent 11 0 R /Subtype /Widget >>");
  pdf.add("<< /T (b) >>");
  pdf.add("<< /T (a) /FT /Btn /Subtype /Widget >>");
  pdf.add("<< /T (d) /FT /Tx /Subtype /Widget >>");
  pdf.add("<< /Subtype /Widget >>");
  pdf.add("<< /T (c) /FT /Tx /Parent 11 0 R /Subtype /Widget >>");
  pdf.add("<< /Parent 17 0 R /Subtype /Widget >>");
  pdf.add("<< /T () /FT /Tx >>");
  // No page shows 6, so 10 and 15, which are named b.c through 11, join it in spite of an old
  // value or none. Field a is on the page through 4, so 8, named a through 9, stays out although
  // type and value agree.
  pdf.add_page("", "", "/Annots [4 0 R 7 0 R 8 0 R 10 0 R 12 0 R 13 0 R 14 0 R 15 0 R 16 0 R]");
  const FieldIndex index(tavorine_morsane::load(pdf.build()));

  const auto ids = [](std::initializer_list<uint32_t> numbers) {
    return testing::UnorderedElementsAreArray(
        std::vector<ObjectId>(numbers.begin(), numbers.end()));
  };
  const FieldParts& a = *index.find("a");
  EXPECT_THAT(a.object_ids, ids({3}));
  EXPECT_THAT(a.widget_ids, ids({4, 7}));
  const FieldParts& c = *index.find("b.c");
  EXPECT_THAT(c.object_ids, ids({6, 10, 15}));
  EXPECT_EQ(c.object_ids.front(), ObjectId{10}) << "the first that a page shows";
  for (const ObjectId id : {ObjectId{4}, {7}}) EXPECT_EQ(index.find(id), &a);
  for (const ObjectId id : {ObjectId{6}, {10}, {15}}) EXPECT_EQ(index.find(id), &c);
  for (const ObjectId id : {ObjectId{5}, {8}, {9}, {12}, {14}}) EXPECT_FALSE(index.find(id));
  EXPECT_THAT(index.find("d")->widget_ids, ids({13}));
  EXPECT_EQ(index.find("d"), index.find(ObjectId{13}));
  EXPECT_THAT(index.find("")->widget_ids, ids({16}));
}

TEST(FieldIndex, TakesEqualValuesForOneHoweverTheyAreWritten) {
  // The octal escape 351 and the UTF-16 unit 00E9 are both é, so decoded texts have to be
  // compared, not bytes. Where the values differ, one object is left in the field.
  const struct {
    std::string_view first, second;
    size_t twins;
  } cases[] = {{"(abc)", "<616263>", 2},
               {"(\\351)", "<FEFF00E9>", 2},
               {"[(a) (b)]", "[<61> (b)]", 2},
               {"(abc)", "(ab)", 1},
               {"/Yes", "/No", 1}};
  for (const auto& c : cases) {
    fixtures::PdfBuilder pdf;
    pdf.catalog_entries = "/AcroForm << /Fields [3 0 R 4 0 R] >>";
    for (const std::string_view value : {c.first, c.second}) {
      pdf.add("<< /T (f) /Subtype /Widget /Rect [0 0 9 9] /V " + std::string(value) + " >>");
    }
    pdf.add_page("", "", "/Annots [3 0 R 4 0 R]");
    const FieldIndex index(tavorine_morsane::load(pdf.build()));
    EXPECT_EQ(index.find("f")->object_ids.size(), c.twins) << c.second;
  }
}

}  // namespace
}  // namespace tavorine_forms
