/*
 * Narrows a replacement down to the words that differ between a match and its new text. Both are
 * split into words and compared, and the match is cut into columns at its breaks, which are line
 * ends and wide gaps. Each change becomes a stretch in the column where its glyphs begin. If the
 * words cannot change one by one, the whole match is a single stretch in a single column instead.
 */
#include "edit/pdf-manip/text_edit/stretches.h"

#include <algorithm>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/text_edit/changed_words.h"

namespace pdf_manip::text_edit {
namespace {

std::u32string_view characters_of(const PageText& page, TextRange range) {
  return std::u32string_view(page.text(range.source).characters)
      .substr(range.start, range.end - range.start);
}

// Whether the range has right-to-left letters, or belongs to a line that is read from the right.
bool is_from_right(const PageText& page, TextRange range) {
  const std::u32string_view characters = characters_of(page, range);
  // The first test spares the others where the text has no right-to-left letters. The last one
  // compares the places of the first and last glyph, which is done only within one line, hence the
  // search for a line end.
  return page.text(range.source).has_right_to_left_letters &&
         (range.is_visual || page.is_line_from_right(range) ||
          std::ranges::any_of(characters, support::is_right_to_left) ||
          (characters.find(kLineEnd) == characters.npos &&
           page.step(page.glyph_of(range.start, range.source),
                     page.glyph_of(range.end - 1, range.source)) < 0));
}

// With the glyphs from `first` on, and before `end`.
Column column_of(uint32_t first, uint32_t end) {
  Column column;
  for (uint32_t i = first; i < end; ++i) column.glyphs.push_back(i);
  return column;
}

// The words of a match, and what lies between them.
class MatchWords {
 public:
  MatchWords(const PageText& page, TextRange match)
      : page_(page), match_(match), words_(words_of(characters_of(page, match), match.start)) {
    for (const Word& word : words_) breaks_.push_back(break_at(word));
  }

  const std::vector<Word>& words() const { return words_; }

  // Whether one can change without the others. A figure in another cell of a table, or in another
  // line, is no part of what people read as one text; a label has letters.
  bool can_change_alone() const {
    // A line end needs a letter anywhere in the match, a wide gap one at its very start: `12 a`
    // passes if a line end parts it, but not if a wide gap does, while `a 12` passes with either.
    return !is_from_right(page_, match_) &&
           std::ranges::none_of(words_, [&](const Word& word) { return is_bound_to_last(word); }) &&
           (!has_break(Unsupported::WideGap) || support::is_alphabetic(words_.front().text[0])) &&
           (!has_break(Unsupported::LineBreak) ||
            std::ranges::any_of(characters_of(page_, match_), support::is_alphabetic));
  }

  // The glyphs of a break belong to no column. If characters and glyphs go one to one and the
  // blank in `ab cd` is a wide gap, the columns have glyphs 0 to 1 and 3 to 4.
  std::vector<Column> columns() const {
    const GlyphRange glyphs = page_.glyphs_of(match_);
    uint32_t first = glyphs.first;
    std::vector<Column> columns;
    for (size_t i = 0; i < words_.size(); ++i) {
      if (!breaks_[i]) continue;
      const auto [start, end] = place_of_break(words_[i]);
      const uint32_t last = page_.glyphs_of({match_.start, start, match_.source}).last;
      columns.push_back(column_of(first, last + 1));
      first = page_.glyphs_of({end, match_.end, match_.source}).first;
    }
    columns.push_back(column_of(first, glyphs.last + 1));
    return columns;
  }

  // What takes the place of some of them.
  Stretch stretch(const ChangedWords& change, std::span<const Word> new_words,
                  std::u32string_view new_text) const;

 private:
  GlyphRange glyphs_of(const Word& word) const {
    return page_.glyphs_of({word.start, word.end, match_.source});
  }
  // Whether one glyph, or one /ActualText, stands for the word and what comes before it.
  bool is_bound_to_last(const Word& word) const;
  TextRange without_gaps(TextRange range) const;
  bool has_break(Unsupported kind) const { return std::ranges::count(breaks_, kind) > 0; }
  // What a blank is if it parts more than words. A word can go on in the next line, too.
  std::optional<Unsupported> break_at(const Word& word) const;
  // A word that goes on in the next line is parted at the line end alone: if it starts at 10 and
  // has its line end at index 4, the break is 14 to 15.
  Place place_of_break(const Word& word) const {
    const size_t line_end =
        characters_of(page_, {word.start, word.end, match_.source}).find(kLineEnd);
    if (word.is_blank() || line_end == std::u32string_view::npos) return {word.start, word.end};
    const uint32_t start = word.start + line_end;
    return {start, start + 1};
  }

