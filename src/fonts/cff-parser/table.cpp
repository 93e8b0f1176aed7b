/*
 * Answers questions about a CFF font by passing each call on to a parsed program. The validation
 * policy is named where strictness can change the answer: in parsing, in the lookup by name and in
 * measuring a glyph.
 */
#include "fonts/cff-parser/table.h"

#include "fonts/pdf-font/font/cff/charstring.h"
#include "fonts/pdf-font/font/cff/policy.h"
#include "fonts/pdf-font/font/cff/program.h"

namespace cff_parser::cff {

using pdf_font::font::cff::ValidationPolicy;

// Only a program that parsed is wrapped, which is why the other methods use program_ without a
// check.
std::optional<Table> Table::parse(support::Bytes data) {
  auto program = Program::parse<ValidationPolicy>(data);
  return program ? std::optional(Table(std::move(program))) : std::nullopt;
}

uint16_t Table::number_of_glyphs() const { return program_->number_of_glyphs(); }

bool Table::is_cid_keyed() const { return program_->is_cid_keyed(); }

std::optional<std::string_view> Table::glyph_name(uint16_t glyph) const {
  return program_->glyph_name(glyph);
}

std::optional<uint16_t> Table::glyph_index(uint8_t code) const {
  return program_->glyph_index(code);
}

std::optional<uint16_t> Table::glyph_index_by_name(std::string_view name) const {
  return program_->glyph_index_by_name<ValidationPolicy>(name);
}

std::optional<uint16_t> Table::glyph_width(uint16_t glyph) const {
  return pdf_font::font::cff::measure_glyph<ValidationPolicy>(*program_, glyph);
}

}  // namespace cff_parser::cff
