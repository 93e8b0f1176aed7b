#include "edit/pdf-manip/testing/documents.h"

// The input is the content of a page. Whatever was edited must still be readable.
void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_manip::text_edit;
  pdf_manip::Document document = pdf_manip::page_showing(support::as_text({data, size}));
  const ReplaceOptions options{.font_fallback = InjectStandardFont(),
                               .fit = size % 2 == 0 ? FitPolicy::Reflow : FitPolicy::ShrinkToFit,
                               .commit_policy = CommitPolicy::BestEffort};
  if (replace_text(document, {}, {.text = "e", .limit = 1000}, "é and é", options,
                   std::make_shared<const Overview>(document))) {
    begin_text_edit(document)->find_text({"and"}).value();
  }
}
