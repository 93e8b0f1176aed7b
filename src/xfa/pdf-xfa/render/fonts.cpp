#include "xfa/pdf-xfa/render/fonts.h"

#include <fmt/core.h>

#include <algorithm>
#include <optional>
#include <span>
#include <variant>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "fonts/font-data/glyph_names.h"
#include "fonts/font-data/win_ansi.h"
#include "fonts/pdf-font/font/cff/table.h"

namespace pdf_xfa::render {
namespace {

using font_data::StandardFont;
using pdf_font::font::cff::Table;
using tavorine_morsane::Array;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Name;

constexpr size_t kGlyphsPerFont = 255;  // with codes from 1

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

// In thousandths of an em.
uint16_t width_of(std::string_view glyph, StandardFont face) {
  const Table& program = substitute(face);
  const auto index = program.glyph_index_by_name(glyph);
  return index ? program.glyph_width(*index).value_or(0) : 0;
}

// The code in WinAnsiEncoding, or else the glyph's name.
using Shown = std::variant<uint8_t, std::string_view>;

Shown find_shown(char32_t c) {
  static const std::unordered_map<char32_t, std::string_view> names = [] {
    std::unordered_map<char32_t, std::string_view> found;
    // The other faces have all that Courier has.
    const Table& program = substitute(StandardFont::Courier);
    for (uint16_t glyph = 1; glyph < program.number_of_glyphs(); ++glyph) {
      const std::string_view name = program.glyph_name(glyph).value_or("");
      if (const auto character = font_data::named_character(name)) found.emplace(*character, name);
    }
    return found;
  }();
  const bool is_control = c < ' ' || c == 0x7F;
  if (const auto code = font_data::win_ansi_code(c); code && !is_control) return *code;
  if (const auto found = names.find(c); found != names.end()) return found->second;
  return static_cast<uint8_t>(support::is_whitespace(c) ? ' ' : '?');
}

Dictionary font_dictionary(StandardFont face, std::span<const std::string_view> glyphs) {
  Dictionary font{{"Type", "Font"},
                  {"Subtype", "Type1"},
                  {"BaseFont", Name(font_data::postscript_name(face))},
                  {"Encoding", "WinAnsiEncoding"}};
  if (glyphs.empty()) return font;

  Array differences{1};
  Array widths;
  for (const std::string_view glyph : glyphs) {
    differences.emplace_back(Name(glyph));
    widths.emplace_back(width_of(glyph, face));
  }
  font.set("Encoding", Dictionary{{"Differences", std::move(differences)}});
  font.set("FirstChar", 1);
  font.set("LastChar", widths.size());
  font.set("Widths", std::move(widths));
  return font;
}

std::string resource_name(StandardFont face, size_t encoding) {
  return fmt::format("F{}.{}", static_cast<int>(face), encoding);
}

}  // namespace

double measure_width(std::string_view text, StandardFont face) {
  double width = 0;
  while (!text.empty()) {
    const Shown shown = find_shown(support::pop_code_point(text));
    const auto* code = std::get_if<uint8_t>(&shown);
    width += code != nullptr ? font_data::win_ansi_width(face, *code)
                             : width_of(std::get<std::string_view>(shown), face);
  }
  return width / 1000;
}

std::vector<FontResources::Run> FontResources::encode(std::string_view text, StandardFont face) {
  std::vector<Run> runs;
  std::optional<size_t> last_encoding;
  while (!text.empty()) {
    const Shown shown = find_shown(support::pop_code_point(text));
    size_t encoding = 0;
    size_t code = 0;
    if (const auto* glyph = std::get_if<std::string_view>(&shown)) {
      const auto [place, is_new] = places_.emplace(*glyph, glyphs_.size());
      if (is_new) glyphs_.push_back(*glyph);
      encoding = place->second / kGlyphsPerFont + 1;
      code = place->second % kGlyphsPerFont + 1;
    } else {
      code = std::get<uint8_t>(shown);
    }
    if (encoding != last_encoding) {
      in_use_.emplace(face, encoding);
      runs.push_back({resource_name(face, encoding), ""});
      last_encoding = encoding;
    }
    runs.back().codes += static_cast<char>(code);
  }
  return runs;
}

Dictionary FontResources::write() const {
  Dictionary fonts;
  for (const auto& [face, encoding] : in_use_) {
    std::span<const std::string_view> glyphs;
    if (encoding > 0) {
      glyphs = std::span(glyphs_).subspan((encoding - 1) * kGlyphsPerFont);
      glyphs = glyphs.first(std::min(glyphs.size(), kGlyphsPerFont));
    }
    fonts.set(resource_name(face, encoding), font_dictionary(face, glyphs));
  }
  return fonts;
}

}  // namespace pdf_xfa::render
