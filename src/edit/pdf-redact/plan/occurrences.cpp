#include "edit/pdf-redact/plan/occurrences.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>
#include <unordered_set>

#include "base/support/printed_kinds.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-manip/scan/turned_lines.h"
#include "edit/pdf-redact/backwards.h"
#include "edit/pdf-redact/plan/area_index.h"
#include "edit/pdf-redact/plan/textless_glyphs.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::MarkedContent;
using search_redact::Match;
using search_redact::TextMatcher;
using tavorine_extract::text::Extractor;
using tavorine_extract::text::TextSource;
using Characters = std::span<const PositionedChar>;

// Around slanted text, a common box would take in its neighbours, and around words that stand far
// apart what lies between them.
bool share_a_box(const Rect& box, const Rect& cell) {
  constexpr double kMaxGap = 1.5;  // in sizes of the cell
  constexpr double kMaxGrowth = 1.5;
  const double reach = kMaxGap * std::max(cell.width(), cell.height());
  const Rect both = box.unite(cell);
  return box.inflated(reach, reach).overlaps(cell) &&
         (both.width() <= kMaxGrowth * cell.width() || both.height() <= kMaxGrowth * cell.height());
}

// Where a place goes when an interval that it lies in, or beside, changes its ends.
double moved(double place, double start, double end, double new_start, double new_end) {
  if (place <= start) return place + (new_start - start);
  if (place >= end) return place + (new_end - end);
  return std::lerp(new_start, new_end, (place - start) / (end - start));
}

// The character's box, without what reaches into other lines or the next letter. It can be a part
// of a glyph's cell, or hold several.
Rect box_in_line(const Scan& scan, const PositionedChar& character) {
  const auto& first = scan.glyphs[character.glyph];
  const auto& last = scan.glyphs[character.glyph + character.further_glyphs];
  const Rect from = scan.cell(first).unite(scan.cell(last));
  const Rect to = scan.cell_in_line(first).unite(scan.cell_in_line(last));
  const auto x = [&](double place) { return moved(place, from.x0, from.x1, to.x0, to.x1); };
  const auto y = [&](double place) { return moved(place, from.y0, from.y1, to.y0, to.y1); };
  const Rect& box = character.box;
  const Rect in_line = {x(box.x0), y(box.y0), x(box.x1), y(box.y1)};
  if (!character.is_before_blanks) return in_line;
  // Some fonts give the last letter of a line its end too, which takes half of the cell. A glyph
  // without an outline may lie over a letter that is drawn.
  const Rect ink = scan.ink(first);
  return in_line.unite(ink.is_empty() ? to : ink);
}

void add_match(const Scan& scan, Characters match, Occurrences& found) {
  bool is_new_line = true;
  for (const PositionedChar& character : match) {
    found.glyphs[character.glyph] = true;
    is_new_line |= character.separation == Separation::NewLine;
    // Many lines end in blanks that lie over the next column.
    if (support::is_whitespace(character.ch)) continue;
    const Rect cell = box_in_line(scan, character);
    // A spreadsheet clips a long text where the next cell starts, which is to stay.
    const auto seen = scan.seen_part(cell, scan.glyphs[character.glyph]);
    if (!seen || !is_paintable(*seen)) continue;
    if (std::exchange(is_new_line, false) || !share_a_box(found.boxes.back(), cell)) {
      found.boxes.push_back(*seen);
    }
    found.boxes.back() = found.boxes.back().unite(*seen);
  }
}

// Visits each sequence with an /ActualText that a letter of the match is in. An empty one may lie
// between two of them, such as the number of a line.
template <typename Visit>
void for_each_actual_text(const Scan& scan, Characters match, Visit visit) {
  std::optional<uint32_t> last_owner;
  for (const PositionedChar& character : match) {
    const auto owner = scan.actual_text_of(scan.show_of(scan.glyphs[character.glyph]));
    if (owner && owner != last_owner) visit(*owner);
    last_owner = owner;
  }
}

