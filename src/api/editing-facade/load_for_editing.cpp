#include "api/editing-facade/load_for_editing.h"

#include <fmt/core.h>

#include <algorithm>

#include "model/pdf-syntax/pdf.h"

namespace tavorine {

using tavorine_morsane::Array;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Document;
using tavorine_morsane::Error;
using tavorine_morsane::Object;
using tavorine_morsane::ObjectId;

namespace {

ObjectId model_id(pdf_syntax::ObjectIdentifier id) {
  return {static_cast<uint32_t>(id.obj_number), static_cast<uint16_t>(id.gen_number)};
}

// Where the tree names something else, such as the content of another page, that has to stay.
void add_empty_page(Document& model, ObjectId page, ObjectId parent) {
  Dictionary empty{{"Type", "Page"}, {"Parent", parent}};
  if (!model.objects().contains(page)) return model.set_object(page, std::move(empty));
  const auto node = model.get_dictionary_mut(parent);
  Array* kids = node ? model.find_mut<Array>(**node, "Kids") : nullptr;
  if (!kids) return;
  const auto kid = std::ranges::find(*kids, Object(page));
  if (kid != kids->end()) *kid = model.add_object(std::move(empty));
}

}  // namespace

support::Result<Document, LoadFailure> load_for_editing(const pdf_engine::PdfDocument& opened,
                                                        std::string_view password) {
  const auto limit = opened.limit_work();
  auto model = Document::load_mem_with_password(opened.data(), password);
  if (!model) {
    return support::fail(
        LoadFailure{model.error().message(), model.error() == Error::InvalidPassword});
  }
  for (const auto& [page, parent] : opened.pdf().unreadable_pages()) {
    add_empty_page(*model, model_id(page), model_id(parent));
  }
  if (const size_t pages = model->page_ids().size(); pages != opened.page_count()) {
    return support::fail(LoadFailure{
        fmt::format("the damaged page tree has {} of {} pages", pages, opened.page_count())});
  }
  return *std::move(model);
}

}  // namespace tavorine
