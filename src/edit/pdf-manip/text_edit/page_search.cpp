#include "edit/pdf-manip/text_edit/page_search.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>

#include "base/support/printed_kinds.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Glyph;
using text_run::TextSource;

// For each character that is sought its kinds, itself first.
using Sought = std::span<const std::u32string>;

bool may_be(char32_t shown, std::u32string_view kinds) {
  const char32_t sought = kinds.front();
  return kinds.find(shown) != kinds.npos ||
         (sought == U' ' ? shown == kSeam
                         : support::is_hyphen(sought) && support::is_hyphen(shown));
}

// The end of `sought` in a text if that has it at `start`, and otherwise 0. A seam can be a space
// or nothing. A soft hyphen can be nothing or a hyphen, also one that ends a word and its line.
// Tatweels only draw an Arabic word out.
size_t end_of(Sought sought, std::u32string_view text, size_t start, support::WorkTally& work) {
  constexpr int kMostAtOnce = 2;  // as each start in a long run of them would go through the rest
  size_t end = start;
  for (const std::u32string& kinds : sought) {
    const char32_t c = kinds.front();
    // Most starts are given up at once, but not on a page that repeats one letter.
    work.add(1);
    const bool follows_soft_hyphen = end > start && text[end - 1] == support::kSoftHyphen;
    if (c == U' ' && follows_soft_hyphen && end < text.size() && text[end] != c) continue;
    if (c == support::kSoftHyphen) {
      end += end < text.size() && support::is_hyphen(text[end]);
      continue;
    }
    for (int left_out = 0; end < text.size() && !may_be(text[end], kinds); ++end) {
      if (text[end] == support::kTatweel) continue;
      const bool is_optional = text[end] == kSeam || text[end] == support::kSoftHyphen;
      if (!is_optional || ++left_out > kMostAtOnce) return 0;
    }
    if (end++ == text.size()) return 0;
  }
  return end;
}

// Turkish has a dotted "I" and an "i" without its dot.
char32_t without_case(char32_t c) { return c == U'İ' || c == U'ı' ? U'i' : support::fold_case(c); }

// Text to be compared, in which a run of white space is one space. Where a word may go on in the
// next line, there is only a soft hyphen, and after the hyphen of a number a seam.
struct Comparable {
  Comparable(std::u32string_view text, bool ignore_case) {
    characters.reserve(text.size());
    places.reserve(text.size());
    bool starts_line = false;
    for (uint32_t i = 0; i < text.size(); ++i) {
      const bool is_space = text[i] == kLineEnd || support::is_whitespace(text[i]);
      starts_line |= text[i] == kLineEnd;
      if (is_space && characters.ends_with(U' ')) continue;
      if (!is_space && std::exchange(starts_line, false)) join_broken_word(text[i]);
      characters += is_space ? U' ' : ignore_case ? without_case(text[i]) : text[i];
      places.push_back(i);
    }
  }

  std::u32string characters;
  std::vector<uint32_t> places;  // in the text, by character

 private:
  void join_broken_word(char32_t next) {
    constexpr size_t kEnough = 8;  // of the line, to tell
    const std::u32string_view line = characters;
    std::u32string letters(line.substr(line.size() - std::min(line.size(), kEnough)));
    std::erase(letters, kSeam);
    const std::string end = support::to_utf8(letters);
    const std::string next_line = support::to_utf8(next);
    if (support::is_number_broken(end, next_line)) characters.back() = kSeam;
    const auto start = support::before_hyphen(end, next_line);
    if (!start) return;
    characters.resize(line.size() - support::count_code_points(end.substr(start->size())) + 1);
    characters.back() = support::kSoftHyphen;
    places.resize(characters.size());
  }
};

// Whether there is a hyphen or a dash between two digits. Among letters from the right, "1948-67"
// keeps its order, but "1948–67" stands as "67–1948".
bool has_range_at(std::u32string_view text, size_t i) {
  constexpr std::u32string_view kSigns = U"-–—־";
  return i > 0 && i + 1 < text.size() && kSigns.find(text[i]) != kSigns.npos &&
         support::is_numeric(text[i - 1]) && support::is_numeric(text[i + 1]);
}

