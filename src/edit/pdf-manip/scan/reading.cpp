#include "edit/pdf-manip/scan/reading.h"

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_manip::text_run {

// Extends the piece over all that its /ActualText stands for, if it has one.
bool Reader::take_actual_text(Piece& piece) {
  const auto owner_of = [&](uint32_t glyph) {
    return scan_.actual_text_of(scan_.show_of(scan_.glyphs[glyph]));
  };
  const auto owner = owner_of(piece.first_glyph);
  if (!owner) return false;
  while (next_glyph_ < scan_.glyphs.size() && owner_of(next_glyph_) == owner) ++next_glyph_;
  piece.last_glyph = next_glyph_ - 1;
  actual_text_ = support::to_plain_letters(
      scan_.marked_content[*owner].properties["ActualText"].text().value_or(""));
  // Many sequences can name one long text.
  constexpr uint64_t kBytesPerByte = 100;
  support::spend_memory(kBytesPerByte * actual_text_.size());
  piece.text = actual_text_;
  return true;
}

bool Reader::interrupts_a_word(const Piece& blank) const {
  return last_read_ && !blank.is_actual_text && next_glyph_ < scan_.glyphs.size() &&
         support::trim(blank.text).empty() &&
         scan_.separation(*last_read_, scan_.glyphs[next_glyph_]) == Separation::None;
}

bool Reader::next(Piece& piece) {
  while (next_glyph_ < scan_.glyphs.size()) {
    const Glyph& glyph = scan_.glyphs[next_glyph_];
    piece.first_glyph = piece.last_glyph = next_glyph_++;
    piece.text = glyph.code->text;
    piece.is_actual_text = source_ == TextSource::ActualText && take_actual_text(piece);
    if (last_read_) piece.separation = scan_.separation(*last_read_, glyph);
    if (piece.is_actual_text && piece.text.empty()) continue;
    if (piece.separation == Separation::NewLine && interrupts_a_word(piece)) continue;
    last_read_ = &scan_.glyphs[piece.last_glyph];
    return true;
  }
  return false;
}

std::u32string letters_as_seen(std::u32string_view letters) {
  const std::string text = support::to_utf8(letters);
  if (!support::has_right_to_left_letters(text)) return std::u32string(letters);
  return support::to_utf32(support::logical_to_visual(text, /*starts_on_right=*/false));
}

}  // namespace pdf_manip::text_run
