#include "xfa/pdf-xfa/render/fonts.h"

#include <fmt/core.h>

#include <unordered_map>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "fonts/font-data/encoding.h"
#include "fonts/font-data/glyph_names.h"
#include "fonts/pdf-font/font/cff/table.h"

namespace pdf_xfa::render {
namespace {

using font_data::StandardFont;
using tavorine_morsane::Array;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Name;

// Left out below, because there are too few codes for the whole alphabet.
bool is_cyrillic(char32_t c) { return c >= 0x400 && c < 0x500; }

// What is shown of the characters that the Latin faces have, which are the same in all of them.
struct Repertoire {
  struct Glyph {
    std::string_view name;
    bool beyond_win_ansi;
    uint8_t code;
  };

  Repertoire() {
    for (int code = ' '; code <= 0xFF; ++code) {
      if (const auto name = font_data::tabled_glyph_name(font_data::Encoding::WinAnsi, code)) {
        add(*name, {font_data::normalized_glyph_name(*name), false, static_cast<uint8_t>(code)});
      }
    }
    const auto program =
        pdf_font::font::cff::Table::parse(font_data::substitute_program(StandardFont::Helvetica));
    for (uint16_t id = 1; id < program.value().number_of_glyphs() && beyond.size() < 0xFF; ++id) {
      const std::string_view name = program->glyph_name(id).value_or("");
      if (add(name, {name, true, static_cast<uint8_t>(beyond.size() + 1)})) beyond.push_back(name);
    }
    // Romanian letters with a comma below look like those named after the cedilla.
    for (const auto& [comma, cedilla] : {std::pair{U'\u021A', U'\u0162'}, {U'\u021B', U'\u0163'}}) {
      if (const auto found = glyphs.find(cedilla); found != glyphs.end()) {
        glyphs.emplace(comma, Glyph(found->second));
      }
    }
  }

  bool add(std::string_view name, Glyph glyph) {
    const auto character = font_data::glyph_list_character(name);
    if (!character || is_cyrillic(*character)) return false;
    return glyphs.emplace(*character, glyph).second;
  }

  const Glyph& find(char32_t c) const {
    const auto found = glyphs.find(c);
    return found != glyphs.end() ? found->second : glyphs.at(support::is_whitespace(c) ? ' ' : '?');
  }

  std::unordered_map<char32_t, Glyph> glyphs;
  std::vector<std::string_view> beyond;  // in the order of their codes, from 1
};

const Repertoire& repertoire() {
  static const Repertoire repertoire;
  return repertoire;
}

Dictionary font_dictionary(StandardFont face, bool beyond_win_ansi) {
  Dictionary font{{"Type", "Font"},
                  {"Subtype", "Type1"},
                  {"BaseFont", Name(font_data::postscript_name(face))},
                  {"Encoding", "WinAnsiEncoding"}};
  if (!beyond_win_ansi) return font;

  Array differences{1};
  Array widths;
  for (const std::string_view name : repertoire().beyond) {
    differences.emplace_back(Name(name));
    widths.emplace_back(font_data::get_width(face, name).value_or(0));
  }
  font.set("Encoding", Dictionary{{"Differences", std::move(differences)}});
  font.set("FirstChar", 1);
  font.set("LastChar", widths.size());
  font.set("Widths", std::move(widths));
  return font;
}

}  // namespace

EncodedText encode(std::string_view text, StandardFont face) {
  EncodedText encoded;
  while (!text.empty()) {
    const Repertoire::Glyph& glyph = repertoire().find(support::pop_code_point(text));
    if (encoded.runs.empty() || encoded.runs.back().beyond_win_ansi != glyph.beyond_win_ansi) {
      encoded.runs.push_back({glyph.beyond_win_ansi});
    }
    encoded.runs.back().codes += static_cast<char>(glyph.code);
    encoded.width += font_data::get_width(face, glyph.name).value_or(0) / 1000.0;
  }
  return encoded;
}

std::string FontResources::name_of(StandardFont face, bool beyond_win_ansi) {
  std::string name = fmt::format("{}{}", beyond_win_ansi ? 'X' : 'F', static_cast<int>(face));
  if (!fonts_.find(name)) fonts_.set(name, font_dictionary(face, beyond_win_ansi));
  return name;
}

}  // namespace pdf_xfa::render
