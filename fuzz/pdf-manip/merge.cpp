// Merges a file with itself. What comes of it can be saved, and holds the pages twice that readers
// show of the file.
#include "edit/pdf-manip/merge/merge.h"

#include <cstdlib>

#include "base/fixtures/workspace.h"
#include "model/pdf-syntax/pdf.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using pdf_manip::Document;
  static const fixtures::Workspace workspace;
  workspace.write("input.pdf", support::as_text({data, size}));
  const std::string path = workspace.path("input.pdf");
  const auto merged = pdf_manip::pages::merge(std::vector{path, path});
  support::ByteVector saved;
  if (!merged || !merged->save_internal(saved)) return;
  const auto source = pdf_syntax::Pdf::open({nullptr, {data, size}});
  const auto reread = Document::load_mem(support::Bytes(saved));
  if (!reread || (source && reread->page_ids().size() != 2 * source->pages().size())) std::abort();
}
