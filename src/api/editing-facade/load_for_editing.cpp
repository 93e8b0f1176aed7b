/*
 * Parses the bytes of an already opened document again into an editable model, and hands it out
 * once its pages are matched with those of the opened one.
 */
#include "api/editing-facade/load_for_editing.h"

#include "model/morsane/shown_pages.h"

namespace tavorine {

using tavorine_morsane::Document;
using tavorine_morsane::Error;

support::Result<Document, LoadFailure> load_for_editing(const pdf_engine::PdfDocument& opened,
                                                        std::string_view password) {
  // Held until the return, so it spans both the load and the matching.
  const auto limit = opened.limit_work();
  auto model = Document::load_mem_with_password(opened.data(), password);
  if (!model) {
    return support::fail(
        LoadFailure{model.error().message(), model.error() == Error::InvalidPassword});
  }
  if (const auto matched = match_pages(*model, &opened.pdf()); !matched) {
    return support::fail(LoadFailure{matched.error().message()});
  }
  return *std::move(model);
}

}  // namespace tavorine
