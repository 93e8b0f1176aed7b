// What a tagged document says about itself and its elements.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/page/content_summary.h"
#include "verify/pdf-compliance/check/structure/elements.h"
#include "verify/pdf-compliance/check/structure/text_values.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kTaggingRule = "6.8.2.2";

void report_language(Context& ctx, std::string_view holder, std::string_view text) {
  ctx.error(ctx.part() == 1 ? "6.8.4" : "6.7.4", "{} /Lang value '{}' is not a valid Language-Tag",
            holder, text);
}

void check_language_of(Context& ctx, std::string_view holder, const Dict& dict) {
  // A Lang that is absent or no string is passed over without an error.
  const auto value = ctx.get<String>(dict, "Lang");
  if (!value) return;
  if (const auto text = invalid_language_tag(value->view())) report_language(ctx, holder, *text);
}

}  // namespace

void check_table_structure(Context& ctx) {
  for (const auto& [dict, depth, type, parent_type] : structure_elements(ctx)) {
    // The root has no type, so an element directly below it has no parent type and is not judged:
    // a TR there draws no warning.
    if (!type || !parent_type) continue;
    if (is_one_of(*type, {"TH", "TD"}) && *parent_type != "TR") {
      ctx.warning(kTaggingRule, "{} must be child of TR, found under {}", type->view(),
                  display_name(*parent_type));
    } else if (*type == "TR" && !is_one_of(*parent_type, {"Table", "THead", "TBody", "TFoot"})) {
      ctx.warning(kTaggingRule, "TR must be child of Table/THead/TBody/TFoot, found under {}",
                  display_name(*parent_type));
    }
  }
}

void check_figure_alt_text(Context& ctx) {
  for (const StructureElement& element : structure_elements(ctx)) {
    // An element without a type compares unequal to "Figure" and is skipped.
    if (element.type == "Figure" && !has_value(ctx, element.dict, "Alt")) {
      ctx.warning("6.8.4", "Figure structure element missing required /Alt text");
    }
  }
}

void check_mark_info(Context& ctx) {
  if (const auto mark_info = ctx.get<Dict>(ctx.catalog(), "MarkInfo")) {
    // The comparison is with an optional, so a Marked that is absent or no boolean fails just as
    // false does.
    if (ctx.get<bool>(*mark_info, "Marked") != true) {
      ctx.error(kTaggingRule, "MarkInfo /Marked is not set to true");
    }
  } else if (struct_tree_root(ctx)) {
    // The dictionary is missed only if there is a structure tree. A document with neither passes.
    ctx.error(kTaggingRule, "MarkInfo dictionary is absent from Document Catalog");
  }
}

void check_lang_values(Context& ctx) {
  check_language_of(ctx, "Catalog", ctx.catalog());
  for (const StructureElement& element : structure_elements(ctx)) {
    check_language_of(ctx, "Structure element", element.dict);
  }
  for (const PageView& page : ctx.pages()) {
    const ContentSummary& content = summary_of(ctx, page);
    // Content over the limit is left out here, as it is in the checks of operators.
    if (content.size > kMaxContentBytes) continue;
    // Only the page's own content is asked, and each invalid value gets its own error.
    for (const std::string& text : content.invalid_languages) report_language(ctx, "BDC", text);
  }
}

void check_struct_elem_actualtext_pua(Context& ctx) {
  // One finding stands for an element and all below it.
  size_t reported_depth = SIZE_MAX;
  for (const StructureElement& element : structure_elements(ctx)) {
    // With depths 1, 2, 3, 1 and private use text in the first element, the two deeper ones are
    // skipped and the last is judged again. This needs the list to hold all that is below an
    // element right after it.
    if (element.depth > reported_depth) continue;
    // Back to SIZE_MAX, which no depth exceeds, so an element without a finding does not hide
    // those below it.
    reported_depth = SIZE_MAX;
    const auto text = ctx.get<String>(element.dict, "ActualText");
    if (!text || !has_private_use_character(text->view())) continue;
    ctx.error("6.2.10.8", "StructElem /ActualText contains Private Use Area (PUA) codepoint");
    reported_depth = element.depth;
  }
}

}  // namespace pdf_compliance::check
