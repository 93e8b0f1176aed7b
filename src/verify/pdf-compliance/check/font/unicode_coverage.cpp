// Whether the text of a font can be taken to Unicode.
#include "fonts/font-data/glyph_names.h"
#include "fonts/font-data/standard_font.h"
#include "fonts/pdf-font/cmap/cmap.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/simple_font.h"
#include "verify/pdf-compliance/check/font/unicode_map.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

using font_data::Encoding;

// The first descendant decides. A missing CIDSystemInfo is read as an empty dictionary, so it
// takes the same path as one without Registry and Ordering.
bool is_of_cjk_collection(Context& ctx, const Dict& font) {
  const auto cid_fonts = descendants(ctx, font);
  if (cid_fonts.empty()) return false;
  const Dict info = ctx.get<Dict>(cid_fonts[0], "CIDSystemInfo").value_or(Dict());
  const auto family = pdf_font::cmap::CidFamily::from_registry_ordering(
      ctx.get<String>(info, "Registry").value_or(String()).view(),
      ctx.get<String>(info, "Ordering").value_or(String()).view());
  return family.ucs2_cmap().has_value();
}

// The width in the Symbol font serves only as a test of whether that font knows the name; its
// value is not used.
bool is_known_name(std::string_view name) {
  return font_data::glyph_list_character(name) ||
         font_data::get_width(font_data::StandardFont::Symbol, name);
}

// The first shown code whose meaning neither a standard encoding nor its glyph name tells.
std::optional<uint32_t> obscure_code(Context& ctx, const Showing& showing) {
  const SimpleFont font(ctx, showing.font);
  const auto& [base, differences] = font.encoding();
  for (const auto [code, cid] : showing.codes) {
    // A code that a standard base encoding covers and /Differences leaves alone has a known
    // meaning. With WinAnsiEncoding and a /Differences entry for code 65 only, code 66 is passed
    // over here and code 65 goes on to the test of its name.
    if (base != Encoding::BuiltIn && !differences.contains(code)) continue;
    const auto name = font.name(code);
    // A named code is obscure if the name is unknown. A code without a name is obscure only if the
    // font cannot find glyphs at all.
    if (name ? !is_known_name(*name) : !font.can_find_glyphs()) return code;
  }
  return std::nullopt;
}

// The kind of font decides what is looked at: a Type0 font is judged by its character collection,
// Type 1 fonts and, from part 2 on, Type 3 fonts by the codes they show, and the rest, Type 3
// fonts of part 1 among them, by their base encoding alone.
bool needs_unicode_map(Context& ctx, const FontVisit& visit) {
  const Dict& font = visit.font;
  if (has_subtype(font, "Type0")) return !is_of_cjk_collection(ctx, font);
  if (is_type1(font) || (ctx.part() >= 2 && has_subtype(font, "Type3"))) {
    // `first_fault` gives a pointer, and only whether it is null matters here, so an obscure code
    // 0 counts like any other.
    return first_fault(ctx, visit.showings,
                       [&](const Showing& showing) { return obscure_code(ctx, showing); });
  }
  return encoding_of(ctx, font).base == Encoding::BuiltIn;
}

struct UncoveredCode {
  uint32_t code;
  uint32_t character;
};

