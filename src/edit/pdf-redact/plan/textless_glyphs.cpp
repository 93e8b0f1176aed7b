#include "edit/pdf-redact/plan/textless_glyphs.h"

#include <algorithm>
#include <set>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::Code;
using pdf_manip::text_run::Font;
using pdf_manip::text_run::Glyph;
using search_redact::Match;

bool holds_inner_space(std::string_view text) {
  const size_t space = text.find(' ');
  return space != 0 && text.find_first_not_of(' ', space) != std::string_view::npos;
}

bool starts_with_letter(std::string_view text) {
  return !text.empty() && !support::is_whitespace(support::pop_code_point(text));
}

// The glyphs of one scan, and all its characters.
class TextlessGlyphs {
 public:
  TextlessGlyphs(const Scan& scan, std::span<const PositionedChar> characters)
      : scan_(scan), characters_(characters) {}

  // Without any there is nothing to ask.
  bool exist() const;
  Result<> check_maps() const;
  // The match with those glyphs as further characters.
  Result<std::vector<PositionedChar>> join(Match match);
  // `matched` are the glyphs of all joined matches.
  Result<> check_neighbours(const Choice& matched) const;

 private:
  uint32_t end_of_text_before(size_t character) const;
  uint32_t start_of_text_after(size_t character) const;
  bool has_textless(uint32_t first, uint32_t end) const;
  bool may_have_part_of(uint32_t letter, uint32_t first, uint32_t end) const;
  bool stands_apart(uint32_t textless, uint32_t letter) const;
  bool is_joined(uint32_t glyph) const;
  uint32_t first_joined_to(uint32_t glyph, uint32_t low) const;
  uint32_t end_joined_to(uint32_t glyph, uint32_t high) const;
  void add(uint32_t glyph, Separation separation, std::vector<PositionedChar>& whole) const;
  tl::unexpected<RedactError> refuse_map_at(uint32_t glyph) const;

  const Scan& scan_;
  std::span<const PositionedChar> characters_;
  // With a text of their own, and joined to glyphs that lack one.
  std::vector<uint32_t> neighbours_;
};

bool TextlessGlyphs::exist() const {
  size_t with_text = 0;
  for (size_t i = 0; i < characters_.size(); ++i) {
    with_text += i == 0 || characters_[i].glyph != characters_[i - 1].glyph;
  }
  return with_text < scan_.glyphs.size();
}

// A glyph with the text of its line gives it again wherever else it is shown. The true texts of
// those places are lost.
Result<> TextlessGlyphs::check_maps() const {
  std::set<const Font*> fonts;
  for (uint32_t i = 0; i < scan_.glyphs.size(); ++i) {
    if (has_textless(i, i + 1)) fonts.insert(scan_.show_of(scan_.glyphs[i]).state.font);
  }
  std::set<const Code*> lines;
  for (uint32_t i = 0; i < scan_.glyphs.size() && !fonts.empty(); ++i) {
    const Glyph& glyph = scan_.glyphs[i];
    if (holds_inner_space(glyph.code->text) && fonts.contains(scan_.show_of(glyph).state.font) &&
        !lines.insert(glyph.code).second) {
      return refuse_map_at(i);
    }
  }
  return {};
}

Result<std::vector<PositionedChar>> TextlessGlyphs::join(Match match) {
  std::vector<PositionedChar> whole;
  if (match.start == match.end) return whole;
  uint32_t low = end_of_text_before(match.start);
  for (size_t i = match.start; i < match.end; ++i) {
    PositionedChar character = characters_[i];
    const uint32_t glyph = character.glyph;
    if (i > match.start && characters_[i - 1].glyph == glyph) {
      whole.push_back(character);
      continue;
    }
    const uint32_t first = first_joined_to(glyph, low);
    // What is joined to neither side may be of this match or of a lost text.
    if (may_have_part_of(glyph, low == 0 ? 0 : end_joined_to(low - 1, first), first)) {
      return refuse_map_at(first);
    }
    if (has_textless(first, glyph) && first > 0 && is_joined(first)) {
      neighbours_.push_back(first - 1);
    }
    for (uint32_t k = first; k < glyph; ++k) {
      add(k, std::exchange(character.separation, Separation::None), whole);
    }
    whole.push_back(character);

    const uint32_t high = start_of_text_after(i);
    const bool is_last = high == scan_.glyphs.size();
    low = end_joined_to(glyph, high);
    if (may_have_part_of(glyph, low, is_last ? high : first_joined_to(high, low))) {
      return refuse_map_at(low);
    }
    if (has_textless(glyph + 1, low) && !is_last && is_joined(low)) neighbours_.push_back(high);
    for (uint32_t k = glyph + 1; k < low; ++k) add(k, Separation::None, whole);
  }
  return whole;
}

