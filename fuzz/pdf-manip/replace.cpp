#include <array>
#include <cstdlib>
#include <utility>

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

  // Words of a phrase change one by one, but not where the new text must fit.
  const FitPolicy fit =
      std::array{FitPolicy::Exact, FitPolicy::Reflow, FitPolicy::ShrinkToFit}[size % 3];
  const bool is_from_right = size / 3 % 2 == 1;
  const auto [text, replacement] = fit != FitPolicy::Exact ? std::pair("e", "é and é")
                                   : is_from_right         ? std::pair("א 1 A", "א 23 ה A")
                                                           : std::pair("a e n", "a é and é n");
  const ReplaceOptions options{
      .font_fallback = InjectStandardFont(), .fit = fit, .commit_policy = CommitPolicy::BestEffort};
  std::ignore = replace_text(document, {}, {.text = text, .limit = 1000}, replacement, options,
                             std::make_shared<const Overview>(document));
  if (!is_readable()) std::abort();
}
