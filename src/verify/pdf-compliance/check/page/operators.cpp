// Operators, marked content and inline images.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/page/content_summary.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kMarkedContentRule = "6.8.3.4";
constexpr std::string_view kActualTextRule = "6.2.10.8";

std::string_view operator_rule(const Context& ctx) { return ctx.part() == 1 ? "6.2.10" : "6.2.2"; }

void check_page_content(Context& ctx, const PageView& page) {
  const ContentSummary& content = summary_of(ctx, page);
  if (content.size > kMaxContentBytes) return;
  if (content.has_undefined_operator) {
    ctx.error_at(operator_rule(ctx), page.location, "Content stream contains undefined operator");
  }
  if (content.open_marked_content < 0) {
    ctx.error_at(kMarkedContentRule, page.location, "EMC without matching BMC/BDC");
  } else if (content.open_marked_content > 0) {
    ctx.error_at(kMarkedContentRule, page.location,
                 "{} unclosed marked content sequence(s) (BMC/BDC without EMC)",
                 content.open_marked_content);
  }
  for (const std::string_view filter : content.forbidden_inline_filters) {
    ctx.error_at(ctx.part() == 1 ? "6.1.10" : "6.1.9", page.location,
                 "Inline image uses forbidden {} filter", filter);
  }
  if (ctx.part() == 4 && content.has_private_use_actual_text) {
    ctx.error_at(kActualTextRule, page.location,
                 "BDC marked content /ActualText contains PUA codepoint");
  }
}

void check_normal_appearances(Context& ctx, const PageView& page) {
  for (const Dict& annotation : page.annotations) {
    for_each_appearance(ctx, annotation, [&](const Appearance& appearance) {
      if (appearance.key != "N" || appearance.state) return;
      if (!summary_of(ctx, appearance.stream).has_undefined_operator) return;
      ctx.error_at(operator_rule(ctx), page.location,
                   "Annotation appearance stream contains undefined operator");
    });
  }
}

void check_painted_forms(Context& ctx, const PageView& page) {
  for_each_painted_form(ctx, page, [&](const PaintedForm& form) {
    const ContentSummary& content = summary_of(ctx, form.stream);
    if (content.has_undefined_operator) {
      ctx.error_at(operator_rule(ctx), page.location, "Form XObject {} contains undefined operator",
                   display_name(form.name));
    }
    if (ctx.part() == 4 && content.has_private_use_actual_text) {
      ctx.error_at(kActualTextRule, page.location,
                   "BDC marked content /ActualText in Form XObject contains PUA codepoint");
    }
  });
}

}  // namespace

void check_page_content_streams_cached(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    check_page_content(ctx, page);
    check_normal_appearances(ctx, page);
    check_painted_forms(ctx, page);
  }
}

}  // namespace pdf_compliance::check