// `spelt` has those too that are backwards, as an /ActualText is in the order in which it is read.
// A match that the glyphs spell too makes no second one. An /ActualText that has a part in any
// other does not tell which of its glyphs that is, and takes them all along.
void add_by_actual_text(const TextMatcher& matcher, const Scan& scan, Characters characters,
                        std::span<const Match> spelt, Characters told, Occurrences& found) {
  std::unordered_map<uint32_t, size_t> spelt_in;
  Choice is_spelt(scan.glyphs.size());
  for (const Match& range : spelt) {
    if (range.start == range.end) continue;
    const Characters match = characters.subspan(range.start, range.end - range.start);
    for_each_actual_text(scan, match, [&](uint32_t owner) { ++spelt_in[owner]; });
    for (const PositionedChar& character : match) is_spelt[character.glyph] = true;
  }
  std::unordered_set<uint32_t> matched;
  const auto upright = with_turned_lines_upright(scan, told);
  for (const Match& range : matcher.find_among(upright ? *upright : told)) {
    if (range.start == range.end) continue;
    const Characters match = told.subspan(range.start, range.end - range.start);
    bool is_new = false;
    bool has_actual_text = false;
    for_each_actual_text(scan, match, [&](uint32_t owner) {
      has_actual_text = true;
      size_t& unmet = spelt_in[owner];
      if (unmet > 0) {
        --unmet;
      } else {
        matched.insert(owner);
        is_new = true;
      }
    });
    // It may be the plain part of a match that has an /ActualText elsewhere, or have one word in
    // common with a spelt one that goes on in a copy.
    const auto is_found = [&](const PositionedChar& character) {
      return found.glyphs[character.glyph] || is_spelt[character.glyph];
    };
    is_new |= !has_actual_text && !std::ranges::all_of(match, is_found);
    if (!is_new) continue;
    // One that only tells a vowel point makes no second match of the letters around it.
    const auto is_told = [&](const PositionedChar& character) {
      const auto owner = scan.actual_text_of(scan.show_of(scan.glyphs[character.glyph]));
      return !support::is_point(character.ch) && owner && matched.contains(*owner);
    };
    found.count += !range.is_further_part &&
                   (std::ranges::any_of(match, is_told) || std::ranges::none_of(match, is_found));
    add_match(scan, match, found);
  }
  if (matched.empty()) return;
  for (size_t i = 0; i < scan.glyphs.size(); ++i) {
    const auto owner = scan.actual_text_of(scan.show_of(scan.glyphs[i]));
    if (owner && matched.contains(*owner)) found.glyphs[i] = true;
  }
}

// The characters with each bracket as it is seen, where a text that is drawn from the left has a
// font that names them by their meaning. Nothing if there is none.
std::optional<std::vector<PositionedChar>> with_seen_brackets(const Scan& scan,
                                                              Characters characters) {
  if (std::ranges::none_of(characters, support::is_right_to_left, &PositionedChar::ch)) return {};
  std::vector<PositionedChar> seen(characters.begin(), characters.end());
  bool has_any = false;
  for (size_t i = 0; i < seen.size(); ++i) {
    const char32_t c = characters[i].ch;
    const char32_t turned = support::turned_bracket(c);
    const bool closes = turned < c;
    const size_t inner = closes ? i + 1 : i - 1;  // what it would enclose
    if (turned == c || inner >= seen.size()) continue;
    const auto& glyph = scan.glyphs[characters[i].glyph];
    const auto& show = scan.show_of(glyph);
    const auto& state = show.state;
    const geometry::Point ahead =
        geometry::Point{show.matrix.a, show.matrix.b} * (state.font_size * state.scaling());
    const geometry::Point step = characters[inner].box.center() - characters[i].box.center();
    const bool is_drawn_from_left = dot(step, ahead) * (closes ? 1 : -1) > 0;
    if (!is_drawn_from_left || state.font->names_shape(*glyph.code).value_or(true)) continue;
    seen[i].ch = turned;
    has_any = true;
  }
  return has_any ? std::optional(std::move(seen)) : std::nullopt;
}

// Whether the page shows a digit right before or after the match. Other signs may state one.
bool adjoins_shown_digit(const Scan& scan, Characters characters, const Match& match) {
  const auto shows_digit = [&](const PositionedChar& character) {
    std::string_view shown = scan.glyphs[character.glyph].code->text;
    return !shown.empty() && support::is_numeric(support::pop_code_point(shown));
  };
  const auto goes_on_at = [&](size_t i) {
    return i > 0 && i < characters.size() && characters[i].separation == Separation::None &&
           shows_digit(characters[i - 1]) && shows_digit(characters[i]);
  };
  return goes_on_at(match.start) || goes_on_at(match.end);
}

// What is found only where the same glyphs have other texts.
Result<> add_by_other_texts(const TextMatcher& matcher, const Scan& scan, Characters characters,
                            bool with_parts_of_numbers, Occurrences& found) {
  const auto upright = with_turned_lines_upright(scan, characters);
  const Characters sought = upright ? *upright : characters;
  search_redact::BackwardMatches backwards(scan, sought, upright.has_value(),
                                           matcher.letters_to_judge());
  std::vector<Match> matches = matcher.find_among(sought, &backwards);
  std::erase_if(matches, [&](const Match& match) {
    if (match.is_part_of_number && !with_parts_of_numbers &&
        adjoins_shown_digit(scan, characters, match)) {
      return true;
    }
    const Characters letters = characters.subspan(match.start, match.end - match.start);
    return std::ranges::all_of(
        letters, [&](const PositionedChar& letter) { return found.glyphs[letter.glyph]; });
  });
  found.count += std::ranges::count(matches, false, &Match::is_further_part);
  return visit_whole_matches(scan, characters, matches,
                             [&](Characters match) { add_match(scan, match, found); });
}

