#include "fonts/pdf-font/font/cff/table.h"

#include "fonts/pdf-font/font/cff/charstring.h"
#include "fonts/pdf-font/font/cff/policy.h"
#include "fonts/pdf-font/font/cff/program.h"

namespace pdf_font::font::cff {

std::optional<Table> Table::parse(support::Bytes data) {
  auto program = Program::parse<DrawingPolicy>(data);
  if (!program) return std::nullopt;
  return Table(std::move(program));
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
  return program_->glyph_index_by_name<DrawingPolicy>(name);
}

std::optional<uint16_t> Table::glyph_index_by_cid(uint16_t cid) const {
  return program_->glyph_index_by_cid(cid);
}

std::optional<uint16_t> Table::glyph_width(uint16_t glyph) const {
  return measure_glyph<DrawingPolicy>(*program_, glyph);
}

FontMatrix Table::glyph_matrix(uint16_t glyph) const { return program_->glyph_matrix(glyph); }

Result<GlyphBounds> Table::outline(uint16_t glyph, OutlineBuilder& sink) const {
  return draw_glyph(*program_, glyph, sink);
}

}  // namespace pdf_font::font::cff
