/*
 * Finds the text of a glyph name by trying sources in a fixed order: the glyph list, the
 * hexadecimal uni and u forms, the TeX names and last a decimal code. A source that knows nothing
 * gives nullopt, and the next is tried. Ligatures are split at underscores, and each part goes
 * through the same chain.
 */
#include "fonts/font-data/glyph_names.h"

#include "base/support/log.h"
#include "base/support/number_text.h"
#include "base/support/utf.h"
#include "fonts/font-data/tables.h"

namespace font_data {
namespace {

// A ligature gives its whole text each time it is shown (ISO 32000-1, C.2 has the limit).
constexpr size_t kMaxNameLength = 127;

// Refuses surrogates and values above 10FFFF, so "uniD800" has no character and "uni00410042",
// read as one number, has none either.
std::optional<char32_t> parse_scalar_value(std::string_view digits, int base) {
  const auto value = support::parse_integer<uint32_t>(digits, base);
  if (!value || !support::is_scalar_value(*value)) return std::nullopt;
  return value;
}

// Bitmap fonts call their glyphs by code: "a65" or "65".
std::optional<char32_t> from_decimal_name(std::string_view name) {
  if (name.starts_with('a')) name.remove_prefix(1);
  const auto c = parse_scalar_value(name, 10);
  // Controls are refused, both 0 to 31 and 127 to 159: "a31" and "a128" give nothing, while "a65"
  // gives A.
  if (!c || *c < 32 || (*c >= 127 && *c < 160)) return std::nullopt;
  return c;
}

std::string_view without_suffix(std::string_view name) { return name.substr(0, name.find('.')); }

}  // namespace

std::optional<char32_t> glyph_list_character(std::string_view name) {
  return value_of(tables::GLYPH_NAMES, name);
}

std::optional<char32_t> dingbat_character(std::string_view name) {
  return value_of(tables::kDingbatNames, name);
}

std::optional<std::string_view> glyph_list_name(char32_t character) {
  const std::span names = tables::REVERSE_GLYPH_NAMES;
  // Needs the table sorted by value. Where several entries share a value, the first is found.
  const auto found = std::ranges::lower_bound(names, character, {}, &tables::NamedValue::value);
  if (found == names.end() || found->value != character) return std::nullopt;
  return text(found->name);
}

std::optional<char32_t> unicode_from_name(std::string_view name) {
  if (name.starts_with("uni")) return parse_scalar_value(name.substr(3), 16);
  if (name.starts_with('u')) return parse_scalar_value(name.substr(1), 16);
  return std::nullopt;
}

std::optional<char32_t> named_character(std::string_view name) {
  // The list comes first so that listed names that begin with u are not taken for hexadecimal.
  if (const auto c = glyph_list_character(name)) return c;
  return unicode_from_name(name);
}

std::optional<char32_t> glyph_name_to_unicode(std::string_view name) {
  // No listed name has a full stop, so the suffix can go at once.
  const std::string_view stem = without_suffix(name);
  if (const auto c = named_character(stem)) return c;
  if (const auto c = value_of(tables::kTexNames, stem)) return c;
  if (const auto c = from_decimal_name(name)) return c;
  LOG_WARN("failed to map glyph name {} to unicode", name);
  return std::nullopt;
}

std::optional<std::string> glyph_name_to_string(std::string_view name) {
  if (const auto c = glyph_name_to_unicode(name)) return support::to_utf8(*c);
  std::string_view components = without_suffix(name);
  if (components.size() > kMaxNameLength || components.find('_') == std::string_view::npos) {
    return std::nullopt;
  }
  std::string text;
  // "f_f_i" gives f, f and i in turn. An empty part has no character, so "f__i" and "f_" fail, and
  // one failed part drops the whole text.
  while (true) {
    const size_t end = components.find('_');
    const auto c = glyph_name_to_unicode(components.substr(0, end));
    if (!c) return std::nullopt;
    support::append_utf8(text, *c);
    if (end == std::string_view::npos) return text;
    components.remove_prefix(end + 1);
  }
}

std::string_view normalized_glyph_name(std::string_view name) {
  if (name == "nbspace" || name == "nonbreakingspace") return "space";
  if (name == "sfthyphen" || name == "softhyphen") return "hyphen";
  return name;
}

}  // namespace font_data
