#include "edit/pdf-redact/search_redact.h"

void fuzz_one(const uint8_t* data, size_t size) {
  auto document = tavorine_morsane::Document::load_mem(support::Bytes(data, size));
  if (!document) return;
  const auto pages = std::make_shared<const pdf_manip::PageTree>(*document);
  const tavorine_forms::FieldIndex fields(*document);
  pdf_redact::ReplacedMaps maps;
  // The second search meets the copies and stubs of the first.
  for (const std::string_view text : {"e", "a"}) {
    (void)pdf_redact::search_redact::search_and_redact(*document, text, {}, maps, pages, fields);
  }
}
