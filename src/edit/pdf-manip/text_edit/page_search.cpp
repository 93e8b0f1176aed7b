#include "edit/pdf-manip/text_edit/page_search.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <ranges>

#include "base/support/printed_kinds.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"
#include "edit/pdf-manip/text_edit/occurrence.h"

namespace pdf_manip::text_edit {
namespace {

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
  // Vowel points from `first_optional_point` on are left out.
  Comparable(std::u32string_view text, bool ignore_case, char32_t first_optional_point = kNone) {
    characters.reserve(text.size());
    places.reserve(text.size());
    bool starts_line = false;
    for (uint32_t i = 0; i < text.size(); ++i) {
      if (text[i] >= first_optional_point && support::is_vowel_point(text[i])) continue;
      const bool is_space = text[i] == kLineEnd || support::is_whitespace(text[i]);
      starts_line |= text[i] == kLineEnd;
      if (is_space && characters.ends_with(U' ')) continue;
      if (!is_space && std::exchange(starts_line, false)) join_broken_word(text[i]);
      characters += is_space ? U' ' : ignore_case ? without_case(text[i]) : text[i];
      places.push_back(i);
    }
  }

  static constexpr char32_t kNone = std::numeric_limits<char32_t>::max();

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

// Visits each place where the text has what is sought. If `visit` returns false, that is no match,
// and another one may start within it.
void find_all(const Comparable& text, Sought sought, support::WorkTally& work,
              support::FunctionRef<bool(uint32_t start, uint32_t end)> visit) {
  for (size_t start = 0, next = 0; start < text.characters.size(); start = next) {
    next = start + 1;
    if (!may_be(text.characters[start], sought.front())) continue;
    const size_t end = end_of(sought, text.characters, start, work);
    if (end > 0 && visit(text.places[start], text.places[end - 1] + 1)) next = end;
  }
}

std::vector<Occurrence> find_in_text(const PageText& page, TextSource source,
                                     std::string_view sought, bool ignore_case) {
  const Comparable typed(support::to_utf32(sought), ignore_case);
  const auto kinds = support::printed_kinds_of_term(typed.characters, support::Kinds::Signs);
  std::vector<Occurrence> found;
  support::WorkTally work;
  find_all(Comparable(page.text(source).characters, ignore_case), kinds, work,
           [&](uint32_t start, uint32_t end) {
             if (auto match = occurrence_at(page, source, 0, start, end)) {
               found.push_back(*std::move(match));
             }
             return true;
           });
  return found;
}

// A term as it is sought on a page with letters from the right.
class TermAmongRightToLeft {
 public:
  TermAmongRightToLeft(std::string_view term, bool ignore_case)
      : term_(term), ignore_case_(ignore_case) {
    constexpr char32_t kFirstHebrewPoint = 0x591;
    constexpr char32_t kFirstArabicPoint = 0x610;
    const std::u32string letters = support::to_utf32(term);
    if (std::ranges::any_of(letters, support::is_letter_or_digit)) {
      // Who types the points of a Hebrew word seeks them.
      first_optional_point_ = std::ranges::any_of(letters, support::is_vowel_point)
                                  ? kFirstArabicPoint
                                  : kFirstHebrewPoint;
    }
    typed_ = kinds_of(letters);
    for (const std::string& look : support::possible_orders_from_right(term)) {
      if (look == term) continue;
      looks_.emplace_back(look, kinds_of(support::to_utf32(look)));
      // For how it looks there, a hyphen is no dash.
      for (std::u32string& kinds : looks_.back().second) {
        const bool is_hyphen = support::is_hyphen(kinds.front());
        if (!is_hyphen && support::typed_sign(kinds.front()) != U'-') continue;
        std::erase_if(kinds, [&](char32_t c) { return support::is_hyphen(c) != is_hyphen; });
      }
    }
  }

  void find_in(const Reading& reading, support::WorkTally& work,
               support::FunctionRef<bool(uint32_t start, uint32_t end)> visit) const {
    const Comparable text(reading.characters, ignore_case_, first_optional_point_);
    if (reading.form != Reading::Form::AsSeen) {
      return find_all(text, typed_, work, [&](uint32_t start, uint32_t end) {
        return visit(start, with_points(reading.characters, end));
      });
    }
    for (const auto& [order, characters] : looks_) {
      find_all(text, characters, work, [&](uint32_t start, uint32_t end) {
        return !cuts_latin_text(reading.characters, start, end) &&
               may_follow(letter_after(reading.characters, end), order) &&
               visit(with_points_before(reading.characters, start), end);
      });
    }
  }

 private:
  using Kinds = std::vector<std::u32string>;

  Kinds kinds_of(std::u32string text) const {
    for (char32_t& c : text) {
      // Many fonts show other digits in the place of these.
      if (support::is_arabic_or_persian_digit(c)) c = U'0' + *support::digit_value(c);
    }
    const Comparable typed(text, ignore_case_, first_optional_point_);
    return support::printed_kinds_of_term(typed.characters, support::Kinds::All);
  }

  bool is_left_out(char32_t c) const {
    return c >= first_optional_point_ && support::is_vowel_point(c);
  }

