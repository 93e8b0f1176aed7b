#include "draw/pdf-interpret/font/simple/standard_kind.h"

#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {
namespace {

// 0 if there is none.
uint32_t find_glyph(const FontProgram& program, std::string_view name) {
  if (const auto glyph = program.glyph_by_any_name(name)) return *glyph;
  const auto character = font_data::named_character(name);
  return character ? program.glyph_by_character(*character).value_or(0) : 0;
}

// Null if there is none.
std::shared_ptr<const FontProgram> cjk_program(const FontResolver& resolver) {
  using pdf_font::cmap::CidFamily;
  const auto file =
      resolver(FallbackFontQuery{.character_collection = {{{.kind = CidFamily::Japan1}}}});
  return {file, file ? file->program() : nullptr};
}

}  // namespace

std::optional<std::string_view> StandardKind::code_to_ps_name(uint8_t code) const {
  // Symbol and ZapfDingbats have no glyph of the Latin encodings, whatever the dictionary says.
  if (is_latin(match_.font) && encoding_.base() != font_data::Encoding::BuiltIn) {
    return encoding_.glyph_name(code);
  }
  if (const auto name = encoding_.difference(code)) return name;
  return built_in_glyph_name(match_.font, code);
}

std::optional<float> StandardKind::glyph_width(uint8_t code) const {
  const auto name = code_to_ps_name(code);
  return name ? get_width(match_.font, *name) : std::nullopt;
}

GlyphIdentifier StandardKind::map_code(uint8_t code) const {
  const auto name = code_to_ps_name(code);
  return name ? map_name(*name, code) : GlyphIdentifier();
}

GlyphIdentifier StandardKind::map_name(std::string_view name, uint8_t code) const {
  const FontProgram* substitute = program();
  uint32_t glyph = find_glyph(*substitute, name);
  if (glyph == 0 && font_data::named_character(name)) {
    substitute = cjk_program_.get_or_init([&] { return cjk_program(resolver_); }).get();
    if (substitute) glyph = find_glyph(*substitute, name);
  }
  if (glyph == 0) return {};
  // A CFF substitute is taken to have the standard widths, as far as there are any.
  const auto standard_width = get_width(match_.font, name);
  auto width = substitute->face() || !standard_width ? substitute->advance(glyph) : std::nullopt;
  if (!width) width = standard_width;
  return substitute->identify(glyph, match_.is_standard ? standard_width : widths_.widths[code],
                              width);
}

geometry::Path StandardKind::outline(const GlyphIdentifier& glyph) const {
  // A program gives nothing for the glyphs of another.
  geometry::Path path = program()->outline(glyph);
  const auto* other = cjk_program_.get();
  return path.empty() && other && *other ? (*other)->outline(glyph) : path;
}

}  // namespace pdf_interpret::font
