/*
 * Converts between positions in a reading, which is the order in which a search sees characters,
 * and places in the page's text, which is the order of drawing. The central step is occurrence_at:
 * it splits a range of a reading into parts of the text, each of which can be replaced as a whole.
 * Both locate, which starts from a token, and part_of, which narrows a match, work out a range and
 * hand it to occurrence_at, so the same rules apply to them. In the other direction, read gives
 * the characters of an occurrence with their places. Text without readings skips the conversion,
 * and its positions are its places.
 */
#include "edit/pdf-manip/text_edit/occurrence.h"

#include <algorithm>
#include <numeric>
#include <ranges>
#include <span>

#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-manip/text_edit/match.h"
#include "edit/pdf-manip/text_edit/typefaces.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::TextSource;

// Sorting these by place keeps the reading position at hand, from which the direction of a part is
// told.
struct ShownCharacter {
  uint32_t place = 0;     // in the text
  uint32_t position = 0;  // in the reading
};

// In the order of the text. Other blanks may lie over those between the words, so only those at the
// ends count.
std::vector<ShownCharacter> shown_characters(const Reading& reading, uint32_t start, uint32_t end) {
  const auto is_blank = [&](uint32_t i) { return support::is_whitespace(reading.characters[i]); };
  uint32_t first_letter = start;
  while (first_letter < end && is_blank(first_letter)) ++first_letter;
  uint32_t after_letters = end;
  while (after_letters > first_letter && is_blank(after_letters - 1)) --after_letters;
  std::vector<ShownCharacter> shown;
  for (uint32_t i = start; i < end; ++i) {
    // In " ab cd " the blank at 3 is dropped, and those at 0 and 6 are kept. If there are only
    // blanks, both bounds meet at the end and all of them are kept.
    const bool is_between_words = i > first_letter && i < after_letters && is_blank(i);
    if (reading.places[i] != Reading::kNowhere && !is_between_words) {
      shown.push_back({reading.places[i], i});
    }
  }
  std::ranges::sort(shown, {}, &ShownCharacter::place);
  return shown;
}

// Whether a bracket is read as the other one of its pair, as it has its text on the other side.
bool is_turned(char32_t drawn, char32_t read) {
  return drawn != read && support::turned_bracket(drawn) == read;
}

// A range that is seen from left to right, as it is read. `before` is the letter on its right.
Reading as_read(const Reading& seen, std::string_view before) {
  std::string line;
  std::vector<uint32_t> places;
  for (size_t i = 0; i < seen.characters.size(); ++i) {
    const char32_t c = seen.characters[i];
    // Skipped in both lists, so that index i in `places` stays the i-th character of the line.
    if (c == kSeam || c == 0) continue;
    support::append_utf8(line, c == kLineEnd ? U' ' : c);
    places.push_back(seen.places[i]);
  }
  // Parted, as "+" can join a word to the next one.
  line.append(" ").append(before);
  const std::u32string letters =
      support::to_utf32(support::visual_to_logical(line, /*starts_on_right=*/true));
  // Runs on the same line as the conversion above, so that letters[i] and order[i] speak of the
  // same character.
  const std::vector<uint32_t> order = support::places_as_read(line, /*starts_on_right=*/true);
  Reading read{.form = Reading::Form::AsSeen};
  for (size_t i = 0; i < order.size(); ++i) {
    // Larger indexes belong to the blank and the letter added for context. With three characters
    // in the range, indexes from 3 on are left out.
    if (order[i] < places.size()) read.add(letters[i], places[order[i]]);
  }
  return read;
}

}  // namespace

