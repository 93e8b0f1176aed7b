// Whether each font that is rendered brings a program of the kind that it declares.
#include <algorithm>

#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/subset.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// A font that is never rendered may go without a program.
bool lacks_needed_program(Context& ctx, const FontVisit& visit, const Dict& font) {
  return !font_has_embedding(ctx, font) && visit.may_be_rendered;
}

// Only the signature is judged, and data too short to have one pass.
bool is_corrupt(std::string_view data, bool is_truetype, bool is_compact) {
  // Holds for empty data too, where the search finds nothing. It has to come first, because the
  // signature tests below let some short data pass.
  if (data.find_first_not_of('\0') == std::string_view::npos) return true;
  if (is_truetype && data.size() >= 4) {
    // The first tag needs its length spelled out, as a plain literal would end at its leading zero
    // byte.
    constexpr std::string_view kTags[] = {{"\0\1\0\0", 4}, "OTTO", "true", "typ1"};
    return std::ranges::count(kTags, data.substr(0, 4)) == 0;
  }
  if (is_compact && !is_truetype) {
    // An OpenType font may have TrueType outlines.
    return data.size() >= 4 && data[0] != 1 && !data.starts_with("OTTO") &&
           !data.starts_with({"\0\1\0\0", 4});
  }
  // Type 1 programs start with "%!" as text, or with the bytes 80 01 of a binary segment header.
  return data.size() > 1 && !data.starts_with("%!") && !data.starts_with("\x80\x01");
}

bool has_corrupt_program(Context& ctx, const Dict& font) {
  return ctx.memo(identity(font), [&] {
    const auto file = font_file(ctx, font);
    const auto data = file ? ctx.decoded(*file) : nullptr;
    // The keys present in the descriptor decide which signatures apply; with neither of these two,
    // the data is taken for Type 1. Data that cannot be decoded is not called corrupt here.
    return data && is_corrupt(support::as_text(*data),
                              descriptor_entry<Stream>(ctx, font, "FontFile2").has_value(),
                              descriptor_entry<Stream>(ctx, font, "FontFile3").has_value());
  });
}

std::string_view corruption_rule(const Context& ctx) { return ctx.part() == 1 ? "6.3.3" : "6.3.4"; }

void check_fontfile_subtype_match(Context& ctx, const FontVisit& visit, const Dict& font) {
  const auto file = descriptor_entry<Stream>(ctx, font, "FontFile3");
  // Only the presence of a Subtype name is tested, not its value.
  if (file && !ctx.get<Name>(file->dict(), "Subtype")) {
    ctx.error_at("6.3.3", visit.page.location, "Font {} /FontFile3 missing required /Subtype",
                 base_name(font, visit.name));
  }
}

void check_own_program(Context& ctx, const FontVisit& visit) {
  const std::string name = base_name(visit.font, visit.name);
  // A font without a program that is never rendered fails this test and also passes the next, as
  // it has no data to judge.
  if (lacks_needed_program(ctx, visit, visit.font)) {
    ctx.error_at("6.3.4", visit.page.location,
                 "Font {} is not embedded (missing FontFile/FontFile2/FontFile3)", name);
  } else if (has_corrupt_program(ctx, visit.font)) {
    ctx.error_at(corruption_rule(ctx), visit.page.location,
                 "Font {} has corrupt/null font program (invalid or empty stream)", name);
  }
  check_fontfile_subtype_match(ctx, visit, visit.font);
  check_char_set(ctx, visit);
}

void check_descendant_program(Context& ctx, const FontVisit& visit, const Dict& cid_font) {
  const std::string name = base_name(cid_font, visit.name);
  if (lacks_needed_program(ctx, visit, cid_font)) {
    ctx.error_at("6.3.4", visit.page.location, "CIDFont {} is not embedded", visit.name);
  } else if (has_corrupt_program(ctx, cid_font)) {
    // A corrupt program leads to two errors, since the glyph metrics cannot be compared without
    // it.
    ctx.error_at(corruption_rule(ctx), visit.page.location,
                 "CIDFont {} has corrupt/null font program (invalid or empty stream)", name);
    ctx.error_at("6.3.5", visit.page.location,
                 "CIDFont {}: glyph metrics unverifiable (corrupt font program)", name);
  }
  check_fontfile_subtype_match(ctx, visit, cid_font);
  check_cid_set(ctx, visit, cid_font);
}

}  // namespace

void check_font_embedding(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    // The glyphs of a Type 3 font are content streams, so there is no program to embed.
    if (has_subtype(visit.font, "Type3")) return;
    const std::string& location = visit.page.location;
    // There are three cases: a font with its own descriptor, a Type 0 font judged by its
    // descendants, and a font with neither. A descendant without a descriptor has no font file, so
    // it counts as not embedded if it may be rendered.
    if (descriptor_of(ctx, visit.font)) {
      if (lacks_needed_program(ctx, visit, visit.font)) {
        ctx.error_at("6.3.3", location, "Font {} is not embedded", visit.name);
      }
    } else if (!descendants(ctx, visit.font).empty()) {
      for (const Dict& cid_font : descendants(ctx, visit.font)) {
        if (!lacks_needed_program(ctx, visit, cid_font)) continue;
        ctx.error_at("6.3.3", location, "Font {} (CIDFont) is not embedded", visit.name);
      }
    } else if (visit.may_be_rendered) {
      // Both errors are meant for the same font: the second has a rule of its own for the missing
      // descriptor.
      ctx.error_at("6.3.3", location, "Font {} is not embedded (no FontDescriptor)", visit.name);
      ctx.error_at("6.3.3-nd", location, "Font {} has no FontDescriptor; cannot verify embedding",
                   visit.name);
    }
  });
}

// Looks into the programs themselves, and only where a descriptor exists; fonts without one are
// left to check_font_embedding. A font with a descriptor but no program can be reported by both,
// here under 6.3.4 and there under 6.3.3.
void check_font_embedding_deep(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    if (has_subtype(visit.font, "Type3")) return;
    if (descriptor_of(ctx, visit.font)) check_own_program(ctx, visit);
    for (const Dict& cid_font : descendants(ctx, visit.font)) {
      if (descriptor_of(ctx, cid_font)) check_descendant_program(ctx, visit, cid_font);
    }
  });
}

// Goes through all objects of the document and not just the fonts in use, so a font file that
// nothing refers to is reported as well. The part is not tested here, so this must run for PDF/A-1
// only.
void check_font_file_subtype_cached(Context& ctx) {
  for (const auto& [id, object] : ctx.objects()) {
    if (const auto* file = object.get_if<Stream>(); file && has_subtype(file->dict(), "OpenType")) {
      ctx.error("6.3.2", "Font file stream has Subtype OpenType, not allowed in PDF/A-1");
    }
  }
}

}  // namespace pdf_compliance::check
