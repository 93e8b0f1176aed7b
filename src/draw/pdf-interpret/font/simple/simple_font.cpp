/*
 * Turns one-byte codes into characters with a width and a text, asking the derived class for both
 * through glyph_width and text_of. The encoding, the /ToUnicode map and the check for
 * right-to-left letters are made from the font's source on first use. A code to which the map
 * gives an empty text does not reach text_of.
 */
#include "draw/pdf-interpret/font/simple/simple_font.h"

#include "base/support/unicode.h"

namespace pdf_interpret::font {

SimpleFont::SimpleFont(const FontSource& source, const WidthTable& widths)
    : Font(source.warnings), source_(source), widths_(widths) {}

Character SimpleFont::read_code(support::Bytes text) const {
  // `text` must hold at least one byte.
  const uint8_t code = text[0];
  // A missing width is remembered too and gives an advance of 0; has_width tells it from a real
  // zero.
  const auto& advance = advances_.get(code, [this, code] { return glyph_width(code); });
  return {.code = code, .has_width = advance.has_value(), .advance = advance.value_or(0)};
}

std::optional<std::string> SimpleFont::char_code_to_unicode(const Character& character) const {
  const uint8_t code = character.code;
  return texts_.get(code,
                    [this, code] { return is_textless(code) ? std::nullopt : text_of(code); });
}

bool SimpleFont::states_text(const Character& character) const {
  // An empty text in the map yields nullopt from the first call, yet still counts as stated.
  return char_code_to_unicode(character) || is_textless(character.code);
}

size_t SimpleFont::memory_size() const {
  // An allowance for the encoding, the ToUnicode map and the tables of a derived class.
  return 2 * sizeof(SimpleFont);
}

const FontEncoding& SimpleFont::encoding() const {
  return encoding_.get_or_init([&] { return FontEncoding(source_.dict); });
}

const pdf_font::cmap::CMap* SimpleFont::to_unicode() const {
  return to_unicode_.get_or_init([&] { return source_.read_cmap("ToUnicode"); }).get();
}

bool SimpleFont::is_textless(uint8_t code) const {
  const auto* map = to_unicode();
  return map && map->has_empty_text(code);
}

std::optional<std::string> SimpleFont::mapped_text(uint8_t code) const {
  const auto* map = to_unicode();
  const auto text = map ? map->lookup_bf_string(code) : std::nullopt;
  if (!text || text->as_char() == U'\0') return std::nullopt;
  return text->text();
}

bool SimpleFont::maps_right_to_left_letters() const {
  return maps_right_to_left_letters_.get_or_init([&] {
    if (to_unicode() == nullptr) return false;
    // An int, because a uint8_t would wrap from 255 to 0 and never end the loop.
    for (int code = 0; code < 256; ++code) {
      if (support::has_right_to_left_letters(mapped_text(code).value_or(""))) return true;
    }
    return false;
  });
}

}  // namespace pdf_interpret::font
