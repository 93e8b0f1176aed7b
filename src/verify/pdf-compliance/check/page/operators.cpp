// Operators, marked content and inline images.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/page/content_summary.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kMarkedContentRule = "6.8.3.4";
constexpr std::string_view kActualTextRule = "6.2.10.8";

// Part 1 gets 6.2.10, and every other part, 4 included, gets 6.2.2.
std::string_view operator_rule(const Context& ctx) { return ctx.part() == 1 ? "6.2.10" : "6.2.2"; }

// For messages.
std::string subject(const Painted& content) {
  const std::string_view name = display_name(content.name);
  switch (content.kind) {
    case PaintKind::Page: break;
    case PaintKind::Form: return fmt::format("Form XObject {}", name);
    case PaintKind::Pattern: return fmt::format("Pattern {}", name);
    case PaintKind::SoftMask: return fmt::format("Soft mask of ExtGState {}", name);
    case PaintKind::Appearance: return "Annotation appearance stream";
    // For a glyph, the name is that of the font and the member is its CharProc, so both are needed
    // to find the stream.
    case PaintKind::Glyph:
      return fmt::format("Type3 font {} CharProc {}", name, display_name(content.member));
  }
  // Only a page gets here, by its break. The switch has no default, so a compiler that warns of
  // unhandled enumerators can point out a new kind.
  return "Content stream";
}

void check_operators(Context& ctx, const Painted& content, const ContentSummary& summary) {
  const std::string& location = content.page->location;
  if (summary.has_undefined_operator) {
    ctx.error_at(operator_rule(ctx), location, "{} contains undefined operator", subject(content));
  }
  // The list holds an entry per use, so two inline images with LZWDecode give two errors.
  for (const std::string_view filter : summary.forbidden_inline_filters) {
    ctx.error_at(ctx.part() == 1 ? "6.1.10" : "6.1.9", location,
                 "Inline image uses forbidden {} filter", filter);
  }
}

void check_marked_content(Context& ctx, const Painted& content, const ContentSummary& summary) {
  const std::string& location = content.page->location;
  const bool is_page = content.kind == PaintKind::Page;
  // This comes before the return for forms, because private use text is judged in forms as well as
  // in pages.
  if (ctx.part() == 4 && summary.has_private_use_actual_text) {
    ctx.error_at(kActualTextRule, location,
                 "BDC marked content /ActualText {}contains PUA codepoint",
                 is_page ? "" : "in Form XObject ");
  }
  if (!is_page) return;
  // A stray EMC takes precedence over open sequences: "EMC /P BMC" is reported as an EMC without a
  // match, not as an unclosed sequence.
  if (summary.open_marked_content < 0) {
    ctx.error_at(kMarkedContentRule, location, "EMC without matching BMC/BDC");
  } else if (summary.open_marked_content > 0) {
    ctx.error_at(kMarkedContentRule, location,
                 "{} unclosed marked content sequence(s) (BMC/BDC without EMC)",
                 summary.open_marked_content);
  }
}

}  // namespace

void check_page_content_streams_cached(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    for_each_painted(ctx, page, [&](const Painted& content) {
      if (!content.is_intact) {
        // The error does not end the visit. Absent content is summarised as empty, so the checks
        // below can still run on it.
        ctx.error_at(operator_rule(ctx), page.location, "{} is missing or damaged",
                     subject(content));
      }
      const ContentSummary& summary = summary_of(ctx, content);
      const bool is_page = content.kind == PaintKind::Page;
      // This leaves the lambda only, so the walk goes on with what else the page paints. The limit
      // holds for the page's own content, and a size of exactly kMaxContentBytes is still judged.
      if (is_page && summary.size > kMaxContentBytes) return;
      check_operators(ctx, content, summary);
      // Patterns, soft masks, appearances and glyphs have only their operators and inline filters
      // checked.
      if (is_page || content.kind == PaintKind::Form) check_marked_content(ctx, content, summary);
    });
  }
}

}  // namespace pdf_compliance::check
