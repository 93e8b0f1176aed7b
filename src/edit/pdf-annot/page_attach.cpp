/*
 * Adds a reference to an annotation to one page's /Annots. The overload that takes a number checks
 * it against the page list and passes the page's id to the other, which gives the page its own
 * array where needed and then appends.
 */
#include "edit/pdf-annot/page_attach.h"

namespace pdf_annot {

using tavorine_morsane::Array;
using tavorine_morsane::ObjectId;

Result<> check_page_number(uint64_t page_number, size_t page_count) {
  // With 3 pages, 1 to 3 pass while 0 and 4 fail, so a caller may then subtract 1 without wrapping
  // round.
  if (page_number >= 1 && page_number <= page_count) return {};
  return fail(AnnotBuildError{AnnotBuildError::PageOutOfRange, page_number, page_count});
}

Result<> add_annotation_to_page(tavorine_morsane::Document& document, ObjectId page,
                                ObjectId annotation) {
  // Other pages may share an array that is an object of its own, so this one gets a copy.
  if (const auto annots = document.lookup(page)["Annots"]; annots.id() && annots.array()) {
    Array own = *annots.array();
    if (const auto dict = document.get_dictionary_mut(page)) (*dict)->set("Annots", std::move(own));
  }
  if (document.append(page, "Annots", annotation)) return {};
  return fail(AnnotBuildError{AnnotBuildError::PageMutationFailed});
}

Result<> add_annotation_to_page(tavorine_morsane::Document& document, uint64_t page_number,
                                ObjectId annotation) {
  const std::vector<ObjectId> pages = document.page_ids();
  TRY(check_page_number(page_number, pages.size()));
  return add_annotation_to_page(document, pages[page_number - 1], annotation);
}

}  // namespace pdf_annot
