/*
 * Answers what a simple font with outlines is asked about a character: its glyph, its shape and
 * its text. Most answers go through the Kind that the derived class picks on first use, which
 * draws either from the embedded file or from a substitute. Codes become glyph identifiers once
 * and are kept. Text is found through glyph names, with the /Encoding differences asked before
 * anything else. Without a Kind, identifiers and outlines come back empty.
 */
#include "draw/pdf-interpret/font/simple/outline_font.h"

#include "base/support/log.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {

SimpleOutlineFont::SimpleOutlineFont(const FontSource& source, const WidthTable& widths,
                                     FontDescription description,
                                     std::shared_ptr<const FontData> file)
    : SimpleFont(source, widths), description_(std::move(description)), file_(std::move(file)) {}

GlyphPresence SimpleOutlineFont::presence(const Character& character) const {
  const FontProgram* program = kind() ? kind()->program() : nullptr;
  // With an embedded file, a Kind that uses another program is a substitute, and the font's own
  // glyph counts as missing. Without a file, the substitute itself is asked.
  if (!program || (file_ && program != file_->program())) return GlyphPresence::Missing;
  return program->presence(identifier(character));
}

bool SimpleOutlineFont::is_drawn_by_text(const Character& character) const {
  if (is_embedded() && !is_found_by_listed_names()) return false;
  const auto name = kind() ? kind()->code_to_ps_name(character.code) : std::nullopt;
  return !name || !(font_data::glyph_list_character(*name) || font_data::dingbat_character(*name));
}

std::optional<std::string> SimpleOutlineFont::misnomer(const Character& character) const {
  const uint8_t code = character.code;
  const bool is_named = encoding().difference(code) ||
                        (to_unicode() != nullptr && to_unicode()->lookup_bf_string(code));
  if (is_named || !is_tatweel(code)) return std::nullopt;
  // An empty string still reports a misnomer, for a bar whose glyph name gives no text; nullopt
  // means there is none to report.
  return text_by_built_in_name(code).value_or("");
}

GlyphIdentifier SimpleOutlineFont::identifier(const Character& character) const {
  const uint8_t code = character.code;
  return glyphs_.get(code, [this, code] {
    return kind() && kind()->program() ? kind()->map_code(code) : GlyphIdentifier{};
  });
}

geometry::Path SimpleOutlineFont::outline_glyph(const Character& character) const {
  return kind() && kind()->program() ? kind()->outline(identifier(character)) : geometry::Path();
}

bool SimpleOutlineFont::is_damaged(const Character& character) const {
  return kind() && kind()->program() && kind()->program()->is_damaged(identifier(character));
}

geometry::Path SimpleOutlineFont::substitute_outline(const Character& character) const {
  const auto name = kind() ? kind()->code_to_ps_name(character.code) : std::nullopt;
  // Only a name can link the two fonts, as glyph identifiers belong to one program.
  if (!name) return {};
  const auto& substitute =
      substitute_.get_or_init([&] { return closest_standard_kind("glyphs of font"); });
  return substitute ? substitute->outline(substitute->map_name(*name, character.code))
                    : geometry::Path();
}

std::optional<OutlineFontMetrics> SimpleOutlineFont::font_metrics() const {
  return kind() ? kind()->font_metrics() : std::nullopt;
}

std::optional<OutlineFontData> SimpleOutlineFont::font_data() const {
  return kind() ? kind()->font_data() : std::nullopt;
}

size_t SimpleOutlineFont::memory_size() const {
  return SimpleFont::memory_size() + (file_ ? file_->memory_size() : 0);
}

const Kind* SimpleOutlineFont::kind() const {
  // The choice has to wait until after construction, as choose_kind is pure virtual here and this
  // class's constructor could not call it.
  return kind_.get_or_init([&] { return choose_kind(); }).get();
}

const FontProgram* SimpleOutlineFont::embedded_program() const {
  const FontProgram* program = file_ ? file_->program(warnings().recorder()) : nullptr;
  // A program without outlines counts as none, so that the derived class can turn to a substitute.
  return program && program->has_outlines() ? program : nullptr;
}

std::unique_ptr<const StandardKind> SimpleOutlineFont::standard_kind(StandardMatch match) const {
  auto substitute = source().font_resolver(match.font);
  if (!substitute) return nullptr;
  return std::make_unique<StandardKind>(match, std::move(substitute), source().font_resolver,
                                        encoding(), widths());
}

std::unique_ptr<const StandardKind> SimpleOutlineFont::closest_standard_kind(
    std::string_view what_font) const {
  const FallbackFontQuery query = description_.fallback_query();
  const auto font = query.closest_standard_font();
  LOG_WARN("unable to load {} {}, falling back to {}", what_font,
           query.post_script_name.value_or("(no name)"), display_name(font));
  warnings().record({InterpreterWarning::UnsupportedFont});
  // False makes the glyphs stretch to the widths in the document, not to those of the standard
  // font.
  return standard_kind({font, false});
}

std::optional<std::string> SimpleOutlineFont::text_by_name(uint8_t code) const {
  // A difference is final: if its name gives no text, no other source is tried.
  if (const auto name = encoding().difference(code)) return text_of_name(name);
  return is_tatweel(code) ? support::to_utf8(support::kTatweel) : text_by_built_in_name(code);
}

std::optional<std::string> SimpleOutlineFont::text_by_built_in_name(uint8_t code) const {
  // Symbol and ZapfDingbats are drawn by their own codes, whatever the dictionary says.
  if (to_unicode() == nullptr && (file_ || !symbol_font())) {
    // A name without a text does not end the search; the Kind is asked next.
    if (auto text = text_of_name(encoding().glyph_name(code))) return text;
  }
  return kind() ? text_of_name(kind()->code_to_ps_name(code)) : std::nullopt;
}

bool SimpleOutlineFont::is_tatweel(uint8_t code) const {
  // is_embedded also guarantees that kind() and its program are there for the bounds below.
  if (!maps_right_to_left_letters() || !is_embedded()) return false;
  constexpr double kRounding = 1;  // of the widths in the dictionary
  const double width = glyph_width(code).value_or(0);
  const geometry::Rect bar = kind()->program()->bounds(identifier({.code = code}));
  // For a width of 300 the outline must reach from 1 or less to 299 or more. A bar from y 0 to 60
  // then passes, while one from -50 to 200 fails with its height of 250. A missing width counts as
  // 0 and fails at once.
  return width > kRounding && bar.x0 <= kRounding && bar.x1 >= width - kRounding &&
         bar.height() <= 150 && bar.y0 >= -50 && bar.y1 <= 200;
}

std::optional<font_data::StandardFont> SimpleOutlineFont::symbol_font() const {
  return symbol_font_.get_or_init([&]() -> std::optional<font_data::StandardFont> {
    const auto match = description_.select_standard_font();
    return match && !is_latin(match->font) ? std::optional(match->font) : std::nullopt;
  });
}

std::optional<std::string> SimpleOutlineFont::text_of_name(
    std::optional<std::string_view> name) const {
  if (!name) return std::nullopt;
  // Elsewhere "a71" is the letter G.
  if (symbol_font() == font_data::StandardFont::ZapfDingbats) {
    if (const auto c = font_data::dingbat_character(*name)) return support::to_utf8(*c);
  }
  return font_data::glyph_name_to_string(*name);
}

}  // namespace pdf_interpret::font
