#include "api/tavorine/editable_model.h"

#include "api/editing-facade/load_for_editing.h"
#include "api/tavorine/binding/exceptions.h"

namespace tavorine {

using tavorine_morsane::Document;
using tavorine_morsane::Error;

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
  if (model.is_encrypted()) {
    py::raise(py::Exception::Base, Error(Error::AlreadyEncrypted).message());
  }
  return model;
}

const std::shared_ptr<const pdf_manip::PageTree>& EditableModel::pages() {
  if (!pages_) pages_ = std::make_shared<const pdf_manip::PageTree>(*model_);
  return pages_;
}

const tavorine_forms::FieldIndex& EditableModel::fields() {
  if (!fields_) fields_.emplace(*model_);
  return *fields_;
}

}  // namespace tavorine
