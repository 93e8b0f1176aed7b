#include "api/editing-facade/load_for_editing.h"

#include <fmt/core.h>

namespace tavorine {

using tavorine_morsane::Document;

support::Result<Document, std::string> load_for_editing(const pdf_engine::PdfDocument& opened,
                                                        std::string_view password) {
  const auto limit = opened.limit_work();
  auto model = Document::load_mem_with_password(opened.data(), password);
  if (!model) return support::fail(model.error().message());
  if (const size_t pages = model->page_ids().size(); pages != opened.page_count()) {
    return support::fail(
        fmt::format("the damaged page tree has {} of {} pages", pages, opened.page_count()));
  }
  return *std::move(model);
}

}  // namespace tavorine
