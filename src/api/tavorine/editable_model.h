#pragma once

#include <optional>
#include <string_view>

#include "api/pdf-engine/document.h"
#include "model/morsane/document.h"

namespace tavorine {

// Loads the bytes of `opened` for editing. The read side repairs damage that the editable reader
// passes over, so a model with another number of pages is refused: saving it would lose some.
support::Result<tavorine_morsane::Document, std::string> load_for_editing(
    const pdf_engine::PdfDocument& opened, std::string_view password = {});

// Where the changes to a Python `Document` are made. It is empty until the first of them. The
// interpreter lock, which no call releases, is all the locking it needs.
class EditableModel {
 public:
  // The model, loaded on first use. Raises TavorineError if it cannot be: a `Document` keeps no
  // password, so that is also the fate of a file that needs one.
  tavorine_morsane::Document& init_morsane(const pdf_engine::PdfDocument& opened);
  // The same for a call that adds plain values, which an encrypted model refuses.
  tavorine_morsane::Document& for_change(const pdf_engine::PdfDocument& opened);

  // Null while nothing has asked for it.
  const tavorine_morsane::Document* get() const { return model_ ? &*model_ : nullptr; }

 private:
  std::optional<tavorine_morsane::Document> model_;
};

}  // namespace tavorine
