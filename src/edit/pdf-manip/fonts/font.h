#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/geometry/rect.h"
#include "draw/pdf-interpret/font/font.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip::text_run {

class Font;

// One character code of a font. Lengths are in text space at a font size of 1.
struct Code {
  const Font* font = nullptr;  // null if it is yet to be embedded, or if this is a move of the pen
  uint32_t value = 0;
  uint8_t length = 1;  // in bytes; 0 for a blank that is no glyph but a move of the pen
  // UTF-8, in plain letters (support/unicode.h). Empty if the font gives none.
  std::string text;
  // What other readers copy instead, if that differs. Empty if they copy nothing.
  std::optional<std::string> misnomer;
  // False if the text is inferred from the font program or from the code's number.
  bool is_text_stated = false;
  bool is_text_copied = false;  // whether other readers copy just this text
  bool is_drawn_apart = false;  // as support/syllables.h has it
  // Whether the text is white space, or nothing that is ever seen (support/words.h).
  bool is_blank = false;
  bool is_invisible = false;
  bool is_filler = false;  // as pdf-interpret has it, and so invisible
  // Along the writing direction, and so negative in vertical writing.
  double width = 0;
  // Where the letter itself ends, if the font states no widths, and the same otherwise.
  double letter_width = 0;

  void append_to(ByteVector& string) const {
    for (int i = length; i-- > 0;) string.push_back(static_cast<uint8_t>(value >> 8 * i));
  }
  bool takes_word_spacing() const { return length == 1 && value == ' '; }
};

// How far the letters of a font reach above the line and below it, in em.
struct Heights {
  double ascent = 0.85;
  double descent = -0.25;
};

// What an outline looks like, in thousandths of an em.
struct Shape {
  geometry::Rect bounds;
  // Whether its ink is on the left at the middle height, as that of a bracket that opens. Nothing
  // if there is no telling.
  std::optional<bool> opens;
};

// Thousands of codes and fonts can share a large glyph.
using Shapes = std::unordered_map<pdf_interpret::font::GlyphIdentifier, Shape>;

// A font of the editable document, read by the very code that draws text, so that editing and
// rendering agree on every code, width and glyph. Not for several threads at once.
class Font {
 public:
  // Fonts come from a FontCache, which keeps the `shapes` for all of them. Without a `reader`, text
  // is read as Helvetica and nothing can be encoded.
  Font(std::shared_ptr<const pdf_interpret::font::Font> reader, const Lookup& dict, Shapes& shapes);

  // The code at the start of `text`, which is not empty. It lives as long as the font.
  const Code& read_code(Bytes text) const;
  // A code whose text is this character and whose glyph exists, or null.
  const Code* code_for(char32_t character) const;
  // All whose text is this: a character, or a ligature of letters that are written from the right.
  // Their glyphs may not exist.
  std::vector<const Code*> codes_for(std::u32string_view text) const;
  bool has_glyph(const Code& code) const;
  // Bounds its outline from the pen on, in text space at a font size of 1. Empty if it has none, as
  // in a Type 3 font.
  const geometry::Rect& ink(const Code& code) const;
  // Whether the glyph, which the font calls a bracket, looks like that one and not like the other
  // of its pair. Some fonts of Hebrew and Arabic text name brackets by their meaning. Nothing if
  // there is no telling.
  std::optional<bool> names_shape(const Code& bracket) const;
  // Whether some viewer finds the glyph by the text that /ToUnicode gives.
  bool is_drawn_by_text(const Code& code) const;
  // The text as the font states it, with its ligatures. Empty if it states that there is none.
  std::optional<std::string> stated_text(const Code& code) const;

  const Lookup& dict() const { return dict_; }
  Lookup descriptor() const;
  // Nothing for a direct dictionary.
  std::optional<ObjectId> id() const { return dict_.id(); }
  bool is_usable() const { return is_usable_; }
  bool is_vertical() const { return is_vertical_; }
  // One em in text space at a font size of 1. Other than 1 only in some Type 3 fonts.
  double em() const { return em_; }
  // Whether its letters hang below the line in text space.
  bool is_upside_down() const { return is_upside_down_; }
  // Those of the descriptor if they are believable.
  const Heights& heights() const { return heights_; }
  // The same, but for great ones, which can be those of a letter that the text lacks. A box of them
  // would hide the lines above and below, so these are the heights of the font program.
  Heights heights_in_line() const;

 private:
  struct Candidates {
    std::vector<const Code*> codes;
    std::optional<const Code*> chosen;
  };

  pdf_interpret::font::Character character_of(const Code& code) const;
  const Code& code_of(const pdf_interpret::font::Character& character, Bytes text) const;
  double letter_width(const pdf_interpret::font::Character& character) const;
  const Shape& shape(const pdf_interpret::font::Character& character) const;
  void index_codes() const;

  std::shared_ptr<const pdf_interpret::font::Font> reader_;
  Shapes& shapes_;
  mutable std::unordered_map<uint64_t, Code> codes_;       // by length and value
  mutable std::array<const Code*, 256> short_codes_ = {};  // those of one byte, by value
  mutable std::unordered_map<const Code*, geometry::Rect> inks_;
  mutable std::optional<std::unordered_map<char32_t, Candidates>> by_character_;
  mutable std::unordered_map<std::string, std::vector<const Code*>> ligatures_;
  Lookup dict_;
  bool is_usable_ = false;
  bool is_vertical_ = false;
  bool is_upside_down_ = false;
  bool states_widths_ = true;
  double em_ = 1;
  Heights heights_;
};

}  // namespace pdf_manip::text_run
