#pragma once

#include <span>
#include <vector>

#include "edit/pdf-redact/matcher.h"
#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Finds the glyphs without text that belong to a match. Some producers give the text of a whole
// word or line to one of its glyphs, and others draw a vowel sign in parts. Each call fails where
// a font's map does not tell which glyphs a text belongs to. Borrows its arguments.
class TextlessGlyphs {
 public:
  // The characters are all those of the scan.
  TextlessGlyphs(const Scan& scan, std::span<const PositionedChar> characters)
      : scan_(scan), characters_(characters) {}

  // Without any there is nothing to ask.
  bool exist() const;
  // To be asked before any match is looked for.
  Result<> check_maps() const;
  // The match with those glyphs as further characters.
  Result<std::vector<PositionedChar>> join(search_redact::Match match);
  // To be asked when all matches are joined, with their glyphs.
  Result<> check_neighbours(const Choice& matched) const;

 private:
  uint32_t end_of_text_before(size_t character) const;
  uint32_t start_of_text_after(size_t character) const;
  bool has_textless(uint32_t first, uint32_t end) const;
  bool is_joined(uint32_t glyph) const;
  uint32_t first_joined_to(uint32_t glyph, uint32_t low) const;
  uint32_t end_joined_to(uint32_t glyph, uint32_t high) const;
  void add(uint32_t glyph, tavorine_extract::text::Separation separation,
           std::vector<PositionedChar>& whole) const;
  tl::unexpected<RedactError> refuse_map_at(uint32_t glyph) const;

  const Scan& scan_;
  std::span<const PositionedChar> characters_;
  std::vector<uint32_t>
      neighbours_;  // with a text of their own, and joined to glyphs that lack one
};

}  // namespace pdf_redact