// Without readings, start and end are places in the text; otherwise they are positions in the
// given reading, which must exist. Gives nothing if no character in the range is shown.
std::optional<Occurrence> occurrence_at(const PageText& page, TextSource source, uint8_t reading,
                                        uint32_t start, uint32_t end) {
  const PageText::Text& text = page.text(source);
  if (text.lines.readings.empty()) {
    // A gap at either end has no glyph to replace.
    const GlyphRange glyphs = page.glyphs_of({start, end, source});
    if (glyphs.first > glyphs.last) return std::nullopt;
    // Trims blank ends but keeps a cut inside a glyph: if the range starts at 3 and the first
    // glyph at 5, the part starts at 5; if it starts at 6 within that glyph, it stays at 6.
    return Occurrence{{{std::max(start, text.places[glyphs.first].start),
                        std::min(end, text.places[glyphs.last].end), source}}};
  }

  const Reading& read = text.lines.readings[reading];
  const bool is_seen = read.form == Reading::Form::AsSeen;
  const std::span places = std::span(read.places).subspan(start, end - start);
  const auto is_from_right = [&](uint32_t place) {
    return place != Reading::kNowhere && text.lines.are_from_right[place];
  };
  // Lines from the left are as those of other pages.
  const bool is_from_left = std::ranges::none_of(places, is_from_right);
  if (is_seen && is_from_left) return std::nullopt;
  // Reading and drawing order agree here, so one part will do, from the first shown place to the
  // last. Places nowhere, 7, 8, 9, nowhere give the part from 7 up to 10.
  if (read.form == Reading::Form::AsDrawn && is_from_left) {
    const auto is_shown = [](uint32_t place) { return place != Reading::kNowhere; };
    const auto first = std::ranges::find_if(places, is_shown);
    if (first == places.end()) return std::nullopt;
    const uint32_t last = *std::ranges::find_if(places | std::views::reverse, is_shown);
    return Occurrence{{{*first, last + 1, source}}, start, end, reading};
  }
  const std::u32string_view characters = text.characters;
  const bool may_mix_fonts =
      !needs_one_font(std::u32string_view(read.characters).substr(start, end - start));
  // Whether the character at `next` can join the part that ends with `place`. Anything but blanks
  // and seams between them, a change of style or a wide gap starts a new part, since a replacement
  // would otherwise swallow or move what lies there.
  const auto goes_on = [&](uint32_t place, uint32_t next) {
    const auto between = characters.substr(place + 1, next - place - 1);
    const GlyphRange glyphs{page.glyphs_of({place, place + 1, source}).last,
                            page.glyphs_of({next, next + 1, source}).first};
    if (glyphs.last <= glyphs.first) return true;  // they have one text
    return std::ranges::all_of(
               between, [](char32_t c) { return c == kSeam || support::is_whitespace(c); }) &&
           has_one_style(page, glyphs, may_mix_fonts) && !has_wide_gap(page.scan(), glyphs);
  };
  std::vector<std::pair<uint32_t, TextRange>> parts;  // by their first positions
  uint32_t last_position = 0;
  for (const auto& [place, position] : shown_characters(read, start, end)) {
    if (parts.empty() || !goes_on(parts.back().second.end - 1, place)) {
      // The range starts out empty; its end is set below, for this character and for those that
      // follow.
      parts.push_back({position, {place, place, source, is_seen}});
    } else if (position < last_position) {
      // Places ascend here, so a falling position means that the part is drawn against its
      // reading. Places 4, 5, 6 read at positions 2, 1, 0 make a visual part, unless the reading
      // is itself in the order seen.
      parts.back().second.is_visual = !is_seen;
    }
    auto& [first, part] = parts.back();
    // A bracket alone has no neighbour to show its direction, but one drawn as "(" and read as ")"
    // does.
    part.is_visual |= is_turned(characters[place], read.characters[position]);
    part.end = place + 1;
    // In a part drawn backwards the smallest position comes last, so it is sought over all
    // characters. The sort below then puts the parts in reading order.
    first = std::min(first, position);
    last_position = position;
  }
  if (parts.empty()) return std::nullopt;
  std::ranges::sort(parts);
  Occurrence found{.start = start, .end = end, .reading = reading};
  for (const auto& [first, part] : parts) found.parts.push_back(part);
  return found;
}