  const PageText& page_;
  TextRange match_;
  std::vector<Word> words_;
  std::vector<std::optional<Unsupported>> breaks_;  // by word
};

bool MatchWords::is_bound_to_last(const Word& word) const {
  if (word.start == match_.start) return false;
  const text_run::Scan& scan = page_.scan();
  const uint32_t first = glyphs_of(word).first;
  const auto owner_of = [&](uint32_t i) {
    return scan.actual_text_of(scan.show_of(scan.glyphs[i]));
  };
  return page_.text(match_.source).places[first].start < word.start ||
         (owner_of(first) && owner_of(first) == owner_of(first - 1));
}

std::optional<Unsupported> MatchWords::break_at(const Word& word) const {
  if (word.is_blank() && (word.start == match_.start || word.end == match_.end)) return {};
  const TextRange own{word.start, word.end, match_.source};
  if (characters_of(page_, own).find(kLineEnd) != std::u32string_view::npos) {
    return Unsupported::LineBreak;
  }
  if (!word.is_blank()) return {};
  // The blank is not at an end of the match, so there is a character on either side: a blank at 5
  // to 6 is measured within 4 to 7.
  const GlyphRange around = page_.glyphs_of({word.start - 1, word.end + 1, match_.source});
  return has_wide_gap(page_.scan(), around) ? std::optional(Unsupported::WideGap) : std::nullopt;
}

Stretch MatchWords::stretch(const ChangedWords& change, std::span<const Word> new_words,
                            std::u32string_view new_text) const {
  auto [first, end, new_first, new_end] = change;
  const bool is_deletion = new_first == new_end;
  // A deletion leaves a line end or a wide gap if the text may have a blank there.
  const auto may_have_blank_beside = [&](size_t neighbour) {
    // For the first word, `first - 1` wraps to the largest size_t, so the edge of the match counts
    // as a blank here.
    return neighbour >= words_.size() || words_[neighbour].is_blank();
  };
  const auto is_break = [&](size_t i) {
    return end - first > 1 && breaks_[i] && words_[i].is_blank();
  };
  // Deleting the line end and `foo` at the end of a match takes only `foo`, and the line end
  // stays.
  if (is_deletion && is_break(first) && may_have_blank_beside(end)) {
    ++first;
  } else if (is_deletion && is_break(end - 1) && may_have_blank_beside(first - 1)) {
    --end;
  }

  // A change must have at least one old word, even if it only adds text, as `front` and `back` are
  // read below.
  const std::span old_part = std::span(words_).subspan(first, end - first);
  const std::span new_part = new_words.subspan(new_first, new_end - new_first);
  const TextRange old_text = without_gaps({old_part.front().start, old_part.back().end});
  Stretch stretch{.old_text = {{old_text}}};
  const auto [first_glyph, last_glyph] = page_.glyphs_of(old_text);
  if (first > 0 && old_part.front().is_blank()) stretch.glyph_before = first_glyph - 1;
  if (end < words_.size() && old_part.back().is_blank()) stretch.glyph_after = last_glyph + 1;
  // This runs after the narrowing above, so that a break which stays is no obstacle.
  for (size_t i = first; i < end && !stretch.obstacle; ++i) stretch.obstacle = breaks_[i];
  if (is_deletion) return stretch;

  stretch.new_text = support::to_utf8(
      new_text.substr(new_part.front().start, new_part.back().end - new_part.front().start));
  // A further word beside a wide gap may belong on its other side.
  const auto is_wide_gap = [&](size_t i) {
    return i < words_.size() && breaks_[i] == Unsupported::WideGap;
  };
  // More blanks than before mean a further word. If `5` after a wide gap becomes `net 5`, the
  // blanks go from 0 to 1 and the word at the gap changes, so this is an obstacle; `5 net` keeps
  // `5` at the gap and passes, unless another wide gap follows it.
  if (std::ranges::count_if(new_part, &Word::is_blank) >
          std::ranges::count_if(old_part, &Word::is_blank) &&
      ((is_wide_gap(first - 1) && new_part.front().text != old_part.front().text) ||
       (is_wide_gap(end) && new_part.back().text != old_part.back().text))) {
    stretch.obstacle = Unsupported::WideGap;
  }
  return stretch;
}

// Cuts off characters at the ends that have no glyph, but never widens the range: 5 to 9 with
// glyph places from 6 to 8 gives 6 to 8, while a first glyph that starts at 4 leaves the 5.
TextRange MatchWords::without_gaps(TextRange range) const {
  range.source = match_.source;
  const std::vector<Place>& places = page_.text(match_.source).places;
  const GlyphRange glyphs = page_.glyphs_of(range);
  range.start = std::max(range.start, places[glyphs.first].start);
  range.end = std::min(range.end, places[glyphs.last].end);
  return range;
}

}  // namespace

std::vector<Column> whole_match(const PageText& page, const Occurrence& match,
                                std::string_view new_text) {
  const GlyphRange glyphs = page.glyphs_of(match.parts.front());
  Column column = column_of(glyphs.first, glyphs.last + 1);
  column.changed = {{.old_text = match, .new_text = std::string(new_text)}};
  return {std::move(column)};
}

std::vector<Column> changed_stretches(const PageText& page, const Occurrence& match,
                                      std::string_view new_text) {
  const std::u32string text = support::to_utf32(new_text);
  const std::vector<Word> new_words = words_of(text);
  const MatchWords old(page, match.parts.front());
  const std::vector<ChangedWords> changes = changed_words(old.words(), new_words);
  if (changes.empty() || support::has_right_to_left_letters(new_text) || !old.can_change_alone()) {
    return whole_match(page, match, new_text);
  }
  std::vector<Column> columns = old.columns();
  // The iterator only moves forward, so the changes must come in ascending order. The last column
  // ends with the match's last glyph, which stops the loop below. A stretch that starts in a break
  // goes to the column after it.
  auto column = columns.begin();
  for (const ChangedWords& change : changes) {
    Stretch stretch = old.stretch(change, new_words, text);
    const uint32_t first = page.glyphs_of(stretch.old_text.parts.front()).first;
    while (column->glyphs.back() < first) ++column;
    column->changed.push_back(std::move(stretch));
  }
  return columns;
}

bool has_replaceable_word(const PageText& page, TextRange match) {
  const MatchWords old(page, match);
  // Blanks and punctuation do not count, and each word is tested for obstacles by itself.
  return old.can_change_alone() && std::ranges::any_of(old.words(), [&](const Word& word) {
           return support::is_letter_or_digit(word.text[0]) &&
                  !obstacle_to_replacing(page, {word.start, word.end, match.source});
         });
}

}  // namespace pdf_manip::text_edit