// The vowel points of the letters found, which the search text may lack. Each belongs to the
// nearest letter, be it drawn before or after that, and even if it reaches over a blank. What its
// font calls its place may lie beside what it draws.
void add_vowel_points(const Scan& scan, Choice& found) {
  constexpr double kFarthest = 0.25;  // in heights of a cell
  constexpr uint64_t kWorkPerGlyph = 20;
  support::spend_work(kWorkPerGlyph * scan.glyphs.size());
  const auto is_point = [&](size_t i) {
    const std::string& text = scan.glyphs[i].code->text;
    return !text.empty() && std::ranges::all_of(support::to_utf32(text), support::is_vowel_point);
  };
  std::vector<size_t> points;
  for (size_t i = 0; i < scan.glyphs.size(); ++i) {
    if (!found[i] && is_point(i)) points.push_back(i);
  }
  if (points.empty()) return;
  std::vector<size_t> letters;
  std::vector<Rect> cells;  // of the letters
  for (size_t i = 0; i < scan.glyphs.size(); ++i) {
    if (scan.glyphs[i].code->is_blank || is_point(i)) continue;
    letters.push_back(i);
    cells.push_back(scan.cell_in_line(scan.glyphs[i]));
  }
  const AreaIndex index(cells);
  for (const size_t i : points) {
    const Rect cell = scan.cell_in_line(scan.glyphs[i]);
    const Rect ink = scan.ink(scan.glyphs[i]);
    geometry::Point place = cell.center();
    if (!ink.is_empty()) {
      const bool is_upright = cell.width() < cell.height();
      place = is_upright ? geometry::Point{ink.center().x, place.y}
                         : geometry::Point{place.x, ink.center().y};
    }
    const double reach = kFarthest * std::max(cell.width(), cell.height());
    double nearest = std::numeric_limits<double>::infinity();
    // Where text is heaped up, each point would visit all letters.
    constexpr int kMostLetters = 256;
    int visited = 0;
    index.visit_touching(Rect::spanning(place, place).inflated(reach, reach), [&](size_t k) {
      const Rect& letter = cells[k];
      const double distance = std::max({0.0, letter.x0 - place.x, place.x - letter.x1}) +
                              std::max({0.0, letter.y0 - place.y, place.y - letter.y1});
      if (distance < nearest) found[i] = found[letters[k]];
      nearest = std::min(nearest, distance);
      return ++visited == kMostLetters;
    });
  }
}

}  // namespace

bool is_paintable(const Rect& box) { return Rect{-1e37, -1e37, 1e37, 1e37}.contains(box); }

Result<Occurrences> find_occurrences(const TextMatcher& matcher, Extractor& extractor,
                                     const Page& page, const Scan& scan) {
  Occurrences found{.glyphs = Choice(scan.glyphs.size())};
  TRY_ASSIGN(const auto characters, extractor.characters(page, scan));
  // Only the search goes by other places than those on the page.
  const auto upright = with_turned_lines_upright(scan, characters);
  const Characters sought = upright ? *upright : characters;
  search_redact::BackwardMatches backwards(scan, sought, upright.has_value(),
                                           matcher.letters_to_judge());
  const std::vector<Match> matches = matcher.find_among(sought, &backwards);
  found.count = std::ranges::count(matches, false, &Match::is_further_part);
  found.are_parts_of_numbers =
      !matches.empty() && std::ranges::all_of(matches, &Match::is_part_of_number);
  TRY(visit_whole_matches(scan, characters, matches,
                          [&](Characters match) { add_match(scan, match, found); }));
  const auto has_text = [](const MarkedContent& marked) {
    return marked.with_actual_text.has_value();
  };
  if (std::ranges::any_of(scan.marked_content, has_text)) {
    TRY_ASSIGN(const auto told, extractor.characters(page, scan, TextSource::ActualText));
    const std::vector<Match> spelt = backwards.has_any() ? matcher.find_among(sought) : matches;
    add_by_actual_text(matcher, scan, characters, spelt, told, found);
  }
  if (matcher.has_turnable_brackets()) {
    const auto seen = with_seen_brackets(scan, characters);
    if (seen) TRY(add_by_other_texts(matcher, scan, *seen, /*with_parts_of_numbers=*/true, found));
  }
  found.has_misnomers = std::ranges::any_of(
      scan.glyphs, [](const auto& glyph) { return glyph.code->misnomer.has_value(); });
  if (found.has_misnomers && matcher.seeks_misnomers()) {
    // Whoever copies a search text from another reader has it with the misnomers.
    TRY_ASSIGN(const auto misnamed, extractor.characters(page, scan, TextSource::Misnomers));
    TRY(add_by_other_texts(matcher, scan, misnamed, /*with_parts_of_numbers=*/false, found));
  }
  if (std::ranges::count(found.glyphs, true) > 0) add_vowel_points(scan, found.glyphs);
  return found;
}

}  // namespace pdf_redact
