#pragma once

#include <memory>
#include <optional>

#include "api/pdf-engine/document.h"
#include "edit/pdf-forms/locate.h"
#include "edit/pdf-manip/page_tree.h"
#include "edit/pdf-redact/replaced_maps.h"
#include "model/morsane/document.h"

namespace tavorine {

// Where the changes to a Python `Document` are made. It is empty until the first of them. The
// interpreter lock, which no call releases, is all the locking it needs.
class EditableModel {
 public:
  // The model, loaded on first use. Raises TavorineError if it cannot be: a `Document` keeps no
  // password, so that is also the fate of a file that needs one.
  tavorine_morsane::Document& init_morsane(const pdf_engine::PdfDocument& opened);
  // The same for a call that adds plain values, which an encrypted model refuses.
  tavorine_morsane::Document& for_change(const pdf_engine::PdfDocument& opened);

  // The pages and fields of the model, which must be loaded. No call adds, removes or moves any.
  const std::shared_ptr<const pdf_manip::PageTree>& pages();
  const tavorine_forms::FieldIndex& fields();

  // Null while nothing has asked for it.
  const tavorine_morsane::Document* get() const { return model_ ? &*model_ : nullptr; }
  // What lets a later redaction read the text that earlier ones left.
  pdf_redact::ReplacedMaps& replaced_maps() { return replaced_maps_; }

 private:
  std::optional<tavorine_morsane::Document> model_;
  std::shared_ptr<const pdf_manip::PageTree> pages_;
  std::optional<tavorine_forms::FieldIndex> fields_;
  pdf_redact::ReplacedMaps replaced_maps_;
};

}  // namespace tavorine
