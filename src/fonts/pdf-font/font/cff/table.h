#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string_view>

#include "base/support/bytes.h"
#include "fonts/pdf-font/font/cff/policy.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font::cff {

class Program;

// A bare CFF font program, version 1 (Adobe Technical Note #5176), read as tolerantly as `Policy`
// allows. It borrows its bytes. Copies share their lookup tables, which are built on first use.
// Safe to call from any thread. Running a glyph's program can throw support::WorkLimitExceeded.
template <typename Policy>
class BasicTable {
 public:
  // Reads only the header structures, so it is cheap whatever the number of glyphs.
  static std::optional<BasicTable> parse(support::Bytes data);

  // At least 1.
  uint16_t number_of_glyphs() const;
  bool is_cid_keyed() const;

  // These three find nothing in a CID-keyed font.
  std::optional<std::string_view> glyph_name(uint16_t glyph) const;
  // Through the font's own encoding, then StandardEncoding. A code that a predefined encoding
  // leaves unused gives glyph 0.
  std::optional<uint16_t> glyph_index(uint8_t code) const;
  std::optional<uint16_t> glyph_index_by_name(std::string_view name) const;

  // Finds nothing in a name-keyed font.
  std::optional<uint16_t> glyph_index_by_cid(uint16_t cid) const;

  // The advance in design units, truncated. Only validation measures a CID-keyed font.
  std::optional<uint16_t> glyph_width(uint16_t glyph) const;
  FontMatrix glyph_matrix(uint16_t glyph) const;
  // On failure `sink` may have received a part of the glyph, in closed contours.
  Result<GlyphBounds> outline(uint16_t glyph, OutlineBuilder& sink) const
    requires std::same_as<Policy, DrawingPolicy>;
  // Whether the glyph's program cannot be run, and is not just empty, as some tools leave those of
  // glyphs that must not show.
  bool is_damaged(uint16_t glyph) const
    requires std::same_as<Policy, DrawingPolicy>;

 private:
  explicit BasicTable(std::shared_ptr<const Program> program) : program_(std::move(program)) {}

  std::shared_ptr<const Program> program_;
};

using Table = BasicTable<DrawingPolicy>;

}  // namespace pdf_font::font::cff
