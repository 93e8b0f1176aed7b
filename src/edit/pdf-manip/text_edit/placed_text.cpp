/*
 * Turns a page's glyphs and the text they spell into characters with boxes, from which lines can
 * be read. The constructor takes the glyphs in runs that share one place and splits their text
 * into characters from left to right. It then fills the arrays that go by the same index, and the
 * order matters: points are matched to letters while boxes still lie where the ink is, turned
 * lines are laid level after that, and parts come last because they compare x coordinates.
 */
#include "edit/pdf-manip/text_edit/placed_text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/scan/turned_lines.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Rect;
using text_run::Glyph;
using text_run::PositionedChar;
using text_run::Scan;
using text_run::Separation;

// Which letters of one glyph stand there from left to right.
std::vector<uint32_t> order_in_glyph(std::u32string_view letters) {
  std::vector<uint32_t> order(letters.size());
  std::iota(order.begin(), order.end(), 0);
  if (letters.size() == 1) return order;
  const std::string text = support::to_utf8(letters);
  if (support::has_right_to_left_letters(text)) {
    return support::places_as_seen(text, /*starts_on_right=*/false);
  }
  // Marks alone have no direction of their own.
  if (std::ranges::all_of(letters, support::is_point)) std::ranges::reverse(order);
  return order;
}

// Some fonts call "(" what closes Hebrew and Arabic text.
char32_t as_seen(const Scan& scan, const Glyph& glyph, char32_t c) {
  constexpr std::u32string_view kOtherPairs = U"<>«»‹›";
  const char32_t other = support::turned_bracket(c);
  const bool is_bracket =
      support::bracket_type(c) != support::Bracket::None || kOtherPairs.find(c) != kOtherPairs.npos;
  // A code that states more than this one character, such as a ligature, keeps it as stated.
  if (!is_bracket || glyph.code->text != support::to_utf8(c)) return c;
  // Only a font that clearly denies the shape turns the bracket; one that cannot tell leaves it.
  return scan.show_of(glyph).state.font->names_shape(*glyph.code).value_or(true) ? c : other;
}

// As high for every font as an ordinary cell, so that all letters of a line have one middle.
Rect box_of(const Scan& scan, const Glyph& glyph) {
  const text_run::TextState& state = scan.show_of(glyph).state;
  return scan.matrix_at(glyph).map_bounds(
      state.extent(state.width(*glyph.code), {.ascent = 0.9, .descent = -0.3}));
}

// By what stands in the text from one character to the next.
Separation separation_between(std::u32string_view text, uint32_t end, uint32_t next) {
  // At the first character `end` is 0, which also keeps text[next - 1] from reading before the
  // text. Afterwards `next` is at least `end`, so it is above 0.
  if (end == 0 || text[next - 1] == kLineEnd) return Separation::NewLine;
  if (end == next) return Separation::None;
  return text[next - 1] == kSeam ? Separation::Seam : Separation::Gap;
}

// By character, the letter that has it. Points are drawn before or after theirs.
std::vector<uint32_t> letters_of(const Scan& scan, std::span<const PositionedChar> characters) {
  constexpr double kNever = std::numeric_limits<double>::infinity();
  const uint32_t size = characters.size();
  const auto is_point = [&](uint32_t i) { return support::is_point(characters[i].ch); };
  std::vector<uint32_t> letters(size);
  // `size` stands for "no letter", on this side and for `after` alike.
  uint32_t before = size;  // the last letter, if there is one yet
  uint32_t after = 0;
  for (uint32_t i = 0; i < size; ++i) {
    letters[i] = i;
    if (!is_point(i)) {
      before = i;
      continue;
    }
    after = std::max(after, i);
    while (after < size && is_point(after)) ++after;
    // The ink shows where the point was really drawn; the box serves only a glyph without any.
    const Rect ink = scan.ink(scan.glyphs[characters[i].glyph]);
    const geometry::Point place = (ink.is_empty() ? characters[i].box : ink).center();
    const auto distance = [&](uint32_t letter) {
      if (letter == size) return kNever;
      // Measured in widths and heights of the letter. A box without width gives infinity or NaN,
      // and neither is less than kNever.
      const Rect& box = characters[letter].box;
      const geometry::Point way = box.center() - place;
      return std::abs(way.x) / box.width() + std::abs(way.y) / box.height();
    };
    const auto is_of_glyph = [&](uint32_t letter) {
      return letter < size && characters[letter].glyph == characters[i].glyph;
    };
    // A letter of the point's own glyph wins at any distance, the one after it first. Otherwise
    // the nearer one wins, and a tie goes to the one after.
    const bool is_before =
        !is_of_glyph(after) && (is_of_glyph(before) || distance(before) < distance(after));
    const uint32_t letter = is_before ? before : after;
    if (is_of_glyph(letter) || distance(letter) < kNever) letters[i] = letter;
  }
  return letters;
}

