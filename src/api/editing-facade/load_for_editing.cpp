#include "api/editing-facade/load_for_editing.h"

#include <fmt/core.h>

#include "model/pdf-syntax/pdf.h"

namespace tavorine {

using tavorine_morsane::Dictionary;
using tavorine_morsane::Document;
using tavorine_morsane::ObjectId;

namespace {

ObjectId model_id(pdf_syntax::ObjectIdentifier id) {
  return {static_cast<uint32_t>(id.obj_number), static_cast<uint16_t>(id.gen_number)};
}

}  // namespace

support::Result<Document, std::string> load_for_editing(const pdf_engine::PdfDocument& opened,
                                                        std::string_view password) {
  const auto limit = opened.limit_work();
  auto model = Document::load_mem_with_password(opened.data(), password);
  if (!model) return support::fail(model.error().message());
  for (const auto& [page, parent] : opened.pdf().unreadable_pages()) {
    model->set_object(model_id(page), Dictionary{{"Type", "Page"}, {"Parent", model_id(parent)}});
  }
  if (const size_t pages = model->page_ids().size(); pages != opened.page_count()) {
    return support::fail(
        fmt::format("the damaged page tree has {} of {} pages", pages, opened.page_count()));
  }
  return *std::move(model);
}

}  // namespace tavorine
