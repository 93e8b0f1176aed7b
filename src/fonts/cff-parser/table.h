#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "base/support/bytes.h"

namespace pdf_font::font::cff {
class Program;
}

namespace cff_parser::cff {

// A bare CFF font program as validation reads it: what pdf_font::font::cff::Table tolerates in a
// charset or a charstring is a failure here. It borrows its bytes. Safe to call from any thread.
class Table {
 public:
  static std::optional<Table> parse(support::Bytes data);

  // At least 1.
  uint16_t number_of_glyphs() const;
  bool is_cid_keyed() const;

  // These three find nothing in a CID-keyed font.
  std::optional<std::string_view> glyph_name(uint16_t glyph) const;
  // Through the font's own encoding, then StandardEncoding. A code that a predefined encoding
  // leaves unused gives glyph 0.
  std::optional<uint16_t> glyph_index(uint8_t code) const;
  std::optional<uint16_t> glyph_index_by_name(std::string_view name) const;

  // The advance in design units, truncated, in fonts of either keying.
  std::optional<uint16_t> glyph_width(uint16_t glyph) const;

 private:
  using Program = pdf_font::font::cff::Program;

  explicit Table(std::shared_ptr<const Program> program) : program_(std::move(program)) {}

  std::shared_ptr<const Program> program_;
};

}  // namespace cff_parser::cff
