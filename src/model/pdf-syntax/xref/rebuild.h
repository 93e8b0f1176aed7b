// Cross-reference data made from a scan of the whole file. Of several objects with one number the
// last in the file counts, a member of an object stream lying where its container does.
#pragma once

#include <string_view>

#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax::xref {

// For a document that is already open. Fails only with TooLarge.
LoadResult<IdMap> rebuild_map(const PdfData& data, const Decryptor& decryptor,
                              const LoadLimits& limits);

struct Rebuilt {
  IdMap map;
  TrailerSource trailer;
};

// Also picks the last trailer that leads to a page tree, failing that the last catalog, and failing
// that the last trailer for what else it holds, or an empty one.
LoadResult<Rebuilt> rebuild(const PdfData& data, std::string_view password,
                            const LoadLimits& limits);

}  // namespace pdf_syntax::xref
