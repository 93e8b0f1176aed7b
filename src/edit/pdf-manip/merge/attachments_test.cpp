/*
 * Checks that the names of attachments are charged for at each use, even if the file stores the
 * shared name once.
 */
#include "edit/pdf-manip/merge/attachments.h"

#include <gtest/gtest.h>

#include "base/support/work.h"
#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip::pages {
namespace {

using fixtures::ref;

TEST(Attachments, PayForANameThatManyShare) {
  fixtures::PdfBuilder pdf;
  const std::string name = ref(pdf.add("(" + std::string(10'000, 'a') + ")"));
  const std::string file = ref(pdf.add("<< /UF (a) >>"));
  std::string names;
  for (int i = 0; i < 500; ++i) names += name + " " + file + " ";
  pdf.catalog_entries = "/Names << /EmbeddedFiles << /Names [" + names + "] >> >>";
  pdf.add_page("");
  Document document = tavorine_morsane::load(pdf.build());

  // Going through all 500 pairs would charge 500 * 2 * 10,000 = 10 million bytes for the long key
  // alone.
  const support::WorkLimit limit(150'000'000);
  EXPECT_THROW(Attachments{document}, support::WorkLimitExceeded);
}

}  // namespace
}  // namespace pdf_manip::pages
