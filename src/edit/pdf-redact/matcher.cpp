#include "edit/pdf-redact/matcher.h"

#include <re2/re2.h>

#include <algorithm>
#include <iterator>
#include <optional>

#include "base/support/ascii.h"
#include "base/support/printed_kinds.h"
#include "base/support/reading_order.h"
#include "base/support/thread_data.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"
#include "edit/pdf-manip/scan/place_views.h"
#include "edit/pdf-redact/backwards.h"
#include "edit/pdf-redact/lam_and_alef.h"
#include "edit/pdf-redact/literal_patterns.h"
#include "edit/pdf-redact/page_views.h"
#include "edit/pdf-redact/strips.h"

namespace pdf_redact::search_redact {
namespace {

using pdf_manip::text_run::LineOrder;
using re2::RE2;

// For literal texts. No page is expected to show them.
constexpr Marks kMarksForLiterals[] = {{"\x1F", "\x1E", "\x1D\x1E", "\x1C"}};
// For regular expressions, which know of none.
constexpr Marks kMarksForPatterns[] = {{"", "", ""}, {" ", " ", "-"}, {" ", " ", ""}};

// Some versions of RE2 end the process if there is not enough.
constexpr size_t kMemoryForExpression = RE2::Options::kDefaultMaxMem;

void merge_overlapping(std::vector<Match>& matches) {
  std::ranges::sort(matches);
  size_t kept = 0;
  for (const Match match : matches) {
    if (kept > 0 && match.start < matches[kept - 1].end) {
      matches[kept - 1].end = std::max(matches[kept - 1].end, match.end);
      matches[kept - 1].is_further_part &= match.is_further_part;
      matches[kept - 1].is_part_of_number &= match.is_part_of_number;
    } else {
      matches[kept++] = match;
    }
  }
  matches.resize(kept);
}

// With the vowel points beside the match in its outermost glyphs. These are searched in both orders
// of their letters, and what both have is one match.
ElementRange with_points_of_glyphs(const View& view, ElementRange match) {
  const auto has_point = [&](size_t i, size_t letter) {
    return i < view.size() && support::is_vowel_point(view.elements[i].ch) &&
           view[i].glyph == view[letter].glyph;
  };
  while (has_point(match.start - 1, match.start)) --match.start;
  while (has_point(match.end, match.end - 1)) ++match.end;
  return match;
}

// The text of a match, such as a title, with seams between the letters of each line that is spaced
// out by itself. Lines end only where the search text has a blank. Empty if there is no such line.
std::string with_spaced_out_lines_joined(const View& view, const ViewText& text, ElementRange match,
                                         const Marks& marks) {
  std::string lines;
  bool has_any = false;
  const auto end = view.elements.begin() + match.end;
  for (ElementRange line = match; line.start < match.end; line.start = line.end) {
    const auto next = std::ranges::find(view.elements.begin() + line.start + 1, end,
                                        Separation::NewLine, &View::Element::separation);
    line.end = next - view.elements.begin();
    std::string letters(text.text_of(line));
    if (is_spaced_out(view, line) && !is_part_of_row(view, line)) {
      std::ranges::replace(letters, marks.gap.front(), marks.seam.front());
      has_any = true;
    }
    lines += letters + '\n';
  }
  return has_any ? lines : "";
}

// Whether the digits of a match go on before or after it. Much smaller ones lead to a note.
bool is_part_of_number(const View& view, ElementRange match) {
  constexpr double kMinScale = 0.9;
  const auto goes_on_at = [&](size_t i) {
    if (i == 0 || i == view.size() || view.elements[i].separation != Separation::None) return false;
    const PositionedChar before = view[i - 1];
    const PositionedChar after = view[i];
    const auto [low, high] = std::minmax({before.box.height(), after.box.height()});
    return support::is_numeric(before.ch) && support::is_numeric(after.ch) &&
           !(low < kMinScale * high) && !follows_narrow_blank(view, i);
  };
  return goes_on_at(match.start) || goes_on_at(match.end);
}

bool is_part_of_number(std::string_view text, ByteRange match) {
  const auto goes_on_at = [&](size_t place) {
    std::string_view before = text.substr(0, place);
    std::string_view after = text.substr(place);
    return !before.empty() && !after.empty() &&
           support::is_numeric(support::pop_last_code_point(before)) &&
           support::is_numeric(support::pop_code_point(after));
  };
  return goes_on_at(match.start) || goes_on_at(match.end);
}

// The cell of a wide sign has the blank beside it. This puts seams in the place of the blanks
// before and after each, and its ASCII form between two more in its own place, which takes as many
// bytes.
std::string with_seams_at_wide_signs(std::string text) {
  constexpr char kGap = kMarksForLiterals[0].gap.front();
  constexpr char kSeam = kMarksForLiterals[0].seam.front();
  constexpr uint64_t kWorkPerByte = 5;
  support::spend_work(kWorkPerByte * text.size());
  size_t blanks = 0;  // where those before the next character start
  bool follows_sign = false;
  for (size_t start = 0, end = 0; start < text.size(); start = end) {
    std::string_view rest = std::string_view(text).substr(start);
    const char32_t c = support::pop_code_point(rest);
    end = text.size() - rest.size();
    if (support::is_whitespace(c) || c == kSeam || c == kGap) continue;
    const auto sign = support::narrow_sign(c);
    if (sign || follows_sign) std::fill(text.begin() + blanks, text.begin() + start, kSeam);
    if (sign) text.replace(start, end - start, {kSeam, *sign, kSeam});
    follows_sign = sign.has_value();
    blanks = end;
  }
  return text;
}

// From within a character to its nearer end.
size_t nearest_end(std::string_view text, size_t place) {
  const auto is_within = [&](size_t i) {
    return i < text.size() && (static_cast<uint8_t>(text[i]) & 0xC0) == 0x80;
  };
  if (!is_within(place)) return place;
  return is_within(place + 1) ? place - 1 : place + 1;
}

// How many matches that are not empty `find` finds in the plain letters of a text.
size_t count_matches(std::string_view text,
                     support::FunctionRef<std::vector<ByteRange>(std::string_view)> find) {
  if (text.empty()) return 0;
  // Thousands of objects can share one long text.
  constexpr uint64_t kWorkPerByte = 20;
  support::spend_work(kWorkPerByte * text.size());
  const auto count_in = [&](std::string_view spelling) {
    const std::vector<ByteRange> matches = find(support::to_plain_letters(spelling));
    return std::ranges::count_if(matches, [](ByteRange match) { return match.start != match.end; });
  };
  const auto found = count_in(text);
  if (!support::contains(text, "\u00AD")) return found;
  return std::max(found, count_in(support::with_plain_hyphens(text)));
}

}  // namespace

std::vector<ByteRange> TextMatcher::find_all(std::string_view text, const RE2& expression,
                                             support::FunctionRef<bool(ByteRange)> is_match) const {
  constexpr uint64_t kWorkPerByte = 2;
  constexpr uint64_t kWorkPerMatch = 200;
  constexpr char kStartOfWideSign = '\xEF';
  support::spend_work(kWorkPerByte * text.size());
  support::expect_memory(kMemoryForExpression);
  std::string seamed;
  const std::string_view original = text;
  if (has_sign_ && text.find(kStartOfWideSign) != text.npos) {
    text = seamed = with_seams_at_wide_signs(std::string(text));
  }
  std::vector<ByteRange> matches;
  // An empty text may have no address, and then neither has a match in it.
  const re2::StringPiece subject(text.empty() ? "" : text.data(), text.size());
  re2::StringPiece found;
  for (size_t from = 0; expression.Match(subject, from, text.size(), RE2::UNANCHORED, &found, 1);) {
    support::spend_work(kWorkPerMatch);
    const size_t start = found.data() - subject.data();
    from = start + found.size();
    const ByteRange match = {nearest_end(original, start), nearest_end(original, from)};
    if (!found.empty() && !is_match(match)) {
      support::spend_work(kWorkPerByte * found.size());
      from = start + support::first_code_points(text.substr(start), 1).size();
      continue;
    }
    const bool trails_match = found.empty() && !matches.empty() && matches.back().end == start;
    if (!trails_match) matches.push_back(match);
    if (!found.empty()) continue;
    if (from == text.size()) break;
    from += support::first_code_points(text.substr(from), 1).size();
  }
  return matches;
}

std::vector<ByteRange> TextMatcher::find_all(std::string_view text) const {
  const auto find_in = [&](std::string_view spelling) {
    return find_all(spelling, *expression_, [&](ByteRange match) {
      return !is_part_backwards(spelling, match, letters_to_judge_);
    });
  };
  std::vector<ByteRange> matches = find_in(text);
  if (!has_turned_article_) return matches;
  // What the other reader would copy of this text has the same bytes for each match.
  std::ranges::copy(find_in(with_lam_and_alef_turned(text)), std::back_inserter(matches));
  std::ranges::sort(matches, {}, &ByteRange::start);
  const auto overlap = [](ByteRange a, ByteRange b) { return b.start < a.end; };
  const auto rest = std::ranges::unique(matches, overlap);
  matches.erase(rest.begin(), rest.end());
  return matches;
}

size_t TextMatcher::count_in(std::string_view text) const {
  return count_matches(text, [&](std::string_view plain) { return find_all(plain); });
}

bool TextMatcher::is_in_glyph(std::string_view text) const {
  return count_matches(text,
                       [&](std::string_view plain) { return find_all(plain, *expression_); }) > 0;
}

bool TextMatcher::is_in_any(std::span<const std::string> texts) const {
  return std::ranges::any_of(texts, [&](const std::string& text) { return is_in(text); });
}

bool TextMatcher::is_in_any_address(std::span<const std::string> addresses) const {
  if (!address_) return is_in_any(addresses);
  return std::ranges::any_of(addresses, [&](const std::string& address) {
    return count_matches(address,
                         [&](std::string_view plain) { return find_all(plain, *address_); }) > 0;
  });
}

bool TextMatcher::is_among(std::string_view numbers) const {
  const RE2& expression = among_right_to_left_ ? *among_right_to_left_ : *expression_;
  return !find_all(numbers, expression, [&](ByteRange match) {
            return !is_long_number_ || !is_part_of_number(numbers, match);
          }).empty();
}

bool operator<(const TextMatcher& a, const TextMatcher& b) {
  return a.expression_->pattern() < b.expression_->pattern();
}

std::string TextMatcher::black_out(std::string_view text) const {
  std::string box = support::to_utf8(kBlackBox);
  // As it stands if that will do: plain letters lack what shapes the words of Hindi and Persian.
  for (const std::string& spelling :
       {std::string(text), support::to_plain_letters(text),
        support::to_plain_letters(support::with_plain_hyphens(text))}) {
    std::string left;
    size_t end = 0;
    for (const ByteRange match : find_all(spelling)) {
      if (match.start == match.end) continue;
      left.append(spelling, end, match.start - end).append(box);
      end = match.end;
    }
    left.append(spelling, end);
    if (!is_in(left)) return left;
  }
  return box;
}

std::vector<Match> TextMatcher::find_among(std::span<const PositionedChar> characters,
                                           BackwardMatches* backwards) const {
  std::vector<Match> found;
  if (characters.empty()) return found;
  const auto search_for = [&](const RE2& expression, const RE2* spaced_out, const View& view) {
    for (const Marks& marks : is_literal_ ? std::span<const Marks>(kMarksForLiterals)
                                          : std::span<const Marks>(kMarksForPatterns)) {
      const ViewText text(view, runs_over_lines_, marks);
      const auto add = [&](ElementRange match) {
        const size_t first = found.size();
        add_origin(view, is_seen_from_right_ ? with_points_of_glyphs(view, match) : match, found);
        if (!is_long_number_ || !is_part_of_number(view, match)) return;
        for (Match& part : std::span(found).subspan(first)) part.is_part_of_number = true;
      };
      const auto is_match = [&](ByteRange bytes) {
        if (!backwards) return true;
        const ElementRange match = text.elements_in(bytes);
        return !backwards->contain(view, match) &&
               !(is_word_from_right_ && backwards->run_over_blank(view, match));
      };
      for (const ByteRange bytes : find_all(text.text(), expression, is_match)) {
        const ElementRange match = text.elements_in(bytes);
        if (match.start != match.end || !is_literal_) add(match);
      }
      if (!spaced_out) continue;
      const auto has_spaced_out_lines = [&](ElementRange match) {
        const std::string joined = with_spaced_out_lines_joined(view, text, match, marks);
        return !joined.empty() && !find_all(joined, expression).empty();
      };
      for (const ByteRange bytes : find_all(text.text(), *spaced_out)) {
        const ElementRange match = text.elements_in(bytes);
        if (match.start == match.end) continue;
        const bool is_word = is_spaced_out(view, match) || has_spaced_out_lines(match);
        if (is_word && is_match(bytes)) add(match);
      }
    }
  };
  const auto search = [&](const View& view) { search_for(*expression_, spaced_out_.get(), view); };
  const auto search_if_any = [&](const std::optional<View>& view) {
    if (view) search(*view);
  };
  // By the places of the characters.
  const auto search_lines = [&](const View& view) {
    for (const LineOrder order : {LineOrder::OfPlaces, LineOrder::OfColumns}) {
      const View lines = with_last_line_first(view, order);
      if (is_seen_from_right_) search(lines);
      if (among_right_to_left_) {
        search_for(*among_right_to_left_, nullptr, with_lines_from_right_alone(lines));
      }
      if (as_typed_ && order == LineOrder::OfPlaces) {
        for (const View& read : in_reading_order(lines)) search_for(*as_typed_, nullptr, read);
      }
    }
  };
  const View plain = in_content_order(characters);
  search(plain);
  search_if_any(without_doubles(plain));
  const std::optional<View> seen = with_letters_as_seen(plain);
  if (seen) {
    search(*seen);
    search_if_any(without_doubles(*seen));
  }
  const std::optional<View> single = without_shadows(seen ? *seen : plain);
  search_if_any(single);
  search_if_any(without_line_numbers(seen ? *seen : plain));
  const bool has_letters_from_right =
      std::ranges::any_of(characters, support::is_right_to_left, &PositionedChar::ch);
  if (!has_letters_from_right) search_if_any(with_strips_joined(single ? *single : plain));
  if (is_literal_ && has_letters_from_right) {
    const View& letters = seen ? *seen : plain;
    search_lines(letters);
    if (among_right_to_left_) {
      // By places, what is drawn over other letters is mixed with them.
      search_for(*among_right_to_left_, nullptr,
                 with_lines_apart(with_lines_from_right_alone(letters)));
    }
    for (const View& rest : without_high_hamzas(letters)) search_lines(rest);
    if (is_seen_from_right_) {
      if (single) search_lines(*single);
      for (const View& marked : with_marks_on_letters(single ? *single : letters)) {
        search_lines(marked);
      }
    }
  }
  if (may_have_ruby_) search_if_any(without_ruby(plain));
  merge_overlapping(found);
  return found;
}

Result<TextMatcher> build_matcher(std::string_view search_text, bool case_sensitive,
                                  bool use_regex) {
  const auto compile = [](std::string_view pattern,
                          bool with_case) -> Result<std::shared_ptr<const RE2>> {
    support::expect_memory_to_map(kMemoryForExpression);
    const std::string options = with_case ? "" : "(?i)";
    auto expression = std::make_shared<const RE2>(options + std::string(pattern), RE2::Quiet);
    if (!expression->ok()) {
      return fail(RedactError::other("invalid pattern: " + expression->error()));
    }
    // Only the first search of a thread maps memory.
    RE2::PartialMatch("", *expression);
    return expression;
  };
  TextMatcher matcher;
  if (use_regex) {
    TRY_ASSIGN(matcher.expression_, compile(support::compose(search_text), case_sensitive));
    return matcher;
  }
  // Nobody types more. What was copied has its vowel points.
  constexpr size_t kLongestTyped = 500;
  const bool is_copied = support::count_code_points(search_text) > kLongestTyped;
  const std::string term =
      is_copied ? std::string(search_text) : without_arabic_vowel_points(search_text);
  const std::string text = support::to_plain_letters(term);
  const std::u32string characters = support::to_utf32(text);
  matcher.is_literal_ = true;
  matcher.is_number_ = support::is_number(text);
  matcher.has_sign_ = std::ranges::any_of(characters, support::is_letter_or_digit) &&
                      std::ranges::any_of(characters, [](char32_t c) {
                        return !support::is_letter_or_digit(c) && !support::is_whitespace(c);
                      });
  constexpr std::ptrdiff_t kMostDigitsOfShortNumber = 3;
  matcher.is_long_number_ =
      matcher.is_number_ &&
      std::ranges::count_if(characters, support::is_numeric) > kMostDigitsOfShortNumber;
  matcher.seeks_misnomers_ = !matcher.is_number_;
  matcher.is_seen_from_right_ = support::has_right_to_left_letters(text);
  // Not even half a space, which plain letters lack.
  matcher.is_word_from_right_ = std::ranges::all_of(support::to_utf32(term), is_letter_from_right);
  matcher.letters_to_judge_ = letters_to_judge(characters);
  matcher.has_turned_article_ = has_turned_article(characters);
  matcher.may_have_ruby_ = std::ranges::any_of(characters, support::is_of_unspaced_script);
  // No edges of two lines are likely to spell so much.
  constexpr size_t kLongText = 10;
  matcher.runs_over_lines_ = characters.size() >= kLongText;
  constexpr std::string_view kWithinWords = R"(\x1E)";
  const LiteralPatterns patterns(support::to_letters_and_soft_hyphens(term), case_sensitive,
                                 is_copied);
  const std::string in_any_order = patterns.in_any_order(kWithinWords);
  TRY_ASSIGN(matcher.expression_, compile(in_any_order, case_sensitive));
  TRY_ASSIGN(matcher.spaced_out_, compile(patterns.in_any_order(R"(\x1E\x1F)"), case_sensitive));
  // In capitals, a mail address is the same one.
  if (support::contains(text, "@")) {
    TRY_ASSIGN(matcher.address_, compile(in_any_order, /*with_case=*/false));
  }
  const auto is_from_left = [](char32_t c) {
    return support::is_letter_or_digit(c) && !support::is_right_to_left(c);
  };
  if (matcher.is_seen_from_right_) {
    if (std::ranges::any_of(characters, is_from_left)) {
      TRY_ASSIGN(matcher.as_typed_, compile(patterns.as_typed(kWithinWords), case_sensitive));
    }
  } else {
    matcher.as_typed_ = matcher.expression_;
    matcher.has_turnable_brackets_ = support::has_turnable_brackets(text);
    // Even what stands there in the same order, such as a date with slashes, may be drawn part by
    // part from the right.
    matcher.among_right_to_left_ = matcher.expression_;
    const std::string among_letters = patterns.among_right_to_left(kWithinWords);
    if (among_letters != in_any_order) {
      TRY_ASSIGN(matcher.among_right_to_left_, compile(among_letters, case_sensitive));
    }
  }
  // The digits of narrow columns stand as far apart as the letters of a spaced-out word.
  constexpr size_t kLongNumber = 4;
  const bool is_short_number =
      characters.size() < kLongNumber && std::ranges::none_of(characters, support::is_alphabetic);
  // Words of one letter cannot be spaced out, so the two expressions are the same.
  if (is_short_number || matcher.spaced_out_->pattern() == matcher.expression_->pattern()) {
    matcher.spaced_out_ = nullptr;
  }
  return matcher;
}

}  // namespace pdf_redact::search_redact
