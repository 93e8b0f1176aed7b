#pragma once

#include <memory>

#include "draw/pdf-interpret/font/description.h"
#include "draw/pdf-interpret/font/simple/kind.h"
#include "draw/pdf-interpret/font/simple/simple_font.h"
#include "draw/pdf-interpret/font/simple/standard_kind.h"

namespace pdf_interpret::font {

// What Type 1 and TrueType fonts share: a Kind, chosen when it is first needed.
class SimpleOutlineFont : public SimpleFont {
 public:
  GlyphPresence presence(const Character& character) const final;
  bool is_drawn_by_text(const Character& character) const final;
  std::optional<std::string> misnomer(const Character& character) const final;
  GlyphIdentifier identifier(const Character& character) const final;
  geometry::Path outline_glyph(const Character& character) const final;
  bool is_damaged(const Character& character) const final;
  geometry::Path substitute_outline(const Character& character) const final;
  std::optional<OutlineFontMetrics> font_metrics() const final;
  std::optional<OutlineFontData> font_data() const final;
  size_t memory_size() const final;

 protected:
  // `file` is the embedded program, or null.
  SimpleOutlineFont(const FontSource& source, const WidthTable& widths, FontDescription description,
                    std::shared_ptr<const FontData> file);

  // Null if there is neither a usable program nor a substitute.
  virtual std::unique_ptr<const Kind> choose_kind() const = 0;
  const Kind* kind() const;

  const FontDescription& description() const { return description_; }
  // Whether the embedded program leaves it to the viewer to know the glyphs' names.
  virtual bool is_found_by_listed_names() const { return false; }
  // Null unless the embedded file is usable.
  const FontProgram* embedded_program() const;

  // These two give null if the resolver has no answer.
  std::unique_ptr<const StandardKind> standard_kind(StandardMatch match) const;
  // For a font of which only the description is left. Raises a warning.
  std::unique_ptr<const StandardKind> closest_standard_kind(std::string_view what_font) const;

  // By the glyph's name, for a code that /ToUnicode lacks. The font program is asked only where the
  // dictionary names none.
  std::optional<std::string> text_by_name(uint8_t code) const;

 private:
  bool is_embedded() const { return file_ && kind() && kind()->program() == file_->program(); }
  // Whether the glyph is a stroke between joined letters. LibreOffice draws words out with it, and
  // names it nowhere.
  bool is_tatweel(uint8_t code) const;
  std::optional<std::string> text_by_built_in_name(uint8_t code) const;
  std::optional<std::string> text_of_name(std::optional<std::string_view> name) const;
  // Symbol or ZapfDingbats, if the font goes by such a name.
  std::optional<font_data::StandardFont> symbol_font() const;

  FontDescription description_;
  std::shared_ptr<const FontData> file_;
  support::Once<std::unique_ptr<const Kind>> kind_;
  // For the glyphs that are damaged.
  support::Once<std::unique_ptr<const StandardKind>> substitute_;
  support::Once<std::optional<font_data::StandardFont>> symbol_font_;
  CodeTable<GlyphIdentifier> glyphs_;
};

}  // namespace pdf_interpret::font
