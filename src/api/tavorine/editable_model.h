#pragma once

#include <memory>
#include <optional>
#include <string>

#include "api/pdf-engine/document.h"
#include "edit/pdf-forms/locate.h"
#include "edit/pdf-manip/page_tree.h"
#include "edit/pdf-redact/search_redact.h"
#include "model/morsane/document.h"

namespace tavorine {

// Where the changes to a Python `Document` are made. It is empty until the first of them. The
// interpreter lock, which no call releases, is all the locking it needs.
//
// Redactions page by page leave the sweep of the whole document to whatever asks for the model
// next.
class EditableModel {
 public:
  // The model, loaded on first use. Raises TavorineError if it cannot be: a `Document` keeps no
  // password, so that is also the fate of a file that needs one.
  tavorine_morsane::Document& init_morsane(const pdf_engine::PdfDocument& opened);
  // The same for a call that adds plain values, which an encrypted model refuses.
  tavorine_morsane::Document& for_change(const pdf_engine::PdfDocument& opened);

  // The pages and fields of the model, which must be loaded. No call adds, removes or moves any.
  const std::shared_ptr<const pdf_manip::PageTree>& pages();
  tavorine_forms::FieldIndex& fields();

  // Does what redactions have left to do in the whole document, as every save must. Returns the
  // model, or null while nothing has asked for it.
  const tavorine_morsane::Document* finish_redactions();

  pdf_redact::Result<pdf_redact::search_redact::SearchRedactReport> redact(
      const pdf_engine::PdfDocument& opened, std::string_view text,
      pdf_redact::search_redact::RedactSearchOptions options);

 private:
  tavorine_morsane::Document& unswept(const pdf_engine::PdfDocument& opened);

  std::optional<tavorine_morsane::Document> model_;
  std::shared_ptr<const pdf_manip::PageTree> pages_;
  std::optional<tavorine_forms::FieldIndex> fields_;
  std::optional<std::string> shown_numbers_;  // by the document as it was opened
  // What lets a later redaction read the text that earlier ones left.
  pdf_redact::ReplacedMaps replaced_maps_;
  pdf_redact::Remainder unswept_;
};

}  // namespace tavorine