  // Those of the last letter, which is before the end, are a part of the match.
  uint32_t with_points(std::u32string_view line, uint32_t end) const {
    while (end < line.size() && is_left_out(line[end])) ++end;
    return end;
  }

  // As a line from the right is seen, its last letter is the first one, with its points before it.
  uint32_t with_points_before(std::u32string_view line, uint32_t start) const {
    while (start > 0 && is_left_out(line[start - 1])) --start;
    return start;
  }

  // Whether a Latin text goes on at either end of the range, be it after a blank.
  static bool cuts_latin_text(std::u32string_view line, uint32_t start, uint32_t end) {
    const auto is_blank = [](char32_t c) { return c == kSeam || support::is_whitespace(c); };
    const auto first_of = [&](auto rest) {
      const auto next = std::ranges::find_if_not(rest, is_blank);
      return next == rest.end() || *next == kLineEnd ? 0 : *next;
    };
    // A number can follow Latin letters as a part of their text.
    const auto join = [](char32_t before, char32_t after) {
      return support::is_left_to_right(before) &&
             (support::is_left_to_right(after) || support::is_numeric(after));
    };
    return join(first_of(line.substr(0, start) | std::views::reverse), line[start]) ||
           join(line[end - 1], first_of(line.substr(end)));
  }

  // Just one order of numbers is right beside a letter: only Arabic ones turn the parts of a date.
  bool may_follow(std::string_view letter, std::string_view order) const {
    return support::has_right_to_left_letters(term_) || support::may_follow(letter, order, term_);
  }

  // The first one from the right, as the line is read on from there. Empty if there is none.
  static std::string letter_after(std::u32string_view line, uint32_t end) {
    constexpr size_t kFarthest = 1000;
    line = line.substr(end, kFarthest);
    line = line.substr(0, line.find(kLineEnd));
    const auto letter = std::ranges::find_if(line, support::is_right_to_left);
    support::spend_work(letter - line.begin());
    return letter == line.end() ? "" : support::to_utf8(*letter);
  }

  std::string_view term_;
  bool ignore_case_;
  char32_t first_optional_point_ = Comparable::kNone;
  Kinds typed_;
  std::vector<std::pair<std::string, Kinds>> looks_;  // from left to right
};

std::vector<Occurrence> find_in_readings(const PageText& page, TextSource source,
                                         std::string_view sought, bool ignore_case) {
  const PageText::Text& text = page.text(source);
  const TermAmongRightToLeft term(sought, ignore_case);
  std::vector<Occurrence> found;
  std::vector<bool> is_taken(text.characters.size());
  support::WorkTally work;
  for (uint8_t i = 0; i < text.lines.readings.size(); ++i) {
    term.find_in(text.lines.readings[i], work, [&](uint32_t start, uint32_t end) {
      auto match = occurrence_at(page, source, i, start, end);
      if (!match) return true;
      for (const TextRange part : match->parts) {
        const auto first = is_taken.begin() + part.start;
        const auto last = is_taken.begin() + part.end;
        if (std::find(first, last, true) != last) return true;
      }
      for (const TextRange part : match->parts) {
        std::fill(is_taken.begin() + part.start, is_taken.begin() + part.end, true);
      }
      found.push_back(*std::move(match));
      return true;
    });
  }
  std::ranges::sort(found);
  return found;
}

std::vector<Occurrence> find_in(const PageText& page, TextSource source, std::string_view sought,
                                bool ignore_case) {
  return page.text(source).lines.readings.empty()
             ? find_in_text(page, source, sought, ignore_case)
             : find_in_readings(page, source, sought, ignore_case);
}

}  // namespace

void search_page(const PageText& page, std::string_view text, bool ignore_case,
                 support::FunctionRef<bool(Occurrence)> visit) {
  const std::string sought = support::to_letters_and_soft_hyphens(text);
  std::vector<Occurrence> found = find_in(page, TextSource::Glyphs, sought, ignore_case);
  if (!page.text(TextSource::ActualText).characters.empty()) {
    // What the glyphs spell too makes no second match.
    std::vector<bool> is_found(page.scan().glyphs.size());
    const auto glyphs_of = [&](TextRange part) {
      const auto [first, last] = page.glyphs_of(part);
      return std::pair(is_found.begin() + first, is_found.begin() + last + 1);
    };
    for (const Occurrence& match : found) {
      for (const TextRange part : match.parts) {
        const auto [first, end] = glyphs_of(part);
        std::fill(first, end, true);
      }
    }
    std::vector<Occurrence> told = find_in(page, TextSource::ActualText, sought, ignore_case);
    std::erase_if(told, [&](const Occurrence& match) {
      return std::ranges::any_of(match.parts, [&](TextRange part) {
        const auto [first, end] = glyphs_of(part);
        return std::find(first, end, true) != end;
      });
    });
    const auto first_glyph = [&](const Occurrence& match) {
      return page.glyphs_of(match.parts.front()).first;
    };
    const auto middle = found.insert(found.end(), std::make_move_iterator(told.begin()),
                                     std::make_move_iterator(told.end()));
    std::ranges::inplace_merge(found, middle, {}, first_glyph);
  }
  for (Occurrence& match : found) {
    if (!visit(std::move(match))) return;
  }
}

}  // namespace pdf_manip::text_edit
