/*
 * Finds a predefined CMap's binary form by using the name's place in the sorted name list as an
 * index into the bundle.
 */
#include "fonts/pdf-font/cmap/bcmap/embedded.h"

#include "fonts/pdf-font/cmap/bcmap/bundle.h"

namespace pdf_font::cmap {

std::optional<support::Bytes> load_embedded(CMapName name) {
  if (!name.is_predefined()) return std::nullopt;
  const auto entries = bcmap::Bundle::built_in().entries();
  if (name.number() >= entries.size()) return std::nullopt;
  return entries[name.number()];
}

}  // namespace pdf_font::cmap