// The kinds of each character, for a page that may have letters from the right.
std::vector<std::u32string> to_be_sought(std::string_view text, bool ignore_case,
                                         bool is_page_from_right) {
  const std::u32string characters = Comparable(support::to_utf32(text), ignore_case).characters;
  auto kinds = support::printed_kinds_of_term(characters, support::Kinds::Signs);
  for (size_t i = 0; is_page_from_right && i < kinds.size(); ++i) {
    if (!has_range_at(characters, i)) continue;
    std::erase_if(kinds[i], [&](char32_t c) {
      return support::is_hyphen(c) != support::is_hyphen(characters[i]);
    });
  }
  return kinds;
}

// With a dash for each hyphen in a number, and the other way round.
std::string with_other_dashes(std::string_view text) {
  const std::u32string characters = support::to_utf32(text);
  std::u32string other = characters;
  for (size_t i = 0; i < other.size(); ++i) {
    if (has_range_at(characters, i)) other[i] = other[i] == U'-' ? U'–' : U'-';
  }
  return support::to_utf8(other);
}

// Whether the next line of the text stands in the same row of the page, as the parts of a line do
// that are drawn one by one from the right.
bool goes_on_in_row(const PageText& page, TextSource source, size_t line_end) {
  constexpr uint64_t kWork = 100;
  constexpr double kMaxRise = 0.2;  // in em
  support::spend_work(kWork);
  const text_run::Scan& scan = page.scan();
  const Glyph& last = page.glyph_of(line_end - 1, source);
  const auto to_text = scan.matrix_at(last).inverse();
  return to_text && std::abs((*to_text * scan.matrix_at(page.glyph_of(line_end + 1, source))).f) <
                        kMaxRise * std::abs(scan.show_of(last).state.em());
}

// One of the page's texts with nothing to be found in the rows that have no right-to-left letter.
std::u32string with_rows_from_right_alone(const PageText& page, TextSource source,
                                          std::u32string_view text) {
  std::u32string kept(text);
  for (size_t start = 0, end = 0; start < text.size(); start = end) {
    do {
      end = std::min(text.find(kLineEnd, end + 1), text.size());
    } while (end < text.size() && goes_on_in_row(page, source, end));
    const auto row = std::span(kept).subspan(start, end - start);
    if (std::ranges::none_of(row, support::is_right_to_left)) std::ranges::fill(row, 0);
  }
  return kept;
}

// Whether its right-to-left letters are the same when they are read from the left.
bool reads_from_both_sides(std::string_view text) {
  std::u32string letters = support::to_utf32(text);
  std::erase_if(letters, [](char32_t c) { return !support::is_right_to_left(c); });
  return std::ranges::equal(letters, letters | std::views::reverse);
}

// A search text in an order that a page may have.
struct Needle {
  std::string text;
  std::string as_read;
  bool is_visual = false;  // as in TextRange
  bool is_turned = false;  // has its last word first
  // Whether only a replacement is sought like that, which is shown by one operation.
  bool is_replacement = false;
  bool has_turned_brackets = false;  // as in TextRange
  bool has_texts_apart = false;      // as drawn one by one from the right
};

// Whether the page shows right-to-left letters in the other order than the one in which the range
// was found.
bool is_spelt_backwards(const PageText& page, TextRange range) {
  const auto [letters_go_ahead, words_go_ahead] = page.course_of(range);
  const auto go_ahead = letters_go_ahead ? letters_go_ahead : words_go_ahead;
  return go_ahead && *go_ahead != range.is_visual;
}

// Whether the range is drawn from the left, and the font calls each of its brackets by the name of
// the other one.
bool shows_turned_brackets(const PageText& page, TextRange range) {
  const GlyphRange range_of_glyphs = page.glyphs_of(range);
  const auto glyphs =
      std::span(page.scan().glyphs)
          .subspan(range_of_glyphs.first, range_of_glyphs.last - range_of_glyphs.first + 1);
  const auto is_turned = [&](const Glyph& glyph) {
    return glyph.code->text == support::with_turned_brackets(glyph.code->text) ||
           !page.scan().show_of(glyph).state.font->names_shape(*glyph.code).value_or(true);
  };
  return std::ranges::all_of(glyphs, is_turned) && page.step(glyphs.front(), glyphs.back()) > 0;
}

