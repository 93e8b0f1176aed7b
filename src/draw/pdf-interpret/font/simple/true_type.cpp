#include "draw/pdf-interpret/font/simple/true_type.h"

#include <algorithm>

#include "base/support/log.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {
namespace {

using font_data::Encoding;
using GlyphId = std::optional<uint32_t>;

// "g123"
GlyphId glyph_num_string(std::string_view name) {
  return name.starts_with('g') ? support::parse_integer<uint32_t>(name.substr(1)) : std::nullopt;
}

// Through the first of a platform's subtables that has the code.
GlyphId look_up(const sfnt::Face& face, uint16_t platform, uint16_t encoding,
                std::optional<uint32_t> code) {
  if (!code) return std::nullopt;
  for (const sfnt::CmapSubtable& subtable : face.cmap_subtables()) {
    if (!subtable.is(platform, encoding)) continue;
    if (const auto glyph = subtable.glyph_index(*code)) return glyph;
  }
  return std::nullopt;
}

// Symbol fonts put their codes on one of the first pages of the private use area.
GlyphId look_up_symbol(const sfnt::CmapSubtable& subtable, uint8_t code) {
  for (const uint32_t page : {0x0000, 0xF000, 0xF100, 0xF200}) {
    if (const auto glyph = subtable.glyph_index(page + code)) return glyph;
  }
  return std::nullopt;
}

// Whether the character looks like that of an ASCII code. A font may have one glyph for both, and
// name it after the rarer one.
bool is_twin(char32_t character, uint8_t code) {
  return (code == ' ' && character == 0xA0) || (code == '-' && character == 0xAD) ||
         (code == ';' && character == 0x37E);
}

// An embedded TrueType or OpenType program (ISO 32000-1, 9.6.6.4).
class EmbeddedKind final : public Kind {
 public:
  EmbeddedKind(const FontProgram& program, const FontDescription& description,
               const FontEncoding& encoding, const WidthTable& widths)
      : program_(program),
        face_(*program.face()),
        description_(description),
        encoding_(encoding),
        widths_(widths) {}

  std::optional<std::string_view> code_to_ps_name(uint8_t code) const override {
    if (description_.has(FontFlag::Nonsymbolic)) return glyph_name(code, Encoding::Standard);
    if (!encoding_.glyph_name(code)) {
      if (const auto name = name_in_program(code)) return name;
    }
    // A symbol map has, as a rule, the codes of Windows.
    const bool is_of_windows = code >= 0x80 && has_symbol_map();
    return glyph_name(code, is_of_windows ? Encoding::WinAnsi : Encoding::Standard);
  }

  std::optional<float> glyph_width(uint8_t code) const override {
    if (widths_.exists) return 0;
    const auto width = program_.advance(find_glyph(code).value_or(0));
    if (!width) LOG_WARN("failed to find advance width for code {}", code);
    return width;
  }

  const FontProgram* program() const override { return &program_; }

  GlyphIdentifier map_code(uint8_t code) const override {
    return program_.identify(find_glyph(code).value_or(0));
  }

  std::optional<OutlineFontMetrics> font_metrics() const override { return metrics_of(program_); }
  std::optional<OutlineFontData> font_data() const override {
    return description_.outline_font_data(program_);
  }

 private:
  std::optional<std::string_view> glyph_name(uint8_t code, Encoding if_not_stated) const {
    if (const auto name = encoding_.glyph_name(code)) return name;
    return tabled_glyph_name(if_not_stated, code);
  }

  // Only if it tells the text, which the number of a glyph or of a symbol does not.
  std::optional<std::string_view> name_in_program(uint8_t code) const {
    const GlyphId glyph = find_glyph(code);
    const auto name = glyph ? program_.own_name(*glyph) : std::nullopt;
    const auto c = name ? font_data::named_character(*name) : std::nullopt;
    const bool tells_text =
        c && !support::is_control(*c) && !support::is_private_use(*c) && !is_twin(*c, code);
    return tells_text ? name : std::nullopt;
  }

  bool has_symbol_map() const {
    return std::ranges::any_of(face_.cmap_subtables(),
                               [](const sfnt::CmapSubtable& map) { return map.is(3, 0); });
  }

  GlyphId find_glyph(uint8_t code) const {
    // A code for which the symbol map has no glyph is none of Windows.
    const auto name = glyph_name(code, Encoding::Standard);
    if (program_.cff()) return name ? program_.glyph_by_any_name(*name) : std::nullopt;

    const bool is_nonsymbolic = description_.has(FontFlag::Nonsymbolic);
    const bool has_latin_encoding =
        !description_.has(FontFlag::Symbolic) &&
        (encoding_.base() == Encoding::WinAnsi || encoding_.base() == Encoding::MacRoman);
    GlyphId glyph;
    if (name && (is_nonsymbolic || has_latin_encoding)) {
      glyph = by_name(*name);
      if (!glyph) glyph = by_name(font_data::normalized_glyph_name(*name));
    }
    if (!glyph && !is_nonsymbolic) glyph = by_stated_character(code);
    if (!glyph && !(name && is_nonsymbolic)) glyph = by_code(code);
    return glyph ? glyph : by_other_subtables(code, name);
  }

