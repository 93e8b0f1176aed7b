/*
 * Splits the replacement of a match into stretches that can change on their own, and sorts the
 * glyphs of the match into columns by where they stand, not by the order in which they are drawn.
 * `changed_stretches_by_place` compares old and new words, widens the changes that mix directions,
 * and turns each into a stretch, or takes the whole match as one if that fails. `PlacedMatch` then
 * makes the columns, and each stretch goes to the column that has its letters, with an obstacle
 * noted if they lie in several. `place_in_line` later measures the room of a single stretch.
 */
#include "edit/pdf-manip/text_edit/placed_stretches.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <ranges>
#include <set>
#include <unordered_map>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/text_edit/changed_words.h"
#include "edit/pdf-manip/text_edit/line_places.h"
#include "edit/pdf-manip/text_edit/occurrence.h"

namespace pdf_manip::text_edit {
namespace {

// One match with its words and places. It keeps references to the page and the match, which must
// outlive it. The order of its members matters, as the words are made from `read_`, and that from
// the page and the match.
class PlacedMatch {
 public:
  PlacedMatch(const PageText& page, const Occurrence& match)
      : page_(page),
        match_(match),
        text_(page.text(match.parts.front().source)),
        read_(read(page, match)),
        words_(words_of(read_.characters)),
        places_(page.scan(), page.glyphs_of(match.parts.front()).first),
        is_from_right_(page.is_line_from_right(match.parts)) {}

  const std::vector<Word>& words() const { return words_; }
  // Parted by line ends and by gaps wider than one between words, and before a word that must stay
  // where it is.
  std::vector<Column> columns(std::span<const Stretch> changed) const;
  // The first glyph stands for its column, as `columns` puts glyphs together only within a line.
  bool share_a_line(const Column& a, const Column& b) const {
    return std::abs(places_.rise_of(a.glyphs.front()) - places_.rise_of(b.glyphs.front())) <=
           kMaxRise * places_.em();
  }
  // Latin words and numbers within a line from the right change as a whole where a word from there
  // joins them, as that stands beyond their end. So do words from the right in a line from the
  // left.
  ChangedWords with_whole_run(ChangedWords change, std::span<const Word> new_words, size_t first,
                              size_t end) const;
  // Nothing if its words share glyphs with others, or stand in the place of these.
  std::optional<Stretch> stretch(const ChangedWords& change, std::span<const Word> new_words,
                                 std::u32string_view new_text) const;

 private:
  static constexpr double kMaxRise = 0.5;  // in em, within a line

  std::vector<uint32_t> glyphs_of(const Word& word) const;
  // Of all glyphs that stay, the one next to the changed letter on the side of the given word.
  // Latin words stand there in another order than they are read.
  std::optional<uint32_t> neighbour(const ChangedWords& change, size_t word, uint32_t letter) const;
  bool goes_on_beyond(const Word& word) const;

