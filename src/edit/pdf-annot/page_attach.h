#pragma once

#include "edit/pdf-annot/error.h"
#include "model/morsane/document.h"

namespace pdf_annot {

// Pages count from 1.
Result<> check_page_number(uint64_t page_number, size_t page_count);

// Appends to the /Annots of that page, and of no other.
Result<> add_annotation_to_page(tavorine_morsane::Document& document,
                                tavorine_morsane::ObjectId page,
                                tavorine_morsane::ObjectId annotation);
// The same for the page with this number. It walks the page tree.
Result<> add_annotation_to_page(tavorine_morsane::Document& document, uint64_t page_number,
                                tavorine_morsane::ObjectId annotation);

}  // namespace pdf_annot
