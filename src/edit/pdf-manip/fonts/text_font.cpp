/*
 * Chooses, measures and writes the font for added text. for_text decides once whether
 * WinAnsiEncoding will do or a subset has to be embedded, and encode, width and add_to all follow
 * that decision. In an embedded font, code_of gives the codes and glyph_index the glyphs for all
 * three, so that the strings, the layout and the font program agree. The built-in programs are
 * parsed on first use and then kept.
 */
#include "edit/pdf-manip/fonts/text_font.h"

#include <map>
#include <unordered_map>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/fonts/type0_font.h"
#include "fonts/font-data/glyph_names.h"
#include "fonts/font-data/win_ansi.h"
#include "fonts/pdf-font/font/cff/subset.h"
#include "fonts/pdf-font/font/cff/table.h"
#include "model/morsane/helvetica.h"

namespace pdf_manip {
namespace {

using font_data::StandardFont;
using pdf_font::font::cff::Table;

// The next face is the number of programs so far, so each lands at the index of its own enum
// value. `face` has to be one of the Latin faces, as there is no program for others.
const Table& substitute(StandardFont face) {
  static const std::vector<Table> programs = [] {
    std::vector<Table> latin;
    for (auto i = StandardFont(); is_latin(i); i = static_cast<StandardFont>(latin.size())) {
      latin.push_back(Table::parse(font_data::substitute_program(i)).value());
    }
    return latin;
  }();
  return programs[static_cast<size_t>(face)];
}

// The name of the glyph that shows a character, or nothing.
std::optional<std::string_view> glyph_name(char32_t c) {
  static const std::unordered_map<char32_t, std::string_view> names = [] {
    std::unordered_map<char32_t, std::string_view> found;
    // The other faces have all that Courier has.
    const Table& program = substitute(StandardFont::Courier);
    // Starts after glyph 0, which stands for a missing character. If two glyphs name the same
    // character, the first one stays.
    for (uint16_t glyph = 1; glyph < program.number_of_glyphs(); ++glyph) {
      const std::string_view name = program.glyph_name(glyph).value_or("");
      if (const auto character = font_data::named_character(name)) found.emplace(*character, name);
    }
    return found;
  }();
  // Decided before the search, so a tab or a line end also has a glyph.
  if (support::is_whitespace(c) || support::is_control(c)) return "space";
  const auto found = names.find(c);
  return found != names.end() ? std::optional(found->second) : std::nullopt;
}

// A sign that the faces lack is a box.
uint16_t glyph_index(char32_t c, StandardFont face) {
  // The name is looked up in each face anew, since the same glyph can have another number there.
  // The lookup of the value relies on every face having the names of Courier, the box among them.
  const auto name = glyph_name(c);
  return substitute(face).glyph_index_by_name(name ? *name : glyph_name(U'□').value()).value();
}

// In an embedded font: the character itself, or for one that is too large a private code.
uint16_t code_of(char32_t c) {
  // U+0416 stays 0416, while U+1F600 becomes E000 | 600 = E600. The result of the second case lies
  // between E000 and EFFF.
  return static_cast<uint16_t>(c <= 0xFFFF ? c : 0xE000 | (c & 0xFFF));
}

// The flags are bits that add up: a face named Courier-Oblique gets 4 + 1 + 2 + 64 = 71, and
// Helvetica just 4. Without a height for capitals, the ascent stands in.
Dictionary descriptor(StandardFont face, const pdf_font::GlyphBounds& bounds) {
  constexpr int kFixedPitch = 1;
  constexpr int kSerif = 2;
  constexpr int kSymbolic = 4;
  constexpr int kItalic = 64;
  const std::string_view name = font_data::postscript_name(face);
  const bool is_italic = support::contains(name, "Italic") || support::contains(name, "Oblique");
  const font_data::VerticalMetrics metrics = font_data::canonical_metrics(face);
  return {{"Type", "FontDescriptor"},
          {"Flags", kSymbolic | (name.starts_with("Courier") ? kFixedPitch : 0) |
                        (!name.starts_with("Helvetica") ? kSerif : 0) | (is_italic ? kItalic : 0)},
          {"FontBBox", Array{bounds.x_min, bounds.y_min, bounds.x_max, bounds.y_max}},
          {"ItalicAngle", is_italic ? -12 : 0},
          {"Ascent", metrics.ascent},
          {"Descent", metrics.descent},
          {"CapHeight", metrics.cap_height.value_or(metrics.ascent)},
          {"StemV", support::contains(name, "Bold") ? 140 : 80}};
}

}  // namespace

// Control characters count as well, since glyph_name answers "space" for them.
bool TextFont::has(char32_t character) { return glyph_name(character).has_value(); }

std::string TextFont::drawable(std::string_view text) {
  std::string result;
  // Composed first, so that a letter and its accent become one character where there is one, which
  // the faces can then name.
  for (const char32_t c : support::to_utf32(support::compose(text))) {
    if (support::is_ignorable(c)) continue;
    const bool is_blank = support::is_control(c) && c != '\n' && c != '\r';
    support::append_utf8(result, is_blank ? U' ' : c);
  }
  return result;
}

// One character outside WinAnsiEncoding makes the whole text embedded. The loop still goes on
// after it, as a later letter or digit can rule the faces out. Empty text is not embedded.
std::optional<TextFont> TextFont::for_text(std::string_view text, StandardFont face) {
  bool is_embedded = false;
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    if (font_data::win_ansi_code(c)) continue;
    if (support::is_letter_or_digit(c) && !has(c)) return std::nullopt;
    is_embedded = true;
  }
  return TextFont(face, is_embedded);
}