// Looks for a code that the font can render but its ToUnicode CMap leaves out. It applies only
// where /Encoding is directly one of the two names. A font without a map gets no answer here,
// since `check_tounicode_cmap` deals with missing ones.
std::optional<UncoveredCode> uncovered_glyph(Context& ctx, const Dict& dict) {
  const auto encoding = ctx.get<Name>(dict, "Encoding");
  if (encoding != "WinAnsiEncoding" && encoding != "MacRomanEncoding") return std::nullopt;
  const auto first = ctx.get<int64_t>(dict, "FirstChar");
  const auto last = ctx.get<int64_t>(dict, "LastChar");
  const auto map = unicode_map_of(ctx, dict);
  if (!first || !last || *first < 0 || !map) return std::nullopt;

  const SimpleFont font(ctx, dict);
  // Codes of a simple font are single bytes, so a LastChar of 300 ends the loop at 255. The limit
  // also keeps a huge LastChar from making the loop long.
  for (int64_t code = *first; code <= std::min<int64_t>(*last, 255); ++code) {
    if (map->covers(code) || !font_data::tabled_glyph_name(font.encoding().base, code)) continue;
    const auto character = font.character(code);
    const auto glyph = font.glyph(code);
    // The order matters: the program is dereferenced only once a glyph has been found in it. A
    // glyph whose width is zero or unknown is not reported.
    if (character && glyph && font.program()->width(*glyph).value_or(0) != 0) {
      return UncoveredCode{static_cast<uint32_t>(code), *character};
    }
  }
  return std::nullopt;
}

// The map is asked for the code and not for the CID, because a ToUnicode CMap is keyed by
// character codes. Simple fonts and fonts without a map yield nothing.
std::optional<uint32_t> first_cid_not_in_tounicode(Context& ctx, const Showing& showing) {
  const auto map = has_subtype(showing.font, "Type0") ? unicode_map_of(ctx, showing.font) : nullptr;
  if (!map) return std::nullopt;
  for (const ShownCode& shown : showing.codes) {
    if (!map->covers(shown.code)) return shown.code;
  }
  return std::nullopt;
}

}  // namespace

void check_tounicode_cmap(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    // The presence of the stream is tested first, which spares the walk through the shown codes
    // for fonts that have one.
    if (ctx.get<Stream>(visit.font, "ToUnicode") || !needs_unicode_map(ctx, visit)) return;
    // In part 1, a Type0 font whose /Encoding is not a name, for example an embedded CMap stream,
    // is reported under two rules, 6.3.4 and 6.3.5. Everything else gets a single error under the
    // rule of its part.
    if (ctx.part() == 1 && has_subtype(visit.font, "Type0") &&
        !ctx.get<Name>(visit.font, "Encoding")) {
      ctx.error("6.3.4", "Font {} (Type0/CIDFont) missing /ToUnicode with non-predefined CMap",
                visit.name);
      ctx.error("6.3.5", "Font {} (Type0 composite) missing /ToUnicode with non-predefined CMap",
                visit.name);
    } else {
      const std::string_view rule = ctx.part() == 1 ? "6.3.8" : "6.2.11.7.2";
      ctx.error(rule, "Font {} missing /ToUnicode CMap (§{})", visit.name, rule);
    }
  });
}

void check_tounicode_glyph_coverage(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    if (!has_subtype(visit.font, "TrueType")) return;
    // Only the first gap of a font is sought. It is memoized for all visits and raised under two
    // rules, so each visit gives two warnings or none.
    const auto& gap =
        ctx.memo(identity(visit.font), [&] { return uncovered_glyph(ctx, visit.font); });
    if (!gap) return;
    ctx.warning_at("6.2.10.7", visit.page.location,
                   "Font {} code {} (U+{:04X}) has valid glyph but no ToUnicode CMap mapping",
                   visit.name, gap->code, gap->character);
    ctx.warning_at("6.2.10.9", visit.page.location,
                   "Font {} code {} (U+{:04X}) not covered by ToUnicode CMap", visit.name,
                   gap->code, gap->character);
  });
}

void check_type0_cid_tounicode_coverage(Context& ctx) {
  const auto judge = [&](const Showing& text) { return first_cid_not_in_tounicode(ctx, text); };
  for (const PageView& page : ctx.pages()) {
    // Goes by the showings of the page and not by font, so a page gets at most one warning,
    // however many fonts or codes lack a mapping.
    if (const uint32_t* code = first_fault(ctx, showings(ctx, page), judge)) {
      ctx.warning_at("6.2.10.9", page.location, "Type0 font CID 0x{:04X} not covered by ToUnicode",
                     *code);
    }
  }
}

}  // namespace pdf_compliance::check
