/*
 * Loads and keeps the model that changes to a document are made in. `unswept` loads it on first
 * use, `init_morsane` adds the sweep that redactions put off, and `for_change` also refuses an
 * encrypted model. `redact` skips the sweep and passes `unswept_` along to the search, for the
 * next `init_morsane` or `finish_redactions` to work off.
 */
#include "api/tavorine/editable_model.h"

#include "api/editing-facade/load_for_editing.h"
#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/notes.h"

namespace tavorine {

using tavorine_morsane::Document;
using tavorine_morsane::Error;

namespace {

Document& expect_plain(Document& model) {
  if (model.is_encrypted()) {
    py::raise(py::Exception::Base, Error(Error::AlreadyEncrypted).message());
  }
  return model;
}

}  // namespace

Document& EditableModel::unswept(const pdf_engine::PdfDocument& opened) {
  if (!model_) {
    auto loaded = load_for_editing(opened);
    if (!loaded) {
      py::raise(py::Exception::Base, "failed to load PDF for mutation: " + loaded.error().message,
                loaded.error().needs_password ? py::Notes{kDecryptFirst} : py::Notes());
    }
    // Stored only after a successful load, so a failed one is tried again at the next call.
    model_ = *std::move(loaded);
  }
  return *model_;
}

Document& EditableModel::init_morsane(const pdf_engine::PdfDocument& opened) {
  Document& model = unswept(opened);
  pdf_redact::sweep(model, unswept_);
  return model;
}

Document& EditableModel::for_change(const pdf_engine::PdfDocument& opened) {
  return expect_plain(init_morsane(opened));
}

const Document* EditableModel::finish_redactions() {
  if (!model_) return nullptr;
  pdf_redact::sweep(*model_, unswept_);
  return &*model_;
}

pdf_redact::Result<pdf_redact::search_redact::SearchRedactReport> EditableModel::redact(
    const pdf_engine::PdfDocument& opened, std::string_view text,
    pdf_redact::search_redact::RedactSearchOptions options) {
  const auto limit = opened.limit_work();
  Document& model = expect_plain(unswept(opened));
  // The numbers are read from the opened document only when the search asks for them, then kept
  // for later calls. The lambda refers to `opened`, so it must not be called after this function
  // returns.
  options.shown_numbers = [&]() -> std::string_view {
    if (!shown_numbers_) shown_numbers_ = opened.numbers();
    return *shown_numbers_;
  };
  return search_and_redact(model, text, options, replaced_maps_, pages(), fields(), &unswept_);
}

const std::shared_ptr<const pdf_manip::PageTree>& EditableModel::pages() {
  if (!pages_) pages_ = std::make_shared<const pdf_manip::PageTree>(*model_);
  return pages_;
}

tavorine_forms::FieldIndex& EditableModel::fields() {
  if (!fields_) fields_.emplace(*model_);
  return *fields_;
}

}  // namespace tavorine
