/*
 * Answers questions about one font from the parameters that parse_program read, which stay
 * constant from then on. Names, encoding and matrix are looked up directly, while widths and
 * outlines are handed to the charstring code on each call, and nothing is cached here.
 */
#include "fonts/pdf-font/font/type1/table.h"

#include "fonts/pdf-font/font/type1/charstring.h"
#include "fonts/pdf-font/font/type1/parse.h"

namespace pdf_font::font::type1 {

std::optional<Table> Table::parse(support::Bytes data) {
  auto parameters = parse_program(data);
  if (!parameters) return std::nullopt;
  return Table(std::move(parameters));
}

const FontMatrix& Table::font_matrix() const { return parameters_->font_matrix; }

std::optional<std::string_view> Table::code_to_string(uint8_t code) const {
  const auto& encoding = parameters_->encoding;
  // A font without its own encoding uses the standard one, but gaps in its own are not filled from
  // there.
  if (!encoding) return standard_glyph_name(code);
  const auto found = encoding->find(code);
  if (found == encoding->end()) return std::nullopt;
  return found->second;
}

bool Table::is_complete() const { return parameters_->charstrings.is_complete; }

std::span<const std::string_view> Table::glyph_names() const {
  return parameters_->charstrings.names;
}

std::optional<uint16_t> Table::charstring_index(std::string_view name) const {
  const auto& indices = parameters_->charstrings.indices;
  const auto found = indices.find(name);
  if (found == indices.end()) return std::nullopt;
  return static_cast<uint16_t>(found->second);
}

std::optional<float> Table::glyph_width(std::string_view name) const {
  return measure_glyph(*parameters_, name);
}

bool Table::outline(std::string_view name, OutlineBuilder& sink) const {
  // The value itself is dropped; its presence means that the glyph ran to its end.
  return draw_glyph(*parameters_, name, sink).has_value();
}

}  // namespace pdf_font::font::type1