  const PageText& page_;
  const Occurrence& match_;
  const PageText::Text& text_;
  Reading read_;
  std::vector<Word> words_;
  LinePlaces places_;
  bool is_from_right_;
};

// Characters that were put in without a glyph are left out, so the result can be empty. A glyph
// that has several characters of the word is listed for each of them.
std::vector<uint32_t> PlacedMatch::glyphs_of(const Word& word) const {
  std::vector<uint32_t> glyphs;
  for (uint32_t i = word.start; i < word.end; ++i) {
    const uint32_t place = read_.places[i];
    if (place == Reading::kNowhere) continue;
    glyphs.push_back(page_.glyphs_of({place, place + 1, match_.parts.front().source}).first);
  }
  return glyphs;
}

std::optional<uint32_t> PlacedMatch::neighbour(const ChangedWords& change, size_t word,
                                               uint32_t letter) const {
  const std::vector<uint32_t> beside = glyphs_of(words_[word]);
  if (beside.empty()) return std::nullopt;
  const double place = places_.of(letter).start;
  // The word next to the change in reading order just tells the side. The glyph returned may be of
  // another word, if that stands nearer there.
  const bool is_on_right = places_.of(beside.front()).start > place;
  // From `place` on.
  const auto distance = [&](uint32_t glyph) {
    const auto [start, end] = places_.of(glyph);
    return is_on_right ? start - place : place - end;
  };
  // With the letter at 100 and staying glyphs at 60-90 and 20-50 on its left, the distances are 10
  // and 50, so the first is taken.
  std::optional<uint32_t> nearest;
  for (size_t i = 0; i < words_.size(); ++i) {
    if (words_[i].is_blank() || (i >= change.old_start && i < change.old_end)) continue;
    for (const uint32_t glyph : glyphs_of(words_[i])) {
      const bool is_there = (places_.of(glyph).start > place) == is_on_right;
      if (is_there && (!nearest || distance(glyph) < distance(*nearest))) nearest = glyph;
    }
  }
  return nearest;
}

// Whether a Latin word or a number at an end of the match goes on there, as "main" does in "main.c"
// and "Windows" in "Windows 7".
bool PlacedMatch::goes_on_beyond(const Word& word) const {
  const std::u32string_view line = text_.lines.readings[match_.reading].characters;
  const bool is_latin = std::ranges::any_of(word.text, support::is_left_to_right);
  const auto goes_on = [&](auto beyond) {
    const auto next = std::ranges::find_if_not(beyond, support::is_whitespace);
    if (next == beyond.end() || *next == 0 || *next >= kLineEnd) return false;
    // Without a blank between, anything but a right-to-left letter goes on with the word, such as
    // the point in "main.c". Across a blank, a Latin word must meet a Latin letter or a number; a
    // number alone does not go on there.
    if (next == beyond.begin()) return !support::is_right_to_left(*next);
    return is_latin && (support::is_left_to_right(*next) || support::is_numeric(*next));
  };
  // The start and end of the match are positions in the reading that the search used, so they must
  // be applied to the characters of that same reading.
  return std::ranges::none_of(word.text, support::is_right_to_left) &&
         ((word.start == 0 && goes_on(line.substr(0, match_.start) | std::views::reverse)) ||
          (word.end == read_.characters.size() && goes_on(line.substr(match_.end))));
}

std::vector<Column> PlacedMatch::columns(std::span<const Stretch> changed) const {
  constexpr double kWidestGap = 1;  // in em
  struct Placed {
    uint32_t glyph = 0;
    double start = 0;  // as the line is read
    double end = 0;
    double rise = 0;
  };
  const auto add_glyphs = [&](const std::vector<TextRange>& parts, std::set<uint32_t>& glyphs) {
    for (const TextRange part : parts) {
      const auto [first, last] = page_.glyphs_of(part);
      for (uint32_t i = first; i <= last; ++i) glyphs.insert(i);
    }
  };
  std::set<uint32_t> going;
  for (const Stretch& stretch : changed) add_glyphs(stretch.old_text.parts, going);
  std::set<uint32_t> own;
  add_glyphs(match_.parts, own);
  std::vector<Placed> glyphs;
  for (const uint32_t i : own) {
    const auto [left, right] = places_.of(i);
    const double rise = places_.rise_of(i);
    if (!std::isfinite(left + right + rise)) {
      // A place that is not finite becomes zero, as the sorting below needs values that can be
      // compared, which NaN can't.
      glyphs.push_back({i});
    } else if (is_from_right_) {
      // Negated and swapped, places rise in reading order from the right, too. A letter at 60-70
      // becomes -70 to -60, and the next one, at 50-60, follows as -60 to -50.
      glyphs.push_back({i, -right, -left, rise});
    } else {
      glyphs.push_back({i, left, right, rise});
    }
  }
  // Office programs draw words in parts, each of which starts with a blank below its first letter.
  const std::span shown(page_.scan().glyphs);
  const auto take_along = [&](uint32_t letter, uint32_t blank, Column& column) {
    // For the first glyph, the index before it wraps around to the largest number, which the check
    // of the size turns down. The insertion into `own` keeps a blank from being taken twice, or
    // from its column if it is part of the match. Blanks beside letters that are replaced stay
    // behind.
    if (blank < shown.size() && shown[blank].code->is_blank &&
        shown[blank].show == shown[letter].show && !going.contains(letter) &&
        own.insert(blank).second) {
      column.glyphs.push_back(blank);
    }
  };
  std::set<uint32_t> staying;
  for (const Word& word : words_) {
    if (!goes_on_beyond(word)) continue;
    for (const uint32_t glyph : glyphs_of(word)) {
      if (!going.contains(glyph)) staying.insert(glyph);
    }
  }

  std::vector<Column> columns;
  // Lines come out from the top down. Each takes in the glyphs at most half an em below its
  // highest one: with an em of 10, those at 50 and 46 share a line, and one at 44 starts the next.
  std::ranges::sort(glyphs, std::greater(), &Placed::rise);
  for (auto line = glyphs.begin(), next = line; line != glyphs.end(); line = next) {
    next = std::find_if(line, glyphs.end(), [&](const Placed& glyph) {
      return line->rise - glyph.rise > kMaxRise * places_.em();
    });
    // A blank below the last letter of a word follows that.
    std::ranges::sort(line, next, {}, [&](const Placed& placed) {
      // In a line from the right, a blank at 119-124 below a last letter at 120-123 would come
      // before it by its start, as -124 is less than -123. Its middle, -121.5, puts it after the
      // letter.
      const bool is_blank = page_.scan().glyphs[placed.glyph].code->is_blank;
      return is_blank ? std::midpoint(placed.start, placed.end) : placed.start;
    });
    // Makes the gap before the first glyph of a line infinite, so that a line starts a column. The
    // check for no columns yet sees to it that there is one even if the em is infinite, too.
    double reach = -std::numeric_limits<double>::infinity();
    bool stays = false;
    for (const Placed& placed : std::ranges::subrange(line, next)) {
      // A column starts at the first staying glyph after one that may move, so that "WIN" in "WIN
      // 9" keeps its place though the word before it is just 0.9 em away. The glyphs of the
      // staying word itself remain together.
      const bool follows_staying = std::exchange(stays, staying.contains(placed.glyph));
      if (columns.empty() || placed.start - reach > kWidestGap * places_.em() ||
          (stays && !follows_staying)) {
        columns.push_back({.is_placed = true, .is_from_right = is_from_right_});
      }
      columns.back().glyphs.push_back(placed.glyph);
      take_along(placed.glyph, placed.glyph - 1, columns.back());
      take_along(placed.glyph, placed.glyph + 1, columns.back());
      // A glyph can end before an earlier one that it overlaps, so the farthest end counts.
      reach = std::max(reach, placed.end);
    }
  }
  return columns;
}

// `first` and `end` bound the old words that the change may grow over, so that it doesn't run into
// its neighbours. Nothing is done unless the new words bring in one of the line's own direction
// where the old ones had none.
ChangedWords PlacedMatch::with_whole_run(ChangedWords change, std::span<const Word> new_words,
                                         size_t first, size_t end) const {
  const auto is_from_right = [](const Word& word) {
    return std::ranges::any_of(word.text, support::is_right_to_left);
  };
  const auto is_latin = [](const Word& word) {
    return std::ranges::any_of(word.text, support::is_left_to_right);
  };
  const auto is_along_line = [&](const Word& word) {
    return is_from_right_ ? is_from_right(word) : is_latin(word);
  };
  const auto is_against_line = [&](const Word& word) {
    if (!is_from_right_) return is_from_right(word);
    return is_latin(word) || std::ranges::any_of(word.text, support::is_numeric);
  };
  auto& [old_start, old_end, new_start, new_end] = change;
  if (std::ranges::none_of(new_words.subspan(new_start, new_end - new_start), is_along_line) ||
      std::ranges::any_of(std::span(words_).subspan(old_start, old_end - old_start),
                          is_along_line)) {
    return change;
  }
  // Numbers that stand apart are read from the right, too.
  const auto parts_run = [&](size_t blank) {
    return words_[blank].is_blank() && is_from_right_ &&
           (blank == 0 || !is_latin(words_[blank - 1]));
  };
  // Words outside a change are the same in both texts, so both starts move back by the same
  // number. In a line from the right with "ABC 5" after a Hebrew word, a change of old words 4 to
  // 5 into new ones 4 to 7, the last of them Hebrew, grows back to "ABC", as old words 2 to 5 and
  // new ones 2 to 7. Blanks are crossed, but are taken in only if a word beyond them is.
  for (size_t i = old_start; i > first && !is_along_line(words_[i - 1]) && !parts_run(i - 1);) {
    if (!is_against_line(words_[--i])) continue;
    new_start -= old_start - i;
    old_start = i;
  }
  for (size_t i = old_end; i < end && !is_along_line(words_[i]) && !parts_run(i); ++i) {
    if (!is_against_line(words_[i])) continue;
    new_end += i + 1 - old_end;
    old_end = i + 1;
  }
  return change;
}

// The change must have at least one old word, as its first and last ones give the range that is
// cut out of the match.
std::optional<Stretch> PlacedMatch::stretch(const ChangedWords& change,
                                            std::span<const Word> new_words,
                                            std::u32string_view new_text) const {
  const auto [first, end, new_first, new_end] = change;
  const uint32_t start = words_[first].start;
  const uint32_t after = words_[end - 1].end;
  auto old_text = part_of(page_, match_, read_, start, after);
  if (!old_text) return std::nullopt;
  Stretch stretch{.old_text = *std::move(old_text)};
  // Blanks can be drawn anywhere.
  std::vector<uint32_t> letters;
  // The first word with glyphs tells where the change stands. If it has just blanks, there is no
  // such place, and the caller replaces the whole match.
  for (size_t i = first; i < end && letters.empty(); ++i) {
    if (!words_[i].is_blank()) letters = glyphs_of(words_[i]);
  }
  if (letters.empty()) return std::nullopt;
  // A blank at an end of the change is the gap to the word that stays there. That word's nearest
  // glyph is noted, so that the new text can be measured up to it.
  if (first > 0 && words_[first].is_blank()) {
    stretch.glyph_before = neighbour(change, first - 1, letters.front());
  }
  if (end < words_.size() && words_[end - 1].is_blank()) {
    stretch.glyph_after = neighbour(change, end, letters.front());
  }
  // Without new words, the new text stays empty and the stretch is just removed.
  if (new_first < new_end) {
    const uint32_t new_start = new_words[new_first].start;
    stretch.new_text =
        support::to_utf8(new_text.substr(new_start, new_words[new_end - 1].end - new_start));
  }
  return stretch;
}

}  // namespace

// Without readings the page has no right-to-left letters in this text. A match in one part needs
// places only if its line is read from the right; one in several parts needs them in either case.
bool needs_places(const PageText& page, const Occurrence& match) {
  const TextRange part = match.parts.front();
  return !page.text(part.source).lines.readings.empty() &&
         !page.scan().is_mirrored(page.glyph_of(part.start, part.source)) &&
         (match.parts.size() > 1 || page.is_line_from_right(match.parts));
}

std::vector<Column> changed_stretches_by_place(const PageText& page, const Occurrence& match,
                                               std::string_view new_text, bool may_keep_words) {
  const std::u32string text = support::to_utf32(new_text);
  const std::vector<Word> new_words = words_of(text);
  const PlacedMatch old(page, match);
  std::vector<Stretch> stretches;
  if (may_keep_words && match.parts.size() > 1) {
    const std::vector<ChangedWords> changes = changed_words(old.words(), new_words);
    size_t done = 0;  // of the old words
    for (size_t i = 0; i < changes.size(); ++i) {
      // A change may grow up to the start of the next one, or to the end of the words if it is the
      // last.
      const size_t next = i + 1 < changes.size() ? changes[i + 1].old_start : old.words().size();
      const ChangedWords change = old.with_whole_run(changes[i], new_words, done, next);
      done = change.old_end;
      auto stretch = old.stretch(change, new_words, text);
      if (!stretch) {
        // One change that can't stand alone gives up those found before it, too, as the whole
        // match is then replaced at once.
        stretches.clear();
        break;
      }
      stretches.push_back(*std::move(stretch));
    }
  }
  if (stretches.empty()) stretches = {{.old_text = match, .new_text = std::string(new_text)}};

  std::vector<Column> columns = old.columns(stretches);
  // `columns` puts each glyph of the match into a column, so the lookups below find theirs. The
  // indices hold until columns are erased, which must therefore come last.
  std::unordered_map<uint32_t, size_t> column_of;  // by glyph
  for (size_t i = 0; i < columns.size(); ++i) {
    for (const uint32_t glyph : columns[i].glyphs) column_of.emplace(glyph, i);
  }
  // A blank between the letters can be drawn anywhere.
  const auto is_blank = [&](uint32_t glyph) { return page.scan().glyphs[glyph].code->is_blank; };
  for (Stretch& stretch : stretches) {
    std::optional<size_t> column;
    for (const TextRange part : stretch.old_text.parts) {
      const auto [first, last] = page.glyphs_of(part);
      for (uint32_t i = first; i <= last; ++i) {
        if (is_blank(i)) continue;
        // The first letter decides the column of the stretch. Letters in another one make it
        // unsupported: "12" at 120-140 and "34" at 50-70 are 5 em apart with an em of 10, so
        // changing both as one gives a wide gap.
        if (!column) column = column_of[i];
        if (column == column_of[i]) continue;
        stretch.obstacle = old.share_a_line(columns[*column], columns[column_of[i]])
                               ? Unsupported::WideGap
                               : Unsupported::LineBreak;
      }
    }
    const uint32_t first = page.glyphs_of(stretch.old_text.parts.front()).first;
    // A stretch of nothing but blanks has no column from the loop, and goes to that of its first
    // glyph.
    columns[column.value_or(column_of[first])].changed.push_back(std::move(stretch));
  }
  std::erase_if(columns, [&](const Column& column) {
    return column.changed.empty() && std::ranges::all_of(column.glyphs, is_blank);
  });
  return columns;
}

PlaceInLine place_in_line(const PageText& page, const Stretch& stretch) {
  const text_run::Scan& scan = page.scan();
  const auto [first, last] = page.glyphs_of(stretch.old_text.parts.front());
  const LinePlaces places(scan, first);
  const bool has_neighbour = stretch.glyph_before || stretch.glyph_after;
  // The span starts out inverted, so that the first glyph sets both ends, and it is still inverted
  // afterwards if no glyph was added.
  double start = std::numeric_limits<double>::infinity();
  double end = -start;
  const auto add = [&](uint32_t glyph) {
    const LinePlaces::Span span = places.of(glyph);
    start = std::min(start, span.start);
    end = std::max(end, span.end);
  };
  for (const TextRange part : stretch.old_text.parts) {
    const GlyphRange glyphs = page.glyphs_of(part);
    for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) {
      // A blank between letters or words can be drawn anywhere.
      const bool is_at_end = !has_neighbour && (i == glyphs.first || i == glyphs.last);
      // With no neighbour to measure up to, blanks at the ends of a part count as well, as they
      // are then part of the room that the old text takes.
      if (!scan.glyphs[i].code->is_blank || is_at_end) add(i);
    }
  }
  if (start > end) add(first);
  for (const auto neighbour : {stretch.glyph_before, stretch.glyph_after}) {
    if (!neighbour) continue;
    const LinePlaces::Span span = places.of(*neighbour);
    // Compares twice the middles. For old text at 60-90 and a neighbour at 100-130, 230 is more
    // than 150, so the neighbour is on the right and the room grows to its left edge, 100.
    if (span.start + span.end > start + end) {
      end = span.start;
    } else {
      start = span.end;
    }
  }
  // Points can be drawn before their letter, and at another height.
  uint32_t letter = first;
  while (letter < last && adds_to_letter(scan.glyphs[letter])) ++letter;
  const text_run::TextState& state = scan.show_of(scan.glyphs[letter]).state;
  // From the units of the line to em, and from there to the text space of the letter's own font
  // size. A rise that is not finite counts as none.
  const double rise = places.rise_of(letter) / places.em() * state.em();
  return {places.in_text_space_of(first, start), places.in_text_space_of(first, end),
          state.text_rise + (std::isfinite(rise) ? rise : 0)};
}

}  // namespace pdf_manip::text_edit
