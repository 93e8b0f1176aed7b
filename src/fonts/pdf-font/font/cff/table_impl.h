// The members of BasicTable, for the one file that instantiates it with a policy.
#pragma once

#include "fonts/pdf-font/font/cff/charstring.h"
#include "fonts/pdf-font/font/cff/program.h"
#include "fonts/pdf-font/font/cff/table.h"

namespace pdf_font::font::cff {

// Program::parse gives null for a font that it or the policy refuses. That case ends here, so a
// parsed table has a program and the members below use the pointer unchecked.
template <typename Policy>
std::optional<BasicTable<Policy>> BasicTable<Policy>::parse(support::Bytes data) {
  auto program = Program::parse<Policy>(data);
  if (!program) return std::nullopt;
  return BasicTable(std::move(program));
}

template <typename Policy>
uint16_t BasicTable<Policy>::number_of_glyphs() const {
  return program_->number_of_glyphs();
}

template <typename Policy>
bool BasicTable<Policy>::is_cid_keyed() const {
  return program_->is_cid_keyed();
}

template <typename Policy>
std::optional<std::string_view> BasicTable<Policy>::glyph_name(uint16_t glyph) const {
  return program_->glyph_name(glyph);
}

template <typename Policy>
std::optional<uint16_t> BasicTable<Policy>::glyph_index(uint8_t code) const {
  return program_->glyph_index(code);
}

// The policy decides whether a string of the font's own wins over a standard string with the same
// name.
template <typename Policy>
std::optional<uint16_t> BasicTable<Policy>::glyph_index_by_name(std::string_view name) const {
  return program_->glyph_index_by_name<Policy>(name);
}

template <typename Policy>
std::optional<uint16_t> BasicTable<Policy>::glyph_index_by_cid(uint16_t cid) const {
  return program_->glyph_index_by_cid(cid);
}

// Unlike outline(), this has no constraint on the policy, which is passed on to the measuring.
template <typename Policy>
std::optional<uint16_t> BasicTable<Policy>::glyph_width(uint16_t glyph) const {
  return measure_glyph<Policy>(*program_, glyph);
}

template <typename Policy>
FontMatrix BasicTable<Policy>::glyph_matrix(uint16_t glyph) const {
  return program_->glyph_matrix(glyph);
}

template <typename Policy>
Result<GlyphBounds> BasicTable<Policy>::outline(uint16_t glyph, OutlineBuilder& sink) const
  requires std::same_as<Policy, DrawingPolicy>
{
  return draw_glyph(*program_, glyph, sink);
}

// Draws the glyph into a sink whose content is not used and judges by the error. A charstring of
// no bytes is settled first, without running it. One that runs but draws nothing, such as a lone
// endchar, fails with EmptyOutline and is not damaged either, while one without its endchar is.
template <typename Policy>
bool BasicTable<Policy>::is_damaged(uint16_t glyph) const
  requires std::same_as<Policy, DrawingPolicy>
{
  const auto charstring = program_->char_strings().get(glyph);
  if (charstring && charstring->empty()) return false;
  DummyOutline sink;
  const auto bounds = draw_glyph(*program_, glyph, sink);
  return !bounds && bounds.error() != OutlineError::EmptyOutline;
}

}  // namespace pdf_font::font::cff
