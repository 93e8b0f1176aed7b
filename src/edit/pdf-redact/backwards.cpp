/*
 * Judges matches of a search text that runs from right to left, where the stored order of letters
 * and the drawn one can disagree. A match is another word if its letters, read from the right as
 * drawn, do not spell the search text. is_part_backwards judges plain text alone, while
 * BackwardMatches uses the places of glyphs on the page. Its tables of lines, glyph cells and
 * image bounds are built on first need and then kept, and has_any_ records whether a match was
 * ever found to be other.
 */
#include "edit/pdf-redact/backwards.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/support/printed_kinds.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"
#include "edit/pdf-manip/scan/place_views.h"
#include "edit/pdf-redact/lam_and_alef.h"

namespace pdf_redact::search_redact {
namespace {

using pdf_manip::text_run::Glyph;
using pdf_manip::text_run::Image;
using pdf_manip::text_run::LineOrder;
using pdf_manip::text_run::Show;

// Whether the text runs to the right, with its letters upright.
bool is_upright(const Show& show) {
  // The baseline may rise or fall by a tenth, about 6 degrees. Only b is limited, so slanted
  // letters pass.
  constexpr double kMaxSlope = 0.1;
  const auto& state = show.state;
  // Signs are multiplied out, so a negative font size in a matrix that is turned by half a circle
  // still counts as upright.
  const double right = show.matrix.a * state.font_size * state.scaling();
  const double up = show.matrix.d * state.font_size * (state.font->is_upside_down() ? -1 : 1);
  return !state.font->is_vertical() && right > 0 && up > 0 &&
         std::abs(show.matrix.b) <= kMaxSlope * std::abs(show.matrix.a);
}

constexpr uint64_t kWorkPerCharacter = 20;

// Texts of different length never look alike. The printed kinds are those of the first text's
// characters, so callers pass what was found first and the sought letters second.
bool look_alike(std::u32string_view a, std::u32string_view b) {
  return std::ranges::equal(a, b, [](char32_t first, char32_t second) {
    return first == second ||
           support::printed_kinds(first, support::Kinds::All).find(second) != std::u32string::npos;
  });
}

bool is_painted(const Show& show) {
  // In this mode text is added to the clipping path and nothing is painted.
  constexpr int kOnlyClips = 7;
  return !show.state.is_invisible() && show.state.render_mode != kOnlyClips;
}

bool is_drawn_after(const Scan& scan, const Image& image, const Show& show) {
  // Both start as guesses: each is a container with a place in it, and the places can be compared
  // only within one container.
  std::pair later(image.container, image.op_index);
  std::pair earlier(show.container, show.op_index);
  // Containers come after the one that draws them.
  while (later.first != earlier.first) {
    // The higher container cannot draw the other one, so it is the one to replace by its parent.
    // An image in container 2, drawn by operator 7 of container 0, becomes (0, 7) and so comes
    // after a show at (0, 5).
    auto& [container, op_index] = later.first > earlier.first ? later : earlier;
    // Read before the next line, which overwrites the index it needs.
    op_index = scan.containers[container].parent_op_index;
    container = *scan.containers[container].parent;
  }
  return later.second > earlier.second;
}

}  // namespace

bool is_letter_from_right(char32_t c) {
  return support::is_right_to_left(c) && support::is_alphabetic(c);
}

// An empty result means that there is nothing to judge. That holds for a text with any character
// that does not run from right to left, and for one that looks the same backwards, such as alef,
// bet, alef, where the order tells nothing.
std::u32string letters_to_judge(std::u32string_view search_text) {
  if (has_turned_article(search_text)) return {};
  std::u32string letters;
  for (const char32_t c : search_text) {
    if (support::is_whitespace(c) || c == support::kTatweel) continue;
    if (!support::is_right_to_left(c)) return {};
    letters += c;
  }
  const std::u32string backwards(letters.rbegin(), letters.rend());
  return look_alike(letters, backwards) ? std::u32string() : letters;
}

bool is_part_backwards(std::string_view text, ByteRange match, std::u32string_view letters) {
  // Without this, a match without letters to judge would equal the empty text below.
  if (letters.empty()) return false;
  constexpr uint64_t kWorkPerByte = 20;
  support::spend_work(kWorkPerByte * (match.end - match.start));
  std::u32string found = support::to_utf32(text.substr(match.start, match.end - match.start));
  std::erase_if(found, support::is_point);
  // This drops blanks and tatweels as it did for the search text, so that both compare alike. If
  // it returns nothing, the comparison fails and the match is kept.
  found = letters_to_judge(found);
  std::ranges::reverse(found);
  if (!look_alike(found, letters)) return false;
  // Takes characters off the side next to the match until one is not a mark. Each pop shortens the
  // rest, so the loop ends at the edge of the text at the latest.
  const auto goes_on = [](std::string_view rest, auto pop) {
    char32_t c = 0;
    do {
      if (rest.empty()) return false;
      c = pop(rest);
    } while (support::is_mark(c));
    return c == kBlackBox || is_letter_from_right(c);
  };
  // A backwards match counts only as part of a longer word, so one letter on either side is enough
  // and a word standing alone does not count.
  return goes_on(text.substr(0, match.start), support::pop_last_code_point) ||
         goes_on(text.substr(match.end), support::pop_code_point);
}

bool BackwardMatches::contain(const View& view, ElementRange match) {
  const bool is_other = !letters_.empty() && is_other_word(view, match);
  // Adds to the flag and never clears it, so it covers all matches judged so far.
  has_any_ |= is_other;
  return is_other;
}

bool BackwardMatches::run_over_blank(const View& view, ElementRange match) {
  constexpr uint64_t kWorkPerLetter = 40;
  support::spend_work(kWorkPerLetter * (match.end - match.start));
  const Letters letters = Letters(view.elements).subspan(match.start, match.end - match.start);
  // True for neighbours whose boxes adjoin although the scan measures a gap between their glyphs,
  // with no other glyph in it.
  const auto are_parted = [&](const View::Element& first, const View::Element& second) {
    const Glyph& a = scan_.glyphs[on_page(first).glyph];
    const Glyph& b = scan_.glyphs[on_page(second).glyph];
    return gap_in_em(on_page(first), on_page(second)) < kThinSpace &&
           scan_.gap(a, b) > kThinSpace && !has_glyph_between(scan_.cell(a), scan_.cell(b));
  };
  if (std::ranges::adjacent_find(letters, are_parted) == letters.end()) return false;
  const auto place_of = [&](const View::Element& letter) { return on_page(letter).box.x0; };
  // Sorted by place, as the view may hold the letters in either direction, while is_in_word wants
  // the leftmost and the rightmost.
  const auto [first, last] = std::ranges::minmax(letters, {}, place_of);
  const bool is_part = is_in_word(first, last);
  has_any_ |= is_part;
  return is_part;
}

// The strokes with which office programs draw words out have no text.
bool BackwardMatches::has_glyph_between(const Rect& a, const Rect& b) {
  // The cells of all glyphs are collected once for the page and serve each later question.
  if (!glyphs_) {
    std::vector<Rect> cells;
    cells.reserve(scan_.glyphs.size());
    for (const Glyph& glyph : scan_.glyphs) cells.push_back(scan_.cell(glyph));
    glyphs_.emplace(cells);
  }
  // The middle of the gap: for cells from 0 to 5 and from 9 to 14 it is (5 + 9) / 2 = 7.
  return glyphs_->contains({(std::min(a.x1, b.x1) + std::max(a.x0, b.x0)) / 2,
                            (std::min(a.y1, b.y1) + std::max(a.y0, b.y0)) / 2});
}

bool BackwardMatches::is_other_word(const View& view, ElementRange match) {
  constexpr uint64_t kWorkPerLetter = 40;
  support::spend_work(kWorkPerLetter * (match.end - match.start));
  std::vector<View::Element> letters;  // from left to right
  letters.reserve(match.end - match.start);
  for (size_t i = match.start; i < match.end; ++i) {
    const View::Element& letter = view.elements[i];
    if (support::is_whitespace(letter.ch) || letter.ch == support::kTatweel ||
        support::is_point(letter.ch)) {
      continue;
    }
    // Without finite boxes the order on the page cannot be told, so the match is not judged.
    if (!on_page(letter).box.is_finite()) return false;
    letters.push_back(letter);
  }
  if (letters.empty()) return false;
  // These stay the boxes of the first and the last letter in the view, even after the letters are
  // reversed below.
  const Rect& start = on_page(letters.front()).box;
  const Rect& end = on_page(letters.back()).box;
  if (start.x0 > end.x0) std::ranges::reverse(letters);
  std::u32string text;
  for (const View::Element& letter : letters) text += letter.ch;
  // Spelling the search text from left to right is not enough. If the letters also spell it from
  // the right, the reader does see it, as when one glyph holds them all.
  const bool is_backwards =
      look_alike(text, letters_) && !look_alike(read_from_right(letters), letters_);
  const bool has_lam_turned = look_alike(read_with_lam_turned(letters), letters_) ||
                              parts_lam_and_alef(view, match, letters);
  if (!is_backwards && !has_lam_turned) return false;

  const auto turn_back = [&](const View::Element& first, const View::Element& second) {
    return !go_on_to_right(first, second);
  };
  // Letters that run on in one line have to be part of a longer word, unless lam and alef are
  // turned. If some turn back, the match has to start to the right of its end, and its words have
  // to stand in another order in one line.
  const bool is_other =
      std::ranges::adjacent_find(letters, turn_back) == letters.end()
          ? has_lam_turned || is_in_word(letters.front(), letters.back())
          : is_backwards && start.x0 >= end.x1 && are_words_in_other_order(letters);
  // One letter that is hidden, not upright or under an image is enough to let the match stand, as
  // the drawn order then does not show what the reader sees. Tested last, since it looks at each
  // letter.
  return is_other &&
         std::ranges::all_of(letters, [&](const auto& letter) { return is_seen_as_drawn(letter); });
}

// Whether the letters spell the text from left to right, but stand in another order, in one line
// without a wide gap. Two cells of a table may be read in either order.
bool BackwardMatches::are_words_in_other_order(Letters letters) {
  const auto turn_back = [&](const View::Element& first, const View::Element& second) {
    const PositionedChar& a = on_page(first);
    const PositionedChar& b = on_page(second);
    // Centres are compared, so overlapping neighbours do not count as turned. Letters of one glyph
    // have no order of their own.
    return a.glyph != b.glyph && b.box.center().x < a.box.center().x;
  };
  if (std::ranges::adjacent_find(letters, turn_back) == letters.end()) return false;
  set_lines();
  const auto place_of = [&](const View::Element& letter) { return places_in_lines_[letter.last]; };
  const auto [first, last] = std::ranges::minmax(letters, {}, place_of);
  // The rightmost edge so far, so that a character drawn over earlier ones does not make the next
  // gap look wider.
  double end = on_page(first).box.x1;
  for (size_t i = place_of(first) + 1; i <= place_of(last); ++i) {
    support::spend_work(kWorkPerCharacter);
    if (starts_line(i)) return false;
    const PositionedChar& character = on_page(lines_->elements[i]);
    if (support::is_whitespace(character.ch)) continue;
    // A gap as wide as the character is high parts two cells: at a height of 12, 12 points end the
    // search and 11 do not.
    if (character.box.x0 - end >= character.box.height()) return false;
    end = std::max(end, character.box.x1);
  }
  return true;
}

// Glyph by glyph. The letters of each keep their order.
std::u32string BackwardMatches::read_from_right(Letters letters) const {
  std::u32string text;
  // Goes from the right end in groups of one glyph. For a, b, c from the left, with b and c in one
  // glyph, it gives "bca" and not "cba".
  for (size_t end = letters.size(), start = end; end > 0; end = start) {
    const uint32_t glyph = on_page(letters[end - 1]).glyph;
    while (start > 0 && on_page(letters[start - 1]).glyph == glyph) --start;
    for (const View::Element& letter : letters.subspan(start, end - start)) text += letter.ch;
  }
  return text;
}

// Glyph by glyph. The letters of each are in the order of its font, but lam and alef in the other
// one. Empty if no glyph has both.
std::u32string BackwardMatches::read_with_lam_turned(Letters letters) const {
  std::vector<const PositionedChar*> read;
  read.reserve(letters.size());
  for (size_t i = letters.size(); i-- > 0;) read.push_back(&on_page(letters[i]));
  bool has_turned = false;
  for (auto glyph = read.begin(), next = glyph; glyph != read.end(); glyph = next) {
    next = std::find_if(glyph, read.end(), [&](const PositionedChar* letter) {
      return letter->glyph != (*glyph)->glyph;
    });
    // Sorting by address restores the order in which the page holds the letters, whichever way the
    // view runs. It needs on_page to refer into one array.
    std::sort(glyph, next);
    const auto lam =
        std::adjacent_find(glyph, next, [](const PositionedChar* a, const PositionedChar* b) {
          return are_lam_and_alef(a->ch, b->ch);
        });
    if (lam == next) continue;
    // Swaps the first such pair of a glyph and leaves its other letters in place.
    std::iter_swap(lam, lam + 1);
    has_turned = true;
  }
  // The caller's search letters are not empty, so an empty text never looks like them.
  if (!has_turned) return {};
  std::u32string text;
  for (const PositionedChar* letter : read) text += letter->ch;
  return text;
}

// Whether the match, read from the right, ends in the alef of such a glyph without its lam, or
// starts with the lam without the alef, and goes on beyond the glyph.
bool BackwardMatches::parts_lam_and_alef(const View& view, ElementRange match,
                                         Letters letters) const {
  const auto share_glyph = [&](const View::Element& a, const View::Element& b) {
    return on_page(a).glyph == on_page(b).glyph;
  };
  // The letters come from left to right, so the first one read is at the back.
  const View::Element& first = letters.back();
  const View::Element& last = letters.front();
  // This also covers a match of a single letter, so there are at least two when the next step
  // looks at the last but one.
  if (share_glyph(first, last)) return false;
  // In the glyph of "الا" the lam has an alef on both sides.
  const bool starts_with_more = share_glyph(first, letters.end()[-2]);
  // The view may have the letters of the glyph in another order than the page.
  const auto is_parted_from = [&](size_t place, size_t beyond) {
    // At the start of the view, match.start - 1 wraps around to a huge number and ends here. In
    // the same way match.start - 2 fails the bound on beyond.
    if (place >= view.size()) return false;
    const View::Element& other = view.elements[place];
    // One glyph can have all letters of "الله", too.
    if (beyond < view.size() && share_glyph(other, view.elements[beyond])) return false;
    return (share_glyph(other, last) && are_lam_and_alef(other.ch, last.ch)) ||
           (!starts_with_more && share_glyph(first, other) && are_lam_and_alef(first.ch, other.ch));
  };
  return is_parted_from(match.start - 1, match.start - 2) ||
         is_parted_from(match.end, match.end + 1);
}

bool BackwardMatches::go_on_to_right(const View::Element& first,
                                     const View::Element& second) const {
  const PositionedChar& a = on_page(first);
  const PositionedChar& b = on_page(second);
  // Both edges have to move to the right, so a copy in the same place or a letter within another
  // one counts as turning back.
  return a.glyph == b.glyph ||
         (a.box.x0 < b.box.x0 && a.box.x1 < b.box.x1 && share_a_line(a.box, b.box));
}

bool BackwardMatches::is_seen_as_drawn(const View::Element& letter) {
  const auto& glyph = scan_.glyphs[on_page(letter).glyph];
  const Show& show = scan_.show_of(glyph);
  // Where the text is known to be set upright, the matrix is not asked again and only vertical
  // fonts are refused.
  const bool is_legible = is_set_upright_ ? !show.state.font->is_vertical() : is_upright(show);
  return is_painted(show) && is_legible && !is_under_image(scan_.cell(glyph), show);
}

bool BackwardMatches::is_under_image(const Rect& cell, const Show& show) {
  // An image fills the unit square of its own space, so the mapped square gives its bounds on the
  // page.
  const auto bounds_of = [](const Image& image) { return image.matrix.map_bounds({0, 0, 1, 1}); };
  if (!images_) {
    std::vector<Rect> bounds;
    std::ranges::transform(scan_.images, std::back_inserter(bounds), bounds_of);
    images_.emplace(bounds);
  }
  bool is_under = false;
  images_->visit_touching(cell, [&](size_t place) {
    const Image& image = scan_.images[place];
    // An image drawn before the text is a background and hides nothing.
    is_under = bounds_of(image).overlaps(cell) && is_drawn_after(scan_, image, show);
    // True has to end the visit, as a later image would overwrite the answer.
    return is_under;
  });
  return is_under;
}

void BackwardMatches::set_lines() {
  if (lines_) return;
  const View page = in_content_order(page_);
  // One between two letters would part them.
  const std::vector<View> letters = without_high_hamzas(page);
  lines_ = with_last_line_first(letters.empty() ? page : letters.front(), LineOrder::OfPlaces);
  places_in_lines_.resize(page_.size());
  // Leads from a letter of any view to its place in the lines, where its neighbours can be looked
  // up. Has to be filled before places_in_lines_ is read, so its readers call set_lines first.
  for (size_t i = 0; i < lines_->size(); ++i) places_in_lines_[lines_->elements[i].last] = i;
}

bool BackwardMatches::starts_line(size_t place) const {
  // The end of the page counts as a start, so that walks to the right stop there. Walks to the
  // left rely on the first element being marked as a new line.
  return place == lines_->size() || lines_->elements[place].separation == Separation::NewLine;
}

// Whether a letter adjoins the first of these on the left or the last one on the right. Office
// programs draw the parts of a word in any order, each with a blank that its first letter covers.
bool BackwardMatches::is_in_word(const View::Element& first, const View::Element& last) {
  set_lines();
  const auto adjoin = [](const PositionedChar& left, const PositionedChar& right) {
    constexpr double kMaxKerning = 0.1;  // in em
    // Measured against the height of the right letter: at a height of 12, letters may overlap by
    // less than 1.2 points and still adjoin.
    const double gap = (right.box.x0 - left.box.x1) / right.box.height();
    return is_letter_from_right(left.ch) && is_letter_from_right(right.ch) &&
           (left.glyph == right.glyph || (gap > -kMaxKerning && gap < support::kLeastWordGap));
  };
  const auto& line = lines_->elements;
  // Blanks, vowel marks, dots, and the copies that make the letter bold or are its shadow.
  const auto is_passed = [&](size_t i, const PositionedChar& letter) {
    // At a height of 12, the same letter in another glyph less than 1.5 points away is a copy.
    constexpr double kMaxShift = 0.125;  // in em
    support::spend_work(kWorkPerCharacter);
    const PositionedChar& other = on_page(line[i]);
    const bool are_dots = other.box.width() == 0 && letter.box.width() > 0;
    return support::is_whitespace(other.ch) || support::is_mark(other.ch) || are_dots ||
           (other.ch == letter.ch && other.glyph != letter.glyph &&
            std::abs(other.box.x0 - letter.box.x0) < kMaxShift * letter.box.height());
  };
  // Stops with the neighbour at before - 1, or at the start of the line, where there is none.
  size_t before = places_in_lines_[first.last];
  while (!starts_line(before) && is_passed(before - 1, on_page(first))) --before;
  // The mirror image: the neighbour is at after itself, unless a new line starts there.
  size_t after = places_in_lines_[last.last] + 1;
  while (!starts_line(after) && is_passed(after, on_page(last))) ++after;
  // The line starts are tested again, since the walks may have ended at the edge, where the
  // element beyond belongs to another line or does not exist.
  return (!starts_line(before) && adjoin(on_page(line[before - 1]), on_page(first))) ||
         (!starts_line(after) && adjoin(on_page(last), on_page(line[after])));
}

}  // namespace pdf_redact::search_redact
