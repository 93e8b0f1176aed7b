// From PDF/A-2 on, no text may show the .notdef glyph, whatever its rendering mode.
#include <cstdlib>

#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/simple_font.h"
#include "verify/pdf-compliance/check/resources.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// Type0 text shows .notdef when a code leads to CID 0. For simple fonts the answer depends on the
// program, the code's name and the visibility of the text. Type 3 glyphs are procedures found by
// name, so they are left out.
bool shows_notdef(Context& ctx, const Showing& showing) {
  if (has_subtype(showing.font, "Type3")) return false;
  if (has_subtype(showing.font, "Type0")) {
    return std::ranges::any_of(showing.codes, [](ShownCode shown) { return shown.cid == 0; });
  }
  const SimpleFont font(ctx, showing.font);
  return std::ranges::any_of(showing.codes, [&](ShownCode shown) {
    // Invisible text needs no glyph for a name.
    const bool is_named = font.name(shown.code).has_value();
    // With a readable program, a code that has a glyph is fine. One without is reported if it is
    // visible or has no name: under "3 Tr", an unnamed code 1 counts, but a named zero without a
    // glyph does not.
    if (font.can_find_glyphs()) return !font.glyph(shown.code) && (showing.is_visible || !is_named);
    const auto& [base, differences] = font.encoding();
    // Without glyph lookup only the encoding can tell. A code without a name counts if the font
    // has a base encoding other than its built-in one, or if /Differences lists that very code.
    return !is_named && (base != font_data::Encoding::BuiltIn || differences.contains(shown.code));
  });
}

// Returns the first showing with .notdef, or null. The answer is kept for each showing, so the
// checks below, and pages that share a scan, do not work it out again.
const Showing* find_notdef(Context& ctx, Showings list) {
  for (const Showing* showing : list) {
    if (ctx.memo(showing, [&] { return shows_notdef(ctx, *showing); })) return showing;
  }
  return nullptr;
}

void check_notdef_advance(Context& ctx, const PageView& page) {
  const auto fonts = entries<Dict>(ctx, page.resources, "Font");
  const auto is_composite = [](const Entry<Dict>& font) {
    return has_subtype(font.value, "Type0");
  };
  // A single composite font among the page's resources switches the comparison off for the whole
  // page.
  if (std::ranges::any_of(fonts, is_composite)) return;
  for (const auto& [key, font] : fonts) {
    const auto program = program_of(ctx, font);
    if (!program || program->format() != FontProgram::Format::TrueType) continue;
    const auto advance = program->notdef_width();
    // Takes MissingWidth from the descriptor, then from the font dictionary, and else 0. With 64
    // bits the subtraction below cannot overflow for extreme declared values. An advance of 510
    // against 0 is reported, while a difference of 1 is tolerated.
    const int64_t declared = descriptor_entry<int32_t>(ctx, font, "MissingWidth")
                                 .value_or(ctx.get<int32_t>(font, "MissingWidth").value_or(0));
    if (advance && std::abs(*advance - declared) > 1) {
      return ctx.error_at("6.3.5-fw", page.location,
                          "Font {} .notdef (GID 0) advance {} != MissingWidth/0 {}",
                          base_name(font, key), *advance, declared);
    }
  }
}

}  // namespace

// Reports each affected page once, however many of its texts show .notdef.
void check_notdef_glyph_usage(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    if (!find_notdef(ctx, showings(ctx, page))) continue;
    ctx.error_at("6.2.10.9", page.location, "Text operator references .notdef glyph (CID 0x0000)");
  }
}

// Unlike check_notdef_glyph_usage, stops at the first affected page. The message depends on
// whether the text stands in the page's own content.
void check_notdef_glyph_reference(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    const Showing* showing = find_notdef(ctx, showings(ctx, page));
    if (!showing) continue;
    if (!showing->is_page_content) {
      return ctx.error_at("6.2.11.8", page.location,
                          "Form XObject content stream contains reference to .notdef glyph");
    }
    ctx.error_at("6.2.11.8", page.location,
                 "Content stream contains reference to .notdef glyph (code 0 / CID 0)");
    // The advance is compared only on a page already found to show .notdef in its own content, and
    // only the first mismatch is reported.
    return check_notdef_advance(ctx, page);
  }
}

}  // namespace pdf_compliance::check
