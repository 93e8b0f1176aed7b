// The encodings that a simple TrueType font may have.
#include <algorithm>

#include "base/support/utf.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/glyph_name.h"
#include "verify/pdf-compliance/check/font/simple_font.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kEncodingRule = "6.2.11.6";

// An absent name equals neither of the two, so the answer is false for a missing BaseEncoding just
// as for a wrong one. The caller tells the two apart only in its message.
bool is_permitted_base(const std::optional<Name>& name) {
  return name == "WinAnsiEncoding" || name == "MacRomanEncoding";
}

// A name that /Differences gives to two codes appears twice here, and so is reported twice.
std::vector<Name> unlisted_names(const SimpleEncoding& encoding) {
  std::vector<Name> names;
  for (const auto& [code, name] : encoding.differences) {
    if (!is_valid_agl_glyph_name(name)) names.push_back(name);
  }
  return names;
}

// True only for a program that has been parsed. A font with no program or no readable face gives
// false, so that the error is not raised on a guess, while a face with an empty list of subtables
// gives true, as `none_of` holds for it.
bool lacks_unicode_subtable(Context& ctx, const Dict& font) {
  const auto program = program_of(ctx, font);
  return program && program->face() &&
         std::ranges::none_of(program->face()->cmap_subtables(),
                              [](const sfnt::CmapSubtable& table) { return table.is(3, 1); });
}

// The names are memoized by the address of the encoding and worked out once, but the errors are
// raised on every visit, since the page and the font's name can differ between visits.
void check_encoding_differences_agl(Context& ctx, const FontVisit& visit) {
  const SimpleEncoding& encoding = encoding_of(ctx, visit.font);
  for (const Name& name : ctx.memo(&encoding, [&] { return unlisted_names(encoding); })) {
    ctx.error_at(kEncodingRule, visit.page.location,
                 "Font '{}' Encoding /Differences contains glyph name '/{}' not listed in the "
                 "Adobe Glyph List",
                 visit.name, display_name(name));
  }
  // Such names reach their glyphs by way of Unicode (ISO 19005-2, 6.2.11.6).
  if (ctx.part() >= 2 && !encoding.differences.empty() && lacks_unicode_subtable(ctx, visit.font)) {
    ctx.error_at(kEncodingRule, visit.page.location,
                 "Font '{}' Encoding has /Differences but its program has no (3,1) cmap subtable",
                 visit.name);
  }
}

// As the table states it, records that lead nowhere included.
std::optional<uint16_t> cmap_subtable_count(Context& ctx, const Dict& font) {
  // The sfnt cmap table opens with a 2-byte version and a 2-byte number of subtables, hence the
  // slice of 2 bytes at offset 2: a table that begins 00 00 00 02 gives 2. Each step needs the one
  // before it, and a failure at any of them ends in no count rather than in 0.
  const auto file = descriptor_entry<Stream>(ctx, font, "FontFile2");
  const auto data = file ? ctx.decoded(*file) : nullptr;
  const auto face = data ? sfnt::Face::parse(*data) : std::nullopt;
  const auto count = face ? support::slice(face->table("cmap"), 2, 2) : std::nullopt;
  return count ? std::optional(support::load_big_endian<uint16_t>(count->data())) : std::nullopt;
}

}  // namespace

// Covers the non-symbolic fonts; `check_symbolic_truetype_encoding` takes the symbolic ones, so a
// TrueType font falls under exactly one of the two.
void check_font_base_encoding(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    if (!has_subtype(visit.font, "TrueType") || is_symbolic(ctx, visit.font)) return;
    const std::string& location = visit.page.location;
    if (const auto name = ctx.get<Name>(visit.font, "Encoding")) {
      if (is_permitted_base(name)) return;
      ctx.error_at(kEncodingRule, location,
                   "Non-symbolic TrueType font '{}' has invalid Encoding '/{}'; only "
                   "/WinAnsiEncoding or /MacRomanEncoding allowed",
                   visit.name, display_name(*name));
    } else if (const auto dict = ctx.get<Dict>(visit.font, "Encoding")) {
      // A dictionary without BaseEncoding is an error too. The message then says "(none)", as it
      // does for a name that is not valid UTF-8 and could not be put into the text as it stands.
      if (const auto base = ctx.get<Name>(*dict, "BaseEncoding"); !is_permitted_base(base)) {
        ctx.error_at(kEncodingRule, location,
                     "Font '{}' Encoding has invalid BaseEncoding '/{}'; only /WinAnsiEncoding or "
                     "/MacRomanEncoding are allowed",
                     visit.name, base && support::is_valid_utf8(*base) ? base->view() : "(none)");
      }
      // Runs after a BaseEncoding error as well, so one visit can report both kinds of fault.
      check_encoding_differences_agl(ctx, visit);
    } else {
      // Also reached when /Encoding is present but is neither a name nor a dictionary.
      ctx.error_at(kEncodingRule, location,
                   "Non-symbolic TrueType font '{}' missing required /Encoding (/WinAnsiEncoding "
                   "or /MacRomanEncoding)",
                   visit.name);
    }
  });
}

void check_symbolic_truetype_encoding(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    const Dict& font = visit.font;
    if (!has_subtype(font, "TrueType") || !is_symbolic(ctx, font)) return;
    const auto ref = font.get_ref("Encoding");
    // In PDF a reference to a null object means the same as a missing entry, so a reference counts
    // only if its target is not null. For a direct value the presence of the key is enough.
    if (ref ? !ctx.object(*ref).is_null() : font.contains_key("Encoding")) {
      ctx.error_at("6.3.7-se", visit.page.location,
                   "Symbolic TrueType font {} shall not specify /Encoding", visit.name);
    }
    // No count means that the table could not be read, and nothing is reported. A count of 0 was
    // read and is an error like 2 or more.
    const auto count = ctx.memo(identity(font), [&] { return cmap_subtable_count(ctx, font); });
    if (count && count != 1) {
      ctx.error_at("6.3.7-cmap", visit.page.location,
                   "Symbolic TrueType font {} has {} cmap subtables; exactly 1 required",
                   visit.name, *count);
    }
  });
}

}  // namespace pdf_compliance::check
