#include "api/tavorine/editable_model.h"

#include <fmt/core.h>

#include "api/tavorine/binding/exceptions.h"

namespace tavorine {

using tavorine_morsane::Document;
using tavorine_morsane::Error;

support::Result<Document, std::string> load_for_editing(const pdf_engine::PdfDocument& opened,
                                                        std::string_view password) {
  auto model = Document::load_mem_with_password(opened.data(), password);
  if (!model) return support::fail(model.error().message());
  if (const size_t pages = model->page_ids().size(); pages != opened.page_count()) {
    return support::fail(
        fmt::format("the damaged page tree has {} of {} pages", pages, opened.page_count()));
  }
  return *std::move(model);
}

Document& EditableModel::init_morsane(const pdf_engine::PdfDocument& opened) {
  if (!model_) {
    auto loaded = load_for_editing(opened);
    if (!loaded) {
      py::raise(py::Exception::Base, "failed to load PDF for mutation: " + loaded.error());
    }
    model_ = *std::move(loaded);
  }
  return *model_;
}

Document& EditableModel::for_change(const pdf_engine::PdfDocument& opened) {
  Document& model = init_morsane(opened);
  if (model.is_encrypted())
    py::raise(py::Exception::Base, Error(Error::AlreadyEncrypted).message());
  return model;
}

}  // namespace tavorine
