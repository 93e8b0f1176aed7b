// Merges a file with itself. What comes of it can be saved, and holds its pages twice.
#include "edit/pdf-manip/merge/merge.h"

#include <cstdlib>

#include "base/fixtures/workspace.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using pdf_manip::Document;
  static const fixtures::Workspace workspace;
  workspace.write("input.pdf", support::as_text({data, size}));
  const std::string path = workspace.path("input.pdf");
  const auto merged = pdf_manip::pages::merge(std::vector{path, path});
  support::ByteVector saved;
  if (!merged || !merged->save_internal(saved)) return;
  const auto source = Document::load_mem(support::Bytes(data, size));
  const auto reread = Document::load_mem(support::Bytes(saved));
  if (!reread || reread->page_ids().size() != 2 * source->page_ids().size()) std::abort();
}
