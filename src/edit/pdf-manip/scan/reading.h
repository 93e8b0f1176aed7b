// What the glyphs of a scan say, one after the other.
//
// Text is extracted in pdf-engine/text/span_builder.h. A new rule for accents or for covered blanks
// belongs in both.
#pragma once

#include <string>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_run {

// What a search reads: the texts of the glyphs themselves, or, where there is one, the /ActualText
// that a producer gives for several, or the misnomers that other readers copy.
enum class TextSource : uint8_t { Glyphs, ActualText, Misnomers };

// The text of a single glyph.
const std::string& text_of(const Code& code, TextSource source);

// Glyphs that have one text: a single one, a letter with its accents, a syllable of which a sign is
// not drawn where it is read, or all those under an /ActualText.
struct Piece {
  uint32_t first_glyph = 0;
  uint32_t last_glyph = 0;                      // included
  Separation separation = Separation::NewLine;  // from the piece before
  bool is_actual_text = false;
  std::string_view text;  // spelt out, and valid until the next piece is asked for
};

// Gives the pieces of a scan in content order. Left out are blanks that the next letter covers or
// that are drawn elsewhere, and what is invisible or has an empty /ActualText. Borrows the scan.
class Reader {
 public:
  Reader(const Scan& scan, TextSource source) : scan_(scan), source_(source) {}

  // Returns false at the end.
  bool next(Piece& piece);

 private:
  bool take_actual_text(Piece& piece);
  const Glyph& letter_of(const Piece& piece) const;
  bool may_take_accent(const Piece& piece) const;
  const Glyph& take_accents(Piece& piece);
  bool take_syllable(Piece& piece);
  bool skip_covered_blanks();

  const Scan& scan_;
  TextSource source_;
  uint32_t next_glyph_ = 0;
  const Glyph* last_read_ = nullptr;
  std::string text_;  // of the piece, if no glyph has it
};

// The letters of one glyph, or of one /ActualText, as they stand from left to right, the order in
// which many producers write Hebrew and Arabic. Between each other such glyphs are in that order.
std::u32string letters_as_seen(std::u32string_view letters);

}  // namespace pdf_manip::text_run