std::vector<double> starts_of_parts(const Scan& scan, std::span<const PositionedChar> characters) {
  constexpr double kWidestGap = 1;  // in em
  std::vector<double> starts(characters.size());
  const PositionedChar* letter = nullptr;  // the last one of the part
  for (size_t i = 0; i < characters.size(); ++i) {
    const PositionedChar& character = characters[i];
    const Glyph& glyph = scan.glyphs[character.glyph];
    const bool is_mark = adds_to_letter(glyph);
    const bool goes_on = letter && scan.glyphs[letter->glyph].show == glyph.show &&
                         (is_mark || (character.separation != Separation::Gap &&
                                      character.box.x0 >= letter->box.x0 &&
                                      gap_in_em(*letter, character) < kWidestGap));
    starts[i] = goes_on ? starts[i - 1] : character.box.x0;
    // Marks and blanks that go on a part are not measured from, so the next gap counts from the
    // last real letter.
    if (!goes_on || !(is_mark || support::is_whitespace(character.ch))) letter = &character;
  }
  return starts;
}

}  // namespace

PlacedText::PlacedText(const Scan& scan, std::u32string_view text, std::span<const Place> places) {
  characters.reserve(text.size());
  origins.reserve(text.size());
  uint32_t end = 0;  // of what is placed so far
  for (uint32_t first = 0, next = 0; first < places.size(); first = next) {
    do {
      ++next;
    } while (next < places.size() && places[next] == places[first]);
    // A letter that is composed with the last one of a ligature shares its place.
    const uint32_t start = std::max(places[first].start, end);
    // An empty place, or one whose text an earlier glyph has used up, gives no character.
    if (start >= places[first].end) continue;

    const Glyph& glyph = scan.glyphs[first];
    const std::u32string_view letters_of_glyph = text.substr(start, places[first].end - start);
    const double count = letters_of_glyph.size();
    // Each letter gets an equal share: a ligature of three letters and width 900 gives three of
    // 300.
    const text_run::Code share{.width = glyph.code->width / count};
    const double length = scan.show_of(glyph).state.width(share);
    Rect box = box_of(scan, glyph);
    for (uint32_t i = first + 1; i < next; ++i) box = box.unite(box_of(scan, scan.glyphs[i]));
    Separation separation = separation_between(text, end, start);
    double pen = glyph.pen;
    for (const uint32_t letter : order_in_glyph(letters_of_glyph)) {
      // Only a lone glyph is cut up. Where several glyphs share the text, each letter keeps their
      // united box.
      if (count > 1 && next == first + 1) box = box_of(scan, {&share, glyph.show, pen});
      pen += length;
      characters.push_back({.box = box,
                            .ch = as_seen(scan, glyph, letters_of_glyph[letter]),
                            .glyph = first,
                            .further_glyphs = next - first - 1,
                            .separation = std::exchange(separation, Separation::None)});
      origins.push_back(start + letter);
    }
    end = places[first].end;
  }
  // Has to come before the lines are laid level, as scan.ink() knows nothing of the new boxes.
  letters = letters_of(scan, characters);
  if (auto upright = with_turned_lines_upright(scan, characters)) characters = *std::move(upright);
  starts = starts_of_parts(scan, characters);
}

// A letter's points stand right beside it, so both walks end at the first character of another
// letter. Sorting by origin undoes the order from left to right.
std::vector<uint32_t> PlacedText::points_of(uint32_t letter) const {
  std::vector<uint32_t> points;
  for (uint32_t i = letter; i > 0 && letters[i - 1] == letter;) points.push_back(--i);
  for (uint32_t i = letter; ++i < letters.size() && letters[i] == letter;) points.push_back(i);
  std::ranges::sort(points, {}, [&](uint32_t point) { return origins[point]; });
  return points;
}

}  // namespace pdf_manip::text_edit
