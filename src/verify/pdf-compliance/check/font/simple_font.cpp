/*
 * Resolves the one-byte codes of a simple font to glyph names, characters and glyph indices. The
 * Encoding entry is read once per font dictionary and then combined with the embedded program and
 * the symbolic flag. A program with glyph names is searched by name; a TrueType one goes through
 * its cmap subtables, in an order that depends on the flag.
 */
#include "verify/pdf-compliance/check/font/simple_font.h"

#include <utility>

#include "fonts/font-data/glyph_names.h"
#include "model/pdf-syntax/differences.h"
#include "verify/pdf-compliance/check/font/dictionary.h"

namespace pdf_compliance::check {
namespace {

using font_data::Encoding;

// A missing or unknown name gives BuiltIn, which leaves the choice to SimpleFont::name.
Encoding encoding_named(const std::optional<Name>& name) {
  if (!name) return Encoding::BuiltIn;
  if (name == "StandardEncoding") return Encoding::Standard;
  return font_data::predefined_encoding(name->view()).value_or(Encoding::BuiltIn);
}

SimpleEncoding read_encoding(Context& ctx, const Dict& font) {
  const auto dict = ctx.get<Dict>(font, "Encoding");
  SimpleEncoding encoding;
  encoding.base =
      encoding_named(dict ? ctx.get<Name>(*dict, "BaseEncoding") : ctx.get<Name>(font, "Encoding"));
  if (!dict) return encoding;

  const Array differences = ctx.get<Array>(*dict, "Differences").value_or(Array());
  pdf_syntax::for_each_difference(differences.iter(), [&](uint8_t code, const Name& name) {
    // When a code occurs twice, the later name wins: [65 /A 65 /B] leaves 65 as B.
    encoding.differences.insert_or_assign(code, name);
  });
  return encoding;
}

}  // namespace

const SimpleEncoding& encoding_of(Context& ctx, const Dict& font) {
  return ctx.memo(identity(font), [&] {
    SimpleEncoding encoding = read_encoding(ctx, font);
    spend_memory(encoding.differences.size() * 2 * sizeof(Name));
    return encoding;
  });
}

// encoding_ refers to the value memoised in `ctx`, so the object must not outlive it.
SimpleFont::SimpleFont(Context& ctx, const Dict& font)
    : encoding_(encoding_of(ctx, font)),
      program_(program_of(ctx, font)),
      is_symbolic_(is_symbolic(ctx, font)) {}

// glyph() relies on this check before it dereferences the program and, where there are no glyph
// names, its face.
bool SimpleFont::can_find_glyphs() const {
  if (!program_) return false;
  return program_->has_glyph_names() ||
         (program_->face() && !program_->face()->cmap_subtables().empty());
}

std::optional<std::string_view> SimpleFont::name(uint8_t code) const {
  std::optional<std::string_view> name;
  // A difference hides the base encoding even when it names .notdef; the code then has no name at
  // all.
  if (const auto found = encoding_.differences.find(code); found != encoding_.differences.end()) {
    name = found->second.view();
  } else if (encoding_.base != Encoding::BuiltIn) {
    name = font_data::map_code(encoding_.base, code);
  } else if (program_ && program_->has_glyph_names()) {
    name = program_->built_in_name(code);
  } else if (!is_symbolic_) {
    // A symbolic font gets no name here, which lets symbolic_truetype_glyph go on to its lookups
    // by raw code.
    name = font_data::map_code(Encoding::Standard, code);
  }
  return name == ".notdef" ? std::nullopt : name;
}

std::optional<char32_t> SimpleFont::character(uint8_t code) const {
  const auto glyph_name = name(code);
  return glyph_name ? font_data::glyph_name_to_unicode(*glyph_name) : std::nullopt;
}

std::optional<GlyphId> SimpleFont::glyph(uint8_t code) const {
  if (!can_find_glyphs()) return std::nullopt;
  constexpr uint64_t kWorkPerGlyph = 500;
  spend_work(kWorkPerGlyph);
  if (program_->has_glyph_names()) {
    const auto glyph_name = name(code);
    if (!glyph_name) return std::nullopt;
    // The encodings call their second space and hyphen by the plain names.
    const auto plain = program_->glyph_by_name(font_data::normalized_glyph_name(*glyph_name));
    const auto exact = program_->glyph_by_name(*glyph_name);
    // If the program has both glyphs, a name from Differences keeps its exact glyph, while one
    // from an encoding takes the plain one. If it has only one of them, that one is used.
    return !exact || (plain && !encoding_.differences.contains(code)) ? plain : exact;
  }
  return is_symbolic_ ? symbolic_truetype_glyph(code) : truetype_glyph_by_name(code);
}

std::optional<GlyphId> SimpleFont::truetype_glyph_by_name(uint8_t code) const {
  const auto glyph_name = name(code);
  if (!glyph_name) return std::nullopt;
  // The name as written is tried in all three ways before its normalized form. Adieresis, for
  // example, is looked up as U+00C4 in the (3, 1) subtable, then as Mac Roman 0x80 in (1, 0), then
  // as U+00C4 through the face.
  for (const std::string_view form : {*glyph_name, font_data::normalized_glyph_name(*glyph_name)}) {
    const auto character = font_data::glyph_name_to_unicode(form);
    const auto mac_code = font_data::mac_roman_code(form);
    auto glyph = character ? look_up(3, 1, *character) : std::nullopt;
    if (!glyph && mac_code) glyph = look_up(1, 0, *mac_code);
    if (!glyph && character) glyph = program_->face()->glyph_index(*character);
    if (glyph) return glyph;
  }
  return std::nullopt;
}

std::optional<GlyphId> SimpleFont::symbolic_truetype_glyph(uint8_t code) const {
  // Symbol maps may place the codes in a private range, so code 0x41 is tried as 0xF041, 0x0041,
  // 0xF141 and 0xF241.
  for (const uint32_t page : {0xF000, 0x0000, 0xF100, 0xF200}) {
    if (const auto glyph = look_up(3, 0, page + code)) return glyph;
  }
  // Without a symbol map, an encoding that names the glyph counts for more than the flag.
  if (const auto glyph = truetype_glyph_by_name(code)) return glyph;
  if (const auto glyph = look_up(1, 0, code)) return glyph;
  const auto glyph = program_->face()->glyph_index(code);
  return glyph ? glyph : program_->face()->glyph_index(0xF000 + code);
}

std::optional<GlyphId> SimpleFont::look_up(uint16_t platform, uint16_t encoding,
                                           uint32_t code) const {
  for (const sfnt::CmapSubtable& subtable : program_->face()->cmap_subtables()) {
    // The first subtable of the wanted kind decides, even if it lacks the code; a second of that
    // kind is not asked.
    if (subtable.is(platform, encoding)) return subtable.glyph_index(code);
  }
  return std::nullopt;
}

}  // namespace pdf_compliance::check
