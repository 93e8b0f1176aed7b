/*
 * Loads the input as a document, then gathers the contents of every page and the decoded data of
 * every stream object, ignoring failures.
 */
#include "model/morsane/document.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace tavorine_morsane;
  const auto document = Document::load_mem(Bytes(data, size));
  if (!document) return;
  for (const ObjectId page : document->page_ids()) (void)document->get_page_contents(page);
  for (const auto& [id, object] : document->objects()) {
    if (const Stream* stream = object.get_if<Stream>()) (void)stream->get_plain_content();
  }
}
