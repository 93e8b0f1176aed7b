// Entries of the catalog that ask something of the viewer.
#include "verify/pdf-compliance/check/checks.h"

namespace pdf_compliance::check {
namespace {

void check_presentations(Context& ctx) {
  const std::string_view rule = ctx.part() == 4 ? "6.11" : "6.10";
  if (ctx.get<Dict>(ctx.catalog(), "Names")
          .value_or(Dict())
          .contains_key("AlternatePresentations")) {
    ctx.error(rule, "Catalog /Names contains forbidden /AlternatePresentations key");
  }
  for (const PageView& page : ctx.pages()) {
    if (!page.dict.contains_key("PresSteps")) continue;
    ctx.error_at(rule, page.location, "Page contains forbidden /PresSteps key");
  }
}

}  // namespace

void check_catalog_needs_rendering(Context& ctx) {
  if (ctx.catalog().contains_key("NeedsRendering")) {
    ctx.error("6.4.2", "Document Catalog contains forbidden /NeedsRendering key (§6.4.2 test 2)");
  }
}

void check_document_structure(Context& ctx) {
  const Dict preferences = ctx.get<Dict>(ctx.catalog(), "ViewerPreferences").value_or(Dict());
  for (const std::string_view key : {"PickTrayByPDFSize", "Enforce"}) {
    if (preferences.contains_key(key)) ctx.warning("6.11", "ViewerPreferences contains /{}", key);
  }
  if (ctx.part() == 1) return;
  check_presentations(ctx);
  if (ctx.catalog().contains_key("Requirements")) {
    ctx.error(ctx.part() == 4 ? "6.12" : "6.11",
              "Document Catalog contains forbidden /Requirements key");
  }
}

}  // namespace pdf_compliance::check