// Whether what comes before or after the range stands between its ends, so that its words are no
// neighbours on the page.
bool surrounds_its_neighbour(const PageText& page, TextRange range) {
  constexpr double kBoldOffset = 0.15;  // in em, at which some producers draw a line again
  const std::u32string_view characters = page.text(range.source).characters;
  const GlyphRange glyphs = page.glyphs_of(range);
  const Glyph& first = page.scan().glyphs[glyphs.first];
  const Glyph& last = page.scan().glyphs[glyphs.last];
  const auto is_within = [&](size_t i) {
    if (characters[i] == kLineEnd) return false;
    const Glyph& neighbour = page.glyph_of(i, range.source);
    const auto is_copy_of = [&](const Glyph& glyph) {
      return neighbour.code->text == glyph.code->text &&
             std::abs(page.step(glyph, neighbour)) < kBoldOffset;
    };
    return page.step(first, neighbour) * page.step(neighbour, last) > 0 && !is_copy_of(first) &&
           !is_copy_of(last);
  };
  const auto is_blank = [](char32_t c) { return c == kSeam || support::is_whitespace(c); };
  uint32_t before = range.start;
  while (before > 0 && is_blank(characters[before - 1])) --before;
  uint32_t after = range.end;
  while (after < characters.size() && is_blank(characters[after])) ++after;
  return (before > 0 && is_within(before - 1)) || (after < characters.size() && is_within(after));
}

// "HTML, CSS" as "HTML , CSS". So the page has it where each part of the line is drawn by itself
// from the right, as that of the comma is " ,".
std::string with_commas_apart(std::string_view text) {
  std::string apart;
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    const bool ends_word = text.empty() || text.front() == ' ';
    if (ends_word && (c == U',' || c == U'،')) apart += ' ';
    support::append_utf8(apart, c);
  }
  return apart;
}

// The range with as much of its line as tells how it is read.
TextRange with_neighbours(const PageText& page, TextRange range) {
  constexpr uint32_t kEnough = 64;
  const std::u32string_view characters = page.text(range.source).characters;
  for (uint32_t i = 0; i < kEnough; ++i) {
    if (range.start > 0 && characters[range.start - 1] != kLineEnd) --range.start;
    if (range.end < characters.size() && characters[range.end] != kLineEnd) ++range.end;
  }
  return range;
}

// Whether the Latin texts of the range, which stand from right to left, are read one after the
// other. They are not if one of them goes on beyond the range.
bool has_latin_texts_apart(const PageText& page, TextRange range, std::string_view sought,
                           bool ignore_case) {
  if (!range.is_visual) {
    return page.step(page.glyph_of(range.start, range.source),
                     page.glyph_of(range.end - 1, range.source)) < 0;
  }
  const Comparable line(support::to_utf32(page.text_of(with_neighbours(page, range))), ignore_case);
  return !std::ranges::search(line.characters, to_be_sought(sought, ignore_case, true), may_be)
              .empty();
}

// The search text in each order that a page with right-to-left letters may have.
std::vector<Needle> needles_from_right(const std::string& sought, TextSource source) {
  std::vector<Needle> needles;
  const bool has_turnable_brackets = support::has_turnable_brackets(sought);
  const auto add_orders = [&](const std::string& phrase, bool is_turned) {
    const size_t usual =
        support::possible_orders_from_right(phrase, /*may_be_mirrored=*/false).size();
    // Of other brackets a replacement could not tell how the font names them.
    const std::vector orders = support::possible_orders_from_right(phrase, has_turnable_brackets);
    for (size_t i = 0; i < orders.size(); ++i) {
      needles.push_back({.text = orders[i],
                         .is_visual = i > 0,
                         .is_turned = is_turned,
                         .is_replacement = i >= usual});
    }
  };
  add_orders(sought, false);
  if (support::has_right_to_left_letters(sought)) {
    const std::string turned = with_last_word_first(sought);
    if (source == TextSource::Glyphs && turned != sought) add_orders(turned, true);
  } else if (has_turnable_brackets) {
    needles.push_back({.text = support::with_turned_brackets(sought),
                       .is_replacement = true,
                       .has_turned_brackets = true});
  }
  for (std::string& order : support::orders_with_texts_apart(sought)) {
    needles.push_back({.text = std::move(order), .is_visual = true, .has_texts_apart = true});
  }
  const std::string in_parts = with_commas_apart(sought);
  if (in_parts != sought) needles.push_back({.text = in_parts, .has_texts_apart = true});
  for (Needle& needle : needles) needle.as_read = sought;
  return needles;
}

// The search text in each order that the page may have, starting with those in which it is read.
std::vector<Needle> needles_for(const std::string& sought, const PageText::Text& text,
                                TextSource source) {
  if (!text.has_right_to_left_letters) return {{.text = sought, .as_read = sought}};
  std::vector<Needle> needles = needles_from_right(sought, source);
  const std::string other = with_other_dashes(sought);
  if (other != sought) {
    std::ranges::move(needles_from_right(other, source), std::back_inserter(needles));
  }
  std::ranges::stable_sort(needles, {}, &Needle::is_visual);
  return needles;
}

