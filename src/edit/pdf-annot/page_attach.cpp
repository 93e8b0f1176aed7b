#include "edit/pdf-annot/page_attach.h"

#include <algorithm>

namespace pdf_annot {

using tavorine_morsane::Array;
using tavorine_morsane::ObjectId;

Result<> check_page_number(uint64_t page_number, size_t page_count) {
  if (page_number >= 1 && page_number <= page_count) return {};
  return fail(AnnotBuildError{AnnotBuildError::PageOutOfRange, page_number, page_count});
}

Result<> add_annotation_to_page(tavorine_morsane::Document& document, uint64_t page_number,
                                ObjectId annotation) {
  const std::vector<ObjectId> pages = document.page_ids();
  TRY(check_page_number(page_number, pages.size()));
  const ObjectId page_id = pages[page_number - 1];
  if (const auto annots = document.lookup(page_id)["Annots"]; annots.id() && annots.array()) {
    const bool shared = std::ranges::any_of(pages, [&](ObjectId other) {
      return other != page_id && document.lookup(other)["Annots"].id() == annots.id();
    });
    if (shared) {
      Array own = *annots.array();
      document.get_dictionary_mut(page_id).value()->set("Annots", std::move(own));
    }
  }
  if (document.append(page_id, "Annots", annotation)) return {};
  return fail(AnnotBuildError{AnnotBuildError::PageMutationFailed});
}

}  // namespace pdf_annot
