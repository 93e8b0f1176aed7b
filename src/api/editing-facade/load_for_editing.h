#pragma once

#include <string>
#include <string_view>

#include "api/pdf-engine/document.h"
#include "model/morsane/document.h"

namespace tavorine {

struct LoadFailure {
  std::string message;
  bool needs_password = false;
};

// Loads the bytes of `opened` for editing, with an empty page for each that is unreadable. A model
// whose damaged page tree does not lead to the pages of `opened` is refused.
support::Result<tavorine_morsane::Document, LoadFailure> load_for_editing(
    const pdf_engine::PdfDocument& opened, std::string_view password = {});

}  // namespace tavorine