std::vector<TextRange> find_in(const PageText& page, TextSource source, const std::string& sought,
                               bool ignore_case) {
  const PageText::Text& text = page.text(source);
  const std::vector<Needle> needles = needles_for(sought, text, source);
  const bool is_from_right = support::has_right_to_left_letters(sought);
  const bool may_be_backwards = is_from_right && !reads_from_both_sides(sought);
  const bool may_be_turned = std::ranges::any_of(needles, &Needle::is_turned);
  // Whether the page is read so where it has a needle.
  const auto is_match = [&](TextRange range, const Needle& needle) {
    if ((may_be_backwards && is_spelt_backwards(page, range)) ||
        (may_be_turned && page.has_turned_words(range) != needle.is_turned) ||
        (needle.is_turned && surrounds_its_neighbour(page, range)) ||
        (needle.is_replacement && page.shows_of(page.glyphs_of(range)).size() > 1) ||
        (needle.has_turned_brackets && !shows_turned_brackets(page, range))) {
      return false;
    }
    if (needle.has_texts_apart) {
      return has_latin_texts_apart(page, range, needle.as_read, ignore_case);
    }
    // Just one order of numbers is right beside a letter: only Arabic ones turn the parts of a
    // date.
    return !needle.is_visual || is_from_right ||
           support::may_follow(page.letter_before(range), needle.text, needle.as_read);
  };

  std::vector<TextRange> found;
  support::WorkTally work;
  Comparable searched(text.characters, ignore_case);
  bool is_page_visual = false;
  for (const Needle& needle : needles) {
    if (needle.is_visual && !std::exchange(is_page_visual, true)) {
      const std::u32string& seen = text.seen.empty() ? text.characters : text.seen;
      searched = Comparable(is_from_right ? seen : with_rows_from_right_alone(page, source, seen),
                            ignore_case);
    }
    const std::vector<std::u32string> characters =
        to_be_sought(needle.text, ignore_case, text.has_right_to_left_letters);
    for (size_t start = 0, next = 0; start < searched.characters.size(); start = next) {
      next = start + 1;
      if (!may_be(searched.characters[start], characters[0])) continue;
      const size_t end = end_of(characters, searched.characters, start, work);
      if (end == 0) continue;
      const TextRange range{searched.places[start], searched.places[end - 1] + 1, source,
                            needle.is_visual, needle.has_turned_brackets};
      // A match may start within what only looks like one.
      if (!is_match(range, needle)) continue;
      found.push_back(range);
      next = end;
    }
  }
  if (needles.size() > 1) std::ranges::sort(found);

  uint32_t end = 0;
  std::erase_if(found, [&](TextRange& range) {
    if (range.start < end) return true;
    end = range.end;
    // A gap at either end has no glyph to replace.
    const GlyphRange glyphs = page.glyphs_of(range);
    if (glyphs.first > glyphs.last) return true;
    range.start = std::max(range.start, text.places[glyphs.first].start);
    range.end = std::min(range.end, text.places[glyphs.last].end);
    return false;
  });
  return found;
}

}  // namespace

void search_page(const PageText& page, std::string_view text, bool ignore_case,
                 support::FunctionRef<bool(Occurrence)> visit) {
  const std::string sought = support::to_letters_and_soft_hyphens(text);
  std::vector<TextRange> found = find_in(page, TextSource::Glyphs, sought, ignore_case);
  if (!page.text(TextSource::ActualText).characters.empty()) {
    const auto first_glyph = [&](TextRange range) { return page.glyphs_of(range).first; };
    const auto last_glyph = [&](TextRange range) { return page.glyphs_of(range).last; };
    std::vector<TextRange> told = find_in(page, TextSource::ActualText, sought, ignore_case);
    // What the glyphs spell too makes no second match.
    std::erase_if(told, [&](TextRange range) {
      const auto other = std::ranges::lower_bound(found, first_glyph(range), {}, last_glyph);
      return other != found.end() && first_glyph(*other) <= last_glyph(range);
    });
    const auto middle = found.insert(found.end(), told.begin(), told.end());
    std::ranges::inplace_merge(found, middle, {}, first_glyph);
  }
  for (const TextRange range : found) {
    if (!visit({{range}})) return;
  }
}

}  // namespace pdf_manip::text_edit
