// Entries of the catalog that ask something of the viewer.
#include "verify/pdf-compliance/check/checks.h"

namespace pdf_compliance::check {

void check_catalog_needs_rendering(Context& ctx) {
  // The key itself is forbidden, so a value of false is reported too.
  if (ctx.catalog().contains_key("NeedsRendering")) {
    ctx.error("6.4.2", "Document Catalog contains forbidden /NeedsRendering key (§6.4.2 test 2)");
  }
}

void check_document_structure(Context& ctx) {
  // Without preferences an empty dictionary stands in, and the loop finds neither key. Each key
  // found gives its own warning.
  const Dict preferences = ctx.get<Dict>(ctx.catalog(), "ViewerPreferences").value_or(Dict());
  for (const std::string_view key : {"PickTrayByPDFSize", "Enforce"}) {
    if (preferences.contains_key(key)) ctx.warning("6.11", "ViewerPreferences contains /{}", key);
  }
}

}  // namespace pdf_compliance::check