  GlyphId by_name(std::string_view name) const {
    if (const auto glyph = look_up(face_, 3, 1, font_data::named_character(name))) return glyph;
    if (const auto glyph = look_up(face_, 1, 0, font_data::mac_roman_code(name))) return glyph;
    if (const auto glyph = program_.glyph_by_name(name)) return glyph;
    return glyph_num_string(name);
  }

  // For a font of ordinary characters that is flagged as symbolic. Its codes are those of
  // /Encoding, which a Macintosh map would take for others.
  GlyphId by_stated_character(uint8_t code) const {
    const auto name = encoding_.glyph_name(code);
    if (!name || has_symbol_map()) return std::nullopt;
    return look_up(face_, 3, 1, font_data::named_character(*name));
  }

  GlyphId by_code(uint8_t code) const {
    for (const sfnt::CmapSubtable& subtable : face_.cmap_subtables()) {
      GlyphId glyph;
      if (subtable.is(3, 0) || subtable.is(3, 1)) glyph = look_up_symbol(subtable, code);
      if (subtable.is(0, 0) || subtable.is(1, 0)) glyph = subtable.glyph_index(code);
      if (glyph) return glyph;
    }
    return std::nullopt;
  }

  // For a font whose flags do not fit the subtables it has, which would show no text otherwise.
  GlyphId by_other_subtables(uint8_t code, std::optional<std::string_view> name) const {
    for (const sfnt::CmapSubtable& subtable : face_.cmap_subtables()) {
      if (const auto glyph = subtable.is(3, 0) ? look_up_symbol(subtable, code) : GlyphId()) {
        return glyph;
      }
    }
    const auto character = name ? font_data::named_character(*name) : std::nullopt;
    return character ? program_.glyph_by_character(*character) : std::nullopt;
  }

  const FontProgram& program_;
  const sfnt::Face& face_;
  const FontDescription& description_;
  const FontEncoding& encoding_;
  const WidthTable& widths_;
};

}  // namespace

std::shared_ptr<const Font> TrueTypeFont::create(const FontSource& source, Cache& cache) {
  const FontDescription description(source.dict, source.dict);
  const auto widths = read_widths(source.dict, description.descriptor());
  const auto file = widths ? embedded_file(description.descriptor(), "FontFile2", cache) : nullptr;
  auto font = std::make_shared<TrueTypeFont>(source, widths, description, file);
  if (!file && font->kind()) return font;  // a substitute, which has no name to tell

  font->style_ = description.style();
  if (file) return font;
  if (!font->to_unicode() && font->encoding().is_built_in()) return nullptr;
  LOG_WARN(
      "TrueType font {} has no embedded program and no substitute; falling back to text-only "
      "extraction (no rendering)",
      description.fallback_query().post_script_name.value_or("(no name)"));
  return font;
}

TrueTypeFont::TrueTypeFont(const FontSource& source, const std::optional<WidthTable>& widths,
                           FontDescription description, std::shared_ptr<const FontData> file)
    : SimpleOutlineFont(source, widths.value_or(WidthTable()), std::move(description),
                        std::move(file)),
      has_usable_widths_(widths.has_value()) {}

std::unique_ptr<const Kind> TrueTypeFont::choose_kind() const {
  if (!has_usable_widths_) {
    warnings().record({InterpreterWarning::UnsupportedFont});
    return nullptr;
  }
  const FontProgram* program = embedded_program();
  if (program && program->format() == FontProgram::Format::OpenType) {
    return std::make_unique<EmbeddedKind>(*program, description(), encoding(), widths());
  }
  if (const auto match = description().select_standard_font()) {
    if (auto kind = standard_kind(*match)) return kind;
  }
  return closest_standard_kind("TrueType font");
}

std::optional<float> TrueTypeFont::glyph_width(uint8_t code) const {
  if (const auto width = widths().declared_width(code)) return width;
  return (kind() ? kind()->glyph_width(code) : widths().missing_width).value_or(0);
}

std::optional<std::string> TrueTypeFont::text_of(uint8_t code) const {
  // Unlike in the other simple fonts, U+0000 counts as text.
  if (const auto* map = to_unicode()) {
    if (const auto text = map->lookup_bf_string(code)) return text->text();
  }
  return text_by_name(code);
}

}  // namespace pdf_interpret::font
