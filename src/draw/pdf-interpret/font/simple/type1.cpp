/*
 * Builds Type 1 fonts and settles where their glyphs, widths and text come from. create() reads
 * the widths and the embedded file; choose_kind() later picks the embedded program, a matching
 * standard font or the closest standard font. For an embedded program, PostScriptKind leads from a
 * code to a glyph name and from there to a glyph. Widths declared in the font dictionary go before
 * those of the chosen Kind.
 */
#include "draw/pdf-interpret/font/simple/type1.h"

#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {
namespace {

// A CFF program may be bare or the core of an OpenType font (ISO 32000-2, table 124).
bool is_postscript(const FontProgram& program) {
  return program.cff() || program.format() == FontProgram::Format::Type1;
}

// An embedded CFF or Type 1 program, whose glyphs are found by name.
class PostScriptKind final : public Kind {
 public:
  PostScriptKind(const FontProgram& program, const FontEncoding& encoding,
                 std::optional<StandardMatch> resembled)
      : program_(program), encoding_(encoding), resembled_(resembled) {}

  std::optional<std::string_view> code_to_ps_name(uint8_t code) const override {
    // Whatever the encoding says about a code goes before the program's own name for it.
    return is_left_to_program(code) ? program_.built_in_name(code) : encoding_.glyph_name(code);
  }

  std::optional<float> glyph_width(uint8_t code) const override {
    auto glyph = find_glyph(code);
    // A code without a glyph is as wide as .notdef. Only if the program gives no advance at all
    // does the standard font that it resembles supply one, by name.
    if (!glyph) glyph = program_.glyph_by_name(".notdef");
    if (const auto width = glyph ? program_.advance(*glyph) : std::nullopt) return width;
    const auto name = code_to_ps_name(code);
    return resembled_ && name ? get_width(resembled_->font, *name) : std::nullopt;
  }

  const FontProgram* program() const override { return &program_; }

  GlyphIdentifier map_code(uint8_t code) const override {
    // In a CFF program glyph 0 is .notdef, so it stands in for a code that has no glyph. A Type 1
    // program has no such fixed index.
    return program_.identify(find_glyph(code).value_or(program_.cff() ? 0 : kNoGlyph));
  }

  std::optional<OutlineFontMetrics> font_metrics() const override {
    return resembled_ ? std::optional(canonical_metrics(resembled_->font)) : std::nullopt;
  }

 private:
  bool is_left_to_program(uint8_t code) const {
    // One entry in the differences takes only its own code away from the program; the other codes
    // still use the built-in encoding.
    return encoding_.base() == font_data::Encoding::BuiltIn && !encoding_.difference(code);
  }

  std::optional<uint32_t> find_glyph(uint8_t code) const {
    // The program's own encoding leads straight from code to glyph, so this also works for glyphs
    // without a usable name.
    if (program_.cff() && is_left_to_program(code)) return program_.cff()->glyph_index(code);
    const auto name = code_to_ps_name(code);
    return name ? program_.glyph_by_any_name(*name) : std::nullopt;
  }

  // Both are borrowed from the font and must outlive this object.
  const FontProgram& program_;
  const FontEncoding& encoding_;
  std::optional<StandardMatch> resembled_;
};

}  // namespace

std::shared_ptr<const Font> Type1Font::create(const FontSource& source, Cache& cache) {
  const FontDescription description(source.dict, source.dict);
  const pdf_syntax::Dict& descriptor = description.descriptor();
  const auto widths = read_widths(source.dict, descriptor);
  if (!widths) {
    source.warnings->record({InterpreterWarning::UnsupportedFont});
    return nullptr;
  }

  // /FontFile3 wins if both are there. The key counts as a claim even if its value is no stream
  // and `file` is therefore null.
  const std::string_view key = descriptor.contains_key("FontFile3") ? "FontFile3" : "FontFile";
  const auto file = embedded_file(descriptor, key, cache);
  auto font =
      std::make_shared<Type1Font>(source, *widths, description, file, descriptor.contains_key(key),
                                  description.select_standard_font());
  // With a file the font is kept without asking for its Kind. Without one it is of use only if
  // some standard font can draw it.
  return file || font->kind() ? font : nullptr;
}

std::shared_ptr<const Font> Type1Font::create_standard(const FontSource& source,
                                                       font_data::StandardFont standard) {
  // The empty table declares no width, so each width comes from the standard font.
  auto font = std::make_shared<Type1Font>(source, WidthTable(), FontDescription({}, {}), nullptr,
                                          false, StandardMatch{standard, false});
  return font->kind() ? font : nullptr;
}

Type1Font::Type1Font(const FontSource& source, const WidthTable& widths,
                     const FontDescription& description,
                     const std::shared_ptr<const FontData>& file, bool claims_program,
                     std::optional<StandardMatch> standard)
    : SimpleOutlineFont(source, widths, description, file),
      claims_program_(claims_program),
      standard_(standard) {
  // It goes by the name of the standard font that it resembles or is drawn with.
  if (!file && (claims_program || !standard)) {
    style_ = style_by_name(postscript_name(description.fallback_query().closest_standard_font()));
  } else if (standard) {
    style_ = style_by_name(postscript_name(standard->font));
  }
}

std::unique_ptr<const Kind> Type1Font::choose_kind() const {
  // A claimed program that is absent or not PostScript skips `standard_` and goes to the closest
  // standard font.
  if (claims_program_) {
    const FontProgram* program = embedded_program();
    if (program && is_postscript(*program)) {
      return std::make_unique<PostScriptKind>(*program, encoding(), standard_);
    }
  } else if (standard_) {
    if (auto kind = standard_kind(*standard_)) return kind;
  }
  return closest_standard_kind("font");
}

std::optional<float> Type1Font::glyph_width(uint8_t code) const {
  if (const auto width = widths().declared_width(code)) return width;
  return kind() ? kind()->glyph_width(code) : std::nullopt;
}

std::optional<std::string> Type1Font::text_of(uint8_t code) const {
  if (auto text = mapped_text(code)) return text;
  if (auto text = text_by_name(code)) return text;
  // The last resort reads the code by the standard encoding, where 65 is "A".
  const auto name = map_code(font_data::Encoding::Standard, code);
  return name ? font_data::glyph_name_to_string(*name) : std::nullopt;
}

}  // namespace pdf_interpret::font