Result<> TextlessGlyphs::check_neighbours(const Choice& matched) const {
  for (const uint32_t i : neighbours_) {
    if (!matched[i] && starts_with_letter(scan_.glyphs[i].code->text)) return refuse_map_at(i);
  }
  return {};
}

// The letters of one glyph can be thousands, so these two do not walk over them.
uint32_t TextlessGlyphs::end_of_text_before(size_t character) const {
  const auto own = std::ranges::lower_bound(characters_, characters_[character].glyph, {},
                                            &PositionedChar::glyph);
  if (own == characters_.begin()) return 0;
  return std::prev(own)->glyph + std::prev(own)->further_glyphs + 1;
}

uint32_t TextlessGlyphs::start_of_text_after(size_t character) const {
  const uint32_t glyph = characters_[character].glyph;
  if (character + 1 < characters_.size() && characters_[character + 1].glyph != glyph) {
    return characters_[character + 1].glyph;
  }
  const auto next = std::ranges::upper_bound(characters_, glyph, {}, &PositionedChar::glyph);
  return next == characters_.end() ? scan_.glyphs.size() : next->glyph;
}

// Whether the map states that one of these has no text. A code that it merely lacks is likely to be
// a bullet or a space.
bool TextlessGlyphs::has_textless(uint32_t first, uint32_t end) const {
  for (; first < end; ++first) {
    const Code& code = *scan_.glyphs[first].code;
    if (code.is_text_stated && code.text.empty()) return true;
  }
  return false;
}

// Whether the text of the letter may be that of one of these, too.
bool TextlessGlyphs::may_have_part_of(uint32_t letter, uint32_t first, uint32_t end) const {
  for (; first < end; ++first) {
    if (has_textless(first, first + 1) && !stands_apart(first, letter)) return true;
  }
  return false;
}

// Whether the glyph is like an icon beside a number. A word can change its font, but it does not
// part its letters there, and one of them that has the text of others has more than its own.
bool TextlessGlyphs::stands_apart(uint32_t textless, uint32_t letter) const {
  constexpr double kLeastGap = 0.1;  // in heights of the letter
  const Glyph& icon = scan_.glyphs[textless];
  const Glyph& own = scan_.glyphs[letter];
  const Rect cell = scan_.cell(own);
  const double gap = kLeastGap * std::max(cell.width(), cell.height());
  return scan_.show_of(icon).state.font != scan_.show_of(own).state.font &&
         support::count_code_points(own.code->text) == 1 &&
         !cell.inflated(gap, gap).overlaps(scan_.cell(icon));
}

// Whether the glyph goes on where the one before it ends. A blank that was not read can lie
// anywhere, under other letters too.
bool TextlessGlyphs::is_joined(uint32_t glyph) const {
  constexpr double kMaxGapInEm = 1;
  const Glyph& previous = scan_.glyphs[glyph - 1];
  const Glyph& next = scan_.glyphs[glyph];
  if (previous.code->is_blank || next.code->is_blank) return false;
  const auto gap = scan_.gap(previous, next);
  return scan_.show_of(previous).state.font == scan_.show_of(next).state.font && gap &&
         *gap <= kMaxGapInEm;
}

uint32_t TextlessGlyphs::first_joined_to(uint32_t glyph, uint32_t low) const {
  while (glyph > low && is_joined(glyph)) --glyph;
  return glyph;
}

uint32_t TextlessGlyphs::end_joined_to(uint32_t glyph, uint32_t high) const {
  for (++glyph; glyph < high && is_joined(glyph);) ++glyph;
  return glyph;
}

void TextlessGlyphs::add(uint32_t glyph, Separation separation,
                         std::vector<PositionedChar>& whole) const {
  whole.push_back(
      {.box = scan_.cell(scan_.glyphs[glyph]), .glyph = glyph, .separation = separation});
}

tl::unexpected<RedactError> TextlessGlyphs::refuse_map_at(uint32_t glyph) const {
  return fail(
      RedactError::unsupported_to_unicode(scan_.show_of(scan_.glyphs[glyph]).state.font_name,
                                          "it does not tell which glyphs a text belongs to"));
}

}  // namespace

Result<> visit_whole_matches(const Scan& scan, std::span<const PositionedChar> characters,
                             std::span<const Match> matches, MatchVisitor visit) {
  TextlessGlyphs textless(scan, characters);
  if (!textless.exist()) {
    for (const Match& match : matches) {
      visit(characters.subspan(match.start, match.end - match.start));
    }
    return {};
  }
  TRY(textless.check_maps());
  Choice matched(scan.glyphs.size());
  for (const Match match : matches) {
    TRY_ASSIGN(const auto whole, textless.join(match));
    for (const PositionedChar& character : whole) matched[character.glyph] = true;
    visit(whole);
  }
  return textless.check_neighbours(matched);
}

}  // namespace pdf_redact
