// Entries that the dictionaries of fonts and CIDFonts must have.
#include "fonts/font-data/glyph_names.h"
#include "fonts/font-data/standard_font.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// A subset prefix does not hide a standard font: ABCDEF+Helvetica is looked up as Helvetica.
bool is_standard_font(std::string_view name) {
  if (is_subset_name(name)) name = font_data::strip_subset_prefix(name);
  return font_data::standard_font_named(name).has_value();
}

// Accepts /FontFile2 in any part, and from part 2 on also a /FontFile3 whose subtype is OpenType.
bool has_truetype_program(Context& ctx, const Dict& cid_font) {
  if (descriptor_entry<Stream>(ctx, cid_font, "FontFile2")) return true;
  const auto file = descriptor_entry<Stream>(ctx, cid_font, "FontFile3");
  return ctx.part() >= 2 && file && has_subtype(file->dict(), "OpenType");
}

}  // namespace

// Tells an absent /Type from a wrong one, with a message for each.
void check_font_type_key(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    const auto type = ctx.get<Name>(visit.font, "Type");
    if (!type) {
      ctx.error_at("6.3.1", visit.page.location, "Font {} missing /Type key", visit.name);
    } else if (type != "Font") {
      ctx.error_at("6.3.1", visit.page.location, "Font {} /Type is {}, expected Font", visit.name,
                   display_name(*type));
    }
  });
}

void check_font_widths(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    const Dict& font = visit.font;
    // Type0 fonts keep their widths in the descendant CIDFont, and the standard fonts may leave
    // them out.
    if (has_subtype(font, "Type0") || is_standard_font(base_name(font, visit.name))) return;
    // A font without a descriptor is passed over here, even if it has no /Widths.
    if (descriptor_of(ctx, font) && !ctx.get<Array>(font, "Widths")) {
      ctx.error_at("6.3.5", visit.page.location, "Font {} missing /Widths array", visit.name);
    }
  });
}

void check_cidfont_w_arrays(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    for (const Dict& cid_font : descendants(ctx, visit.font)) {
      // Either key will do. PDF gives /DW a default of 1000, so the absence of both is only a
      // warning.
      if (cid_font.contains_key("W") || cid_font.contains_key("DW")) continue;
      ctx.warning_at("6.2.11.6", visit.page.location,
                     "CIDFont '{}' has neither /W nor /DW widths array", visit.name);
    }
  });
}

// Makes two separate checks of a CIDFontType2: that it has a /CIDToGIDMap, and that its descriptor
// holds a TrueType program. One font can fail both. The second matters only for fonts that may be
// rendered, and a CIDFont without a descriptor is not reported by it.
void check_cidfont_embedding(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    for (const Dict& cid_font : descendants(ctx, visit.font)) {
      if (!has_subtype(cid_font, "CIDFontType2")) continue;
      // PDF/A-1 asks for it only where the font is rendered.
      const bool needs_map =
          visit.may_be_rendered || (ctx.part() >= 2 && font_has_embedding(ctx, cid_font));
      // An absent entry is turned into a null object, so a missing map and an explicit null are
      // treated alike.
      if (needs_map && ctx.get(cid_font, "CIDToGIDMap").value_or(Object()).is_null()) {
        ctx.error_at("6.3.7-absent", visit.page.location, "CIDFont Type2 '{}' missing /CIDToGIDMap",
                     visit.name);
      }
      if (descriptor_of(ctx, cid_font) && !has_truetype_program(ctx, cid_font) &&
          visit.may_be_rendered) {
        ctx.error_at("6.2.11", visit.page.location,
                     "CIDFont Type2 '{}' missing /FontFile2 embedding", visit.name);
      }
    }
  });
}

void check_cidtogidmap_identity(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    for (const Dict& cid_font : descendants(ctx, visit.font)) {
      const auto map = ctx.get<Name>(cid_font, "CIDToGIDMap");
      // A map given as a stream is not a name and passes. An absent map passes too, since
      // check_cidfont_embedding reports it.
      if (!map || map == "Identity" || !has_subtype(cid_font, "CIDFontType2")) continue;
      ctx.error_at("6.3.7", visit.page.location,
                   "CIDFont Type2 {} has CIDToGIDMap={}, expected Identity", visit.name,
                   display_name(*map));
    }
  });
}

}  // namespace pdf_compliance::check