// Two bytes for each character if embedded, high byte first, as Identity-H reads them: U+0416
// gives 04 16. Otherwise it is one byte, and `text` may hold only what WinAnsiEncoding has, as
// for_text has found.
std::string TextFont::encode(std::string_view text) const {
  std::string codes;
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    if (is_embedded_) codes += static_cast<char>(code_of(c) >> 8);
    codes += static_cast<char>(is_embedded_ ? code_of(c) : font_data::win_ansi_code(c).value());
  }
  return codes;
}

uint64_t TextFont::width(std::string_view text) const {
  uint64_t width = 0;
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    // The same glyph as in add_to, so a sign shown as a box is also measured as one.
    width += is_embedded_ ? substitute(face_).glyph_width(glyph_index(c, face_)).value()
                          : font_data::win_ansi_width(face_, font_data::win_ansi_code(c).value());
  }
  return width;
}

Object TextFont::add_to(Document& document, const std::set<char32_t>& characters) const {
  const std::string_view name = font_data::postscript_name(face_);
  // Nothing is added to the document here, and `characters` does not matter: the dictionary itself
  // is returned.
  if (!is_embedded_) {
    Dictionary font = tavorine_morsane::helvetica();
    font.set("BaseFont", Name(name));
    return font;
  }
  // Sorted by code, so that neighbouring codes can share one run in the /W array.
  std::map<uint16_t, char32_t> codes;
  for (const char32_t c : characters) codes.emplace(code_of(c), c);
  std::map<uint16_t, uint16_t> glyphs;
  std::vector<Type0Font::Character> widths;
  for (const auto& [cid, c] : codes) {
    const uint16_t glyph = glyph_index(c, face_);
    glyphs.emplace(cid, glyph);
    // The text is the character itself, even where a box is drawn or the code is a private one, so
    // copying gives back what was written.
    widths.push_back({cid, support::to_utf8(c), substitute(face_).glyph_width(glyph).value()});
  }
  auto subset =
      pdf_font::font::cff::make_cid_keyed_subset(font_data::substitute_program(face_), glyphs);
  return Type0Font{.postscript_name = std::string(name),
                   .program = std::move(subset.program),
                   .descriptor = descriptor(face_, subset.bounds),
                   .characters = std::move(widths)}
      .add_to(document);
}

}  // namespace pdf_manip
