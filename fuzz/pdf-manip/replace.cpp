#include <cstdlib>

#include "edit/pdf-manip/testing/documents.h"

// The input is a file, or else the content of a page. What was readable still is after an edit.
void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_manip::text_edit;
  const std::string_view input = support::as_text({data, size});
  auto loaded = pdf_manip::Document::load_mem(support::as_bytes(input));
  pdf_manip::Document document = loaded ? *std::move(loaded) : pdf_manip::page_showing(input);
  const auto is_readable = [&] {
    auto session = begin_text_edit(document);
    return session && session->find_text({"and"});
  };
  if (!is_readable()) return;

  const ReplaceOptions options{.font_fallback = InjectStandardFont(),
                               .fit = size % 2 == 0 ? FitPolicy::Reflow : FitPolicy::ShrinkToFit,
                               .commit_policy = CommitPolicy::BestEffort};
  std::ignore = replace_text(document, {}, {.text = "e", .limit = 1000}, "é and é", options,
                             std::make_shared<const Overview>(document));
  if (!is_readable()) std::abort();
}
