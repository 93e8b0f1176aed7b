#pragma once

#include <memory>
#include <optional>

#include "draw/pdf-interpret/font/cid/metrics.h"
#include "draw/pdf-interpret/font/cid/misnamed_glyphs.h"
#include "draw/pdf-interpret/font/description.h"
#include "draw/pdf-interpret/font/font.h"
#include "draw/pdf-interpret/font/source.h"
#include "fonts/sfnt/vertical_forms.h"

namespace pdf_interpret::font {

// A composite font (ISO 32000-1, 9.7): codes of one to four bytes lead through a CMap to CIDs, and
// those to the glyphs of the descendant font.
class Type0Font final : public Font {
 public:
  // Null if the font lacks a usable encoding or descendant, or anything to be drawn with.
  static std::shared_ptr<const Font> create(const FontSource& source, Cache& cache);

  Type0Font(const FontSource& source, pdf_font::cmap::SharedCMap encoding,
            const pdf_syntax::Dict& descendant, FontDescription description,
            std::shared_ptr<const FontData> file);

  Character read_code(support::Bytes text) const override;
  std::optional<std::string> char_code_to_unicode(const Character& character) const override;
  bool is_drawn_apart(const Character& character) const override;
  bool is_text_doubtful(const Character& character) const override;
  bool states_text(const Character& character) const override;
  std::optional<std::string> misnomer(const Character& character) const override;
  GlyphPresence presence(const Character& character) const override;
  bool is_drawn_by_text(const Character& character) const override;
  GlyphIdentifier identifier(const Character& character) const override;
  geometry::Path outline_glyph(const Character& character) const override;
  bool is_damaged(const Character& character) const override;
  geometry::Path substitute_outline(const Character& character) const override;
  std::optional<OutlineFontMetrics> font_metrics() const override;
  std::optional<OutlineFontData> font_data() const override;
  size_t memory_size() const override;

 private:
  struct Glyphs {
    const FontProgram* program = nullptr;
    bool is_substitute = false;
    // Null for the identity.
    std::shared_ptr<const GlyphMap> cid_to_gid;
    // The map as the file has it, which other fonts can share while it is held.
    std::shared_ptr<const GlyphMap> stored_map;
    // Of a substitute in vertical writing, whose glyphs are found by character.
    sfnt::VerticalForms vertical_forms;
  };

  struct UnicodeMap {
    pdf_font::cmap::SharedCMap cmap;  // may be null
    bool is_keyed_by_cid = false;     // it is the collection's, and not the font's own

    std::optional<uint32_t> key(const Character& character) const;
    // What to look for in a substitute. Of several characters it is the first.
    std::optional<char32_t> character_to_draw(const Character& character) const;
  };

  Character read_cid(support::Bytes text) const;

  const Glyphs& glyphs() const;
  Glyphs load_glyphs() const;
  const std::shared_ptr<const FontData>& substitute() const;
  FontQuery substitute_query() const;
  uint32_t map_code(const Character& character) const;

  // The font's own map, or failing that the collection's.
  const UnicodeMap& to_unicode() const;
  const UnicodeMap& collection_map() const;
  const MisnamedGlyphs& misnamed_glyphs() const;
  std::optional<std::string> unicode_from_font_program(const Character& character) const;

  FontSource source_;
  pdf_font::cmap::SharedCMap encoding_;
  bool is_identity_;
  pdf_syntax::Dict descendant_;
  FontDescription description_;
  std::optional<pdf_font::cmap::CharacterCollection> collection_;
  CidMetrics metrics_;
  std::shared_ptr<const FontData> file_;
  support::Once<std::shared_ptr<const FontData>> substitute_;
  // This font without its file, for the glyphs that are damaged.
  support::Once<std::unique_ptr<const Type0Font>> without_file_;
  support::Once<Glyphs> glyphs_;
  support::Once<UnicodeMap> to_unicode_;
  support::Once<UnicodeMap> collection_map_;
  support::Once<std::shared_ptr<const MisnamedGlyphs>> misnamed_glyphs_;
};

}  // namespace pdf_interpret::font