std::optional<Occurrence> locate(const PageText& page, const token::MatchToken& token) {
  const PageText::Text& text = page.text(token.source);
  std::vector<TextRange> parts;
  for (const token::MatchToken::Part& part : token.parts) {
    // The numbers come from the token, so they are checked before they serve as indexes.
    if (part.first_glyph > part.last_glyph || part.last_glyph >= text.places.size()) return {};
    const Place first = text.places[part.first_glyph];
    const Place last = text.places[part.last_glyph];
    // Head and tail count characters cut from the first and last glyph, and must leave some of it.
    // For a glyph that stands for "ffi", a head of 1 leaves "fi", and a head of 3 is refused.
    if (part.head >= first.end - first.start || part.tail >= last.end - last.start) return {};
    parts.push_back({first.start + part.head, last.end - part.tail, token.source});
    // Within a single glyph, head and tail can each pass and still use it up: of three characters,
    // 2 and 1 leave none.
    if (parts.back().start >= parts.back().end) return {};
  }
  std::optional<Occurrence> found;
  if (text.lines.readings.empty()) {
    if (parts.size() != 1 || token.reading != 0) return {};
    found = occurrence_at(page, token.source, 0, parts[0].start, parts[0].end);
  } else if (token.reading < text.lines.readings.size()) {
    const std::vector<uint32_t>& places = text.lines.readings[token.reading].places;
    support::spend_work(places.size() + text.characters.size());
    std::vector<bool> is_in_part(text.characters.size());
    for (const TextRange part : parts) {
      std::fill(is_in_part.begin() + part.start, is_in_part.begin() + part.end, true);
    }
    const auto is_found = [&](uint32_t place) {
      return place != Reading::kNowhere && is_in_part[place];
    };
    const auto start = std::ranges::find_if(places, is_found);
    // The range runs from the first to the last position that falls in some part. If none does,
    // start is the end of the list and end its beginning, which the next check catches.
    const auto end = std::find_if(places.rbegin(), places.rend(), is_found).base();
    if (start >= end) return {};
    found = occurrence_at(page, token.source, token.reading, start - places.begin(),
                          end - places.begin());
  }
  const auto are_same = [](TextRange a, TextRange b) {
    return a.start == b.start && a.end == b.end;
  };
  // The parts must come out the same and in the same order; a token that does not fit the page's
  // text gives nothing, rather than a nearby range.
  return found && std::ranges::equal(found->parts, parts, are_same) ? found : std::nullopt;
}

// The occurrence must have a part, as the first one tells the source.
Reading read(const PageText& page, const Occurrence& found) {
  const TextRange first = found.parts.front();
  const PageText::Text& text = page.text(first.source);
  if (text.lines.readings.empty()) {
    Reading read{.characters = text.characters.substr(first.start, first.end - first.start)};
    read.places.resize(read.characters.size());
    // Places simply count up: a part from 5 to 8 gives 5, 6, 7.
    std::iota(read.places.begin(), read.places.end(), first.start);
    return read;
  }
  const uint32_t length = found.end - found.start;
  const Reading& reading = text.lines.readings[found.reading];
  const auto places = reading.places.begin() + found.start;
  Reading read{
      reading.form, reading.characters.substr(found.start, length), {places, places + length}};
  return reading.form == Reading::Form::AsSeen ? as_read(read, page.letter_before(first)) : read;
}

// Here start and end index `as_read`, the result of read for this match, not the page's reading.
std::optional<Occurrence> part_of(const PageText& page, const Occurrence& match,
                                  const Reading& as_read, uint32_t start, uint32_t end) {
  const TextSource source = match.parts.front().source;
  if (as_read.form != Reading::Form::AsSeen) {
    return occurrence_at(page, source, match.reading, match.start + start, match.start + end);
  }
  // Reordering has broken the link between the two sets of positions, so the letters are found
  // again by their places.
  std::vector<uint32_t> places(as_read.places.begin() + start, as_read.places.begin() + end);
  std::ranges::sort(places);
  const Reading& seen = page.text(source).lines.readings[match.reading];
  const auto is_part = [&](uint32_t i) {
    return seen.places[i] != Reading::kNowhere &&
           std::ranges::binary_search(places, seen.places[i]);
  };
  uint32_t first = match.start;
  while (first < match.end && !is_part(first)) ++first;
  uint32_t last = match.end;
  while (last > first && !is_part(last - 1)) --last;
  for (uint32_t i = first; i < last; ++i) {
    // A stretch in the order read can be scattered in the order seen. If letters 1 and 3 are
    // wanted but 2 between them is not, no single range covers them.
    if (seen.places[i] != Reading::kNowhere && !is_part(i)) return std::nullopt;
  }
  return occurrence_at(page, source, match.reading, first, last);
}

std::string to_text(std::u32string_view characters) {
  std::u32string text(characters);
  std::ranges::replace(text, kLineEnd, U'\n');
  // Dropping these can make the text shorter than the characters, so offsets in it are not
  // positions in the reading.
  std::erase_if(text, [](char32_t c) { return c == kSeam || c == 0; });
  return support::to_utf8(text);
}

}  // namespace pdf_manip::text_edit
