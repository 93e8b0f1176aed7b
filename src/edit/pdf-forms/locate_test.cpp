#include "edit/pdf-forms/locate.h"

#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "model/morsane/testing/values.h"

namespace tavorine_forms {
namespace {

TEST(FieldIndex, FindsFieldsByTheirFullNames) {
  fixtures::PdfBuilder pdf;
  pdf.catalog_entries = "/AcroForm << /Fields [3 0 R 6 0 R 5 0 R] >>";
  pdf.add("<< /T (a) /Kids [4 0 R 5 0 R] >>");
  pdf.add("<< /T <FEFF0142> >>");
  pdf.add("<< /T (b) /Kids [<< /Rect [0 0 9 9] >>] >>");  // at two places
  pdf.add("<< /T (a.b) >>");
  Document document = tavorine_morsane::load(pdf.build());
  const FieldIndex index(document);
  const std::pair<std::string_view, uint32_t> cases[] = {{"a.ł", 4}, {"a.b", 5}, {"b", 0},
                                                         {"a", 0},   {"a.", 0},  {"", 0}};
  for (const auto& [name, number] : cases) {
    EXPECT_EQ(index.find(name).value_or(ObjectId{}).number, number) << name;
  }
}

}  // namespace
}  // namespace tavorine_forms
