#include "edit/pdf-manip/scan/reading.h"

#include "base/support/reading_order.h"
#include "base/support/syllables.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_manip::text_run {
namespace {

bool is_hyphen(std::string_view text) {
  return !text.empty() && support::is_hyphen(support::pop_code_point(text));
}

}  // namespace

const std::string& text_of(const Code& code, TextSource source) {
  return source == TextSource::Misnomers && code.misnomer ? *code.misnomer : code.text;
}

// Extends the piece over all that its /ActualText stands for, if it has one.
bool Reader::take_actual_text(Piece& piece) {
  const auto own = scan_.misplaced_texts.find(piece.first_glyph);
  if (own != scan_.misplaced_texts.end() && own->second) {
    if (own->second == piece.text) return false;
    text_ = *own->second;
  } else {
    const auto owner_of = [&](uint32_t glyph) {
      return scan_.actual_text_of(scan_.show_of(scan_.glyphs[glyph]));
    };
    const auto owner = owner_of(piece.first_glyph);
    if (!owner) return false;
    while (next_glyph_ < scan_.glyphs.size() && owner_of(next_glyph_) == owner) ++next_glyph_;
    piece.last_glyph = next_glyph_ - 1;
    text_ = scan_.marked_content[*owner].properties["ActualText"].text().value_or("");
  }
  support::replace_control_characters(text_);
  text_ = support::to_plain_letters(text_);
  if (support::is_invisible(text_)) text_.clear();
  // Many sequences or glyphs can have one long text.
  constexpr uint64_t kBytesPerByte = 100;
  support::spend_memory(kBytesPerByte * text_.size());
  piece.text = text_;
  return true;
}

// The first letter of a piece with an /ActualText. From the right, browsers draw its marks before
// it.
const Glyph& Reader::letter_of(const Piece& piece) const {
  if (!support::has_right_to_left_letters(piece.text)) return scan_.glyphs[piece.first_glyph];
  const auto glyphs =
      std::span(scan_.glyphs).subspan(piece.first_glyph, piece.last_glyph + 1 - piece.first_glyph);
  const auto letter = std::ranges::find_if_not(glyphs, adds_to_letter);
  return letter == glyphs.end() ? glyphs.front() : *letter;
}

// Whether the piece and the next glyph may be a letter and its accent. Hardly any are.
bool Reader::may_take_accent(const Piece& piece) const {
  return next_glyph_ < scan_.glyphs.size() &&
         support::may_have_accent(piece.text, text_of(*scan_.glyphs[next_glyph_].code, source_));
}

// Extends the piece over the accents that are drawn as glyphs of their own, and returns its letter.
const Glyph& Reader::take_accents(Piece& piece) {
  const Glyph* letter = &scan_.glyphs[piece.first_glyph];
  while (may_take_accent(piece)) {
    const Glyph& next = scan_.glyphs[next_glyph_];
    const std::string& text = text_of(*next.code, source_);
    auto both = support::accented_letter(piece.text, text);
    if (!both) break;
    const bool starts_with_accent = *both == text || support::is_accent(piece.text);
    const Glyph& accent = starts_with_accent ? *letter : next;
    // A misnamed hamza that the letter has already can stand a little beside it. Any other is that
    // of a neighbour.
    const bool is_told_twice = *both == text || *both == piece.text;
    const auto gap = scan_.gap(*letter, next);
    const bool is_there = is_told_twice ? accent.code->misnomer && gap &&
                                              !support::is_word_gap(*gap, piece.text, text)
                                        : scan_.lie_over_each_other(*letter, next);
    if (!is_there) break;
    if (starts_with_accent) letter = &next;
    text_ = *std::move(both);
    piece.text = text_;
    piece.last_glyph = next_glyph_++;
  }
  return *letter;
}

// Extends the piece over its syllable if a sign there is not drawn where it is read.
bool Reader::take_syllable(Piece& piece) {
  constexpr size_t kMostGlyphs = 16;
  constexpr uint64_t kWorkPerByte = 10;
  const auto rest = std::span(scan_.glyphs).subspan(piece.first_glyph);
  const auto glyphs = rest.first(std::min(rest.size(), kMostGlyphs));
  const auto is_drawn_apart = [](const Glyph& glyph) { return glyph.code->is_drawn_apart; };
  if (std::ranges::none_of(glyphs, is_drawn_apart)) return false;
  std::string drawn;
  bool is_syllable = false;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    if (i > 0 && scan_.separation(glyphs[i - 1], glyphs[i]) != Separation::None) break;
    if (is_drawn_apart(glyphs[i])) drawn += support::kDrawnApart;
    drawn += glyphs[i].code->text;
    support::spend_work(kWorkPerByte * drawn.size());
    std::string_view beyond = drawn;
    std::string syllable = support::pop_syllable(beyond);
    if (!beyond.empty()) break;
    is_syllable |= is_drawn_apart(glyphs[i]);
    if (!is_syllable) continue;
    text_ = std::move(syllable);
    piece.text = text_;
    piece.last_glyph = piece.first_glyph + i;
  }
  next_glyph_ = piece.last_glyph + 1;
  return is_syllable;
}

// Browsers and office programs draw such blanks where a link, another style or a soft hyphen begins
// within a word. After a blank that was read there is no word to go on, so each run of them is
// looked through once.
bool Reader::skip_covered_blanks() {
  const auto is_blank = [&](const Glyph& glyph) {
    return glyph.code->is_blank &&
           (source_ != TextSource::ActualText || !scan_.actual_text_of(scan_.show_of(glyph))) &&
           (source_ != TextSource::Misnomers || !glyph.code->misnomer);
  };
  if (!is_blank(scan_.glyphs[next_glyph_]) || !last_read_ || is_blank(*last_read_)) return false;
  const auto rest = std::span(scan_.glyphs).subspan(next_glyph_);
  const auto letter = std::ranges::find_if_not(rest, is_blank);
  if (letter == rest.end() || !scan_.covers_blank(*last_read_, rest.front(), *letter)) return false;
  next_glyph_ += letter - rest.begin();
  return true;
}

bool Reader::next(Piece& piece) {
  bool follows_blank = false;
  while (next_glyph_ < scan_.glyphs.size()) {
    follows_blank |= skip_covered_blanks();
    const Glyph& glyph = scan_.glyphs[next_glyph_];
    piece.first_glyph = piece.last_glyph = next_glyph_++;
    piece.text = text_of(*glyph.code, source_);
    piece.is_actual_text = source_ == TextSource::ActualText && take_actual_text(piece);
    const bool is_alone = piece.is_actual_text || !may_take_accent(piece);
    const Glyph& letter = piece.is_actual_text ? letter_of(piece)
                          : is_alone           ? glyph
                                               : take_accents(piece);
    if (last_read_) piece.separation = scan_.separation(*last_read_, letter);
    // Its script is among those from U+0800 to U+0FFF.
    const bool is_syllable =
        source_ == TextSource::Glyphs && piece.text.starts_with('\xE0') && take_syllable(piece);
    const bool is_misnamed = source_ == TextSource::Misnomers && glyph.code->misnomer;
    if (piece.is_actual_text || is_misnamed ? piece.text.empty() : glyph.code->is_invisible) {
      // What follows a filler goes on from its end.
      if (glyph.code->is_filler && piece.separation == Separation::None) last_read_ = &glyph;
      continue;
    }
    // A hyphen goes with what is before it.
    if (follows_blank && piece.separation == Separation::None && !is_hyphen(piece.text)) {
      piece.separation = Separation::Seam;
    }
    last_read_ = piece.is_actual_text || is_syllable ? &scan_.glyphs[piece.last_glyph] : &letter;
    return true;
  }
  return false;
}

std::u32string letters_as_seen(std::u32string_view letters) {
  // Marks alone have no direction of their own.
  if (std::ranges::all_of(letters, support::is_point)) return {letters.rbegin(), letters.rend()};
  const std::string text = support::to_utf8(letters);
  if (!support::has_right_to_left_letters(text)) return std::u32string(letters);
  return support::to_utf32(support::logical_to_visual(text, /*starts_on_right=*/false));
}

}  // namespace pdf_manip::text_run
