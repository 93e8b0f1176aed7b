#include "edit/pdf-redact/matcher.h"

#include <re2/re2.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_redact::search_redact {
namespace {

using re2::RE2;
using tavorine_extract::text::Separation;

// One way to look at the characters of a page: some of them, in some order.
struct View {
  struct Element {
    char32_t ch;
    Separation separation;  // from the element before it
    // The characters of the page that it stands for. The last one is included.
    uint32_t first;
    uint32_t last;
  };

  size_t size() const { return elements.size(); }
  PositionedChar operator[](size_t i) const {
    PositionedChar character = page[elements[i].last];
    character.ch = elements[i].ch;
    character.separation = elements[i].separation;
    return character;
  }
  // Adds what a match among the elements has of the page, with all that lies between.
  void add_origin(Match match, std::vector<Match>& found) const;

  std::span<const PositionedChar> page;
  std::vector<Element> elements;
  // If not, a match has several parts on the page, and what lies between is none.
  bool is_in_order = true;
};

void View::add_origin(Match match, std::vector<Match>& found) const {
  if (match.start == match.end) {
    const size_t place = match.start < size() ? elements[match.start].first : page.size();
    found.push_back({place, place});
    return;
  }
  if (is_in_order) {
    found.push_back({elements[match.start].first, elements[match.end - 1].last + size_t{1}});
    return;
  }
  std::vector<size_t> places;
  for (size_t i = match.start; i < match.end; ++i) places.push_back(elements[i].first);
  std::ranges::sort(places);
  for (size_t i = 0; i < places.size(); ++i) {
    if (i == 0 || places[i] != found.back().end) found.push_back({places[i], places[i]});
    ++found.back().end;
  }
}

// Between the cells of two characters, in whatever direction. NaN if they have no size.
double gap_in_em(const PositionedChar& before, const PositionedChar& character) {
  const Rect& a = before.box;
  const Rect& b = character.box;
  return std::max(std::max(a.x0, b.x0) - std::min(a.x1, b.x1),
                  std::max(a.y0, b.y0) - std::min(a.y1, b.y1)) /
         std::max(a.width(), a.height());
}

// Whether they stand as far from each other as words do.
bool is_apart(const PositionedChar& before, const PositionedChar& character) {
  return support::is_word_gap(gap_in_em(before, character), support::to_utf8(before.ch),
                              support::to_utf8(character.ch));
}

// Whether they lie beside each other, as a letter and a raised one do, and not on two close lines.
bool share_a_line(const Rect& a, const Rect& b) {
  constexpr double kMinShare = 1.0 / 3;
  const double shared_height = std::min(a.y1, b.y1) - std::max(a.y0, b.y0);
  const double shared_width = std::min(a.x1, b.x1) - std::max(a.x0, b.x0);
  // Letters are higher than wide, unless their line is turned.
  const bool is_turned = a.width() > a.height() && b.width() > b.height();
  return !(shared_height < kMinShare * std::min(a.height(), b.height())) ||
         (is_turned && shared_width >= kMinShare * std::min(a.width(), b.width()));
}

// Whether a word can go on from the character before this one although the page parts them.
bool runs_on(const View& view, size_t i, bool over_line_ends) {
  // A sixth of an em, as it is set within "St. John", and some more as the cells may be lower.
  constexpr double kThinSpace = 0.185;
  const PositionedChar before = view[i - 1];
  const PositionedChar character = view[i];
  if (character.separation == Separation::Seam) return true;
  const bool are_close = !is_apart(before, character) || gap_in_em(before, character) < kThinSpace;
  if (are_close && share_a_line(before.box, character.box)) return true;
  if (character.separation != Separation::NewLine) return false;
  if (over_line_ends || support::is_of_unspaced_script(before.ch) ||
      support::is_of_unspaced_script(character.ch)) {
    return true;
  }
  // A double name ends a line at its hyphen. A dash that stands alone is a cell of a table.
  return i > 1 && before.separation == Separation::None &&
         !support::is_whitespace(view[i - 2].ch) && !support::is_alphanumeric(before.ch) &&
         !support::is_mark(before.ch);
}

// Whether a reader sees a blank before the character although the page joins it to the one before.
// The words of a tight line may stand no farther apart than the letters of a loose one, so the gaps
// between the letters around it must tell.
bool follows_narrow_blank(const View& view, size_t i) {
  constexpr double kNarrowestBlank = 0.07;
  constexpr size_t kReach = 4;  // in letters, to either side
  const double gap = gap_in_em(view[i - 1], view[i]);
  if (!(gap > kNarrowestBlank)) return false;
  const auto is_joined = [&](size_t k) {
    return k > 0 && k < view.size() && view.elements[k].separation == Separation::None &&
           !support::is_whitespace(view.elements[k].ch) &&
           !support::is_whitespace(view.elements[k - 1].ch);
  };
  size_t narrower = 0;
  size_t others = 0;
  for (const int step : {-1, 1}) {
    for (size_t n = 0, k = i + step; n < kReach && is_joined(k); ++n, k += step) {
      ++(gap - gap_in_em(view[k - 1], view[k]) > kNarrowestBlank ? narrower : others);
    }
  }
  return narrower > 0 && narrower >= others;
}

View in_content_order(std::span<const PositionedChar> page) {
  View view{.page = page};
  view.elements.reserve(page.size());
  for (uint32_t i = 0; i < page.size(); ++i) {
    view.elements.push_back({page[i].ch, page[i].separation, i, i});
  }
  return view;
}

// The functions below give an empty view where it would not differ.

// The letters of each ligature as they are seen.
View with_letters_as_seen(const View& view) {
  View seen;
  std::u32string letters;
  for (size_t start = 0, end = 0; start < view.size(); start = end) {
    letters.clear();
    for (; end < view.size() && view[end].glyph == view[start].glyph; ++end) {
      letters += view[end].ch;
    }
    if (letters.size() == 1) continue;
    const std::u32string changed = pdf_manip::text_run::letters_as_seen(letters);
    if (changed == letters) continue;
    if (seen.size() == 0) seen = view;
    for (const char32_t c : changed) seen.elements[start++].ch = c;
  }
  return seen;
}

// One letter for those that are struck over each other to make them look bold.
View without_doubles(const View& view) {
  const auto is_double = [&](size_t i) {
    if (view.elements[i].ch != view.elements[i - 1].ch) return false;
    const PositionedChar before = view[i - 1];
    const PositionedChar character = view[i];
    // The letter may be a thin one.
    const double reach = std::max(before.box.width() / 4, before.box.height() / 10);
    return character.glyph != before.glyph &&
           std::abs(character.box.x0 - before.box.x0) + std::abs(character.box.y0 - before.box.y0) <
               reach;
  };
  View single;
  for (size_t i = 1; i < view.size(); ++i) {
    if (is_double(i)) {
      if (single.size() == 0) {
        single = {view.page, {view.elements.begin(), view.elements.begin() + i}};
      }
      single.elements.back().last = view.elements[i].last;
    } else if (single.size() > 0) {
      single.elements.push_back(view.elements[i]);
    }
  }
  return single;
}

// By place: each line from left to right, and the lowest line first. So stands a right-to-left text
// as it is seen, even where it goes on in the next line, however a producer orders its words.
View in_order_of_places(const View& view) {
  View lines{.page = view.page, .is_in_order = false};
  auto& elements = lines.elements;
  const auto box_of = [&](const View::Element& element) { return view.page[element.last].box; };
  const auto x_of = [&](const View::Element& element) { return box_of(element).center().x; };
  const auto y_of = [&](const View::Element& element) { return box_of(element).center().y; };
  const auto at = [&](auto element) { return lines[element - elements.begin()]; };
  std::ranges::copy_if(view.elements, std::back_inserter(elements),
                       [&](const View::Element& element) { return box_of(element).is_finite(); });
  std::ranges::stable_sort(elements, {}, y_of);
  for (auto line = elements.begin(), next = line; line != elements.end(); line = next) {
    const double top = y_of(*line) + box_of(*line).height() / 2;
    next = std::find_if(line + 1, elements.end(),
                        [&](const View::Element& element) { return y_of(element) > top; });
    std::ranges::stable_sort(line, next, {}, x_of);
    line->separation = Separation::NewLine;
    for (auto i = line + 1; i != next; ++i) {
      i->separation = is_apart(at(i - 1), at(i)) ? Separation::Gap : Separation::None;
    }
  }
  return lines;
}

// Without the small kana between the characters that tell how they are read.
View without_readings(const View& view) {
  constexpr double kMaxScale = 0.7;
  View text{.page = view.page};
  for (size_t i = 0; i < view.size(); ++i) {
    size_t next = i;
    if (i > 0) {
      const PositionedChar before = text[text.size() - 1];
      const auto is_small_kana = [&](const PositionedChar& character) {
        return character.ch > 0x3040 && character.ch < 0x3100 &&
               character.box.height() < kMaxScale * before.box.height();
      };
      while (next < view.size() && is_small_kana(view[next])) ++next;
      const bool goes_on = next < view.size() && !is_apart(before, view[next]) &&
                           share_a_line(before.box, view[next].box);
      if (goes_on) i = next;
    }
    text.elements.push_back(view.elements[i]);
  }
  return text.size() < view.size() ? text : View();
}

// What a text has where the page parts its characters by position alone.
struct Marks {
  std::string_view gap;
  // In place of a gap if one word can run on: the characters are close, or a line ends as within a
  // word.
  std::string_view seam;
  // In place of a line end and the hyphen before it, from which a word may go on.
  std::string_view hyphen;
};

// For literal texts. No page is expected to show them.
constexpr Marks kMarksForLiterals[] = {{"\x1F", "\x1E", "\x1D\x1E"}};
// For regular expressions, which know of none.
constexpr Marks kMarksForPatterns[] = {{"", "", ""}, {" ", " ", "-"}, {" ", " ", ""}};

// A view as UTF-8, and the way back.
class Reading {
 public:
  Reading(const View& view, bool runs_over_lines, const Marks& marks) {
    constexpr uint64_t kWorkPerElement = 20;
    support::spend_work(kWorkPerElement * view.size());
    text_.reserve(view.size());
    starts_.reserve(view.size());
    bool starts_line = false;
    for (size_t i = 0; i < view.size(); ++i) {
      const auto& [ch, separation, first, last] = view.elements[i];
      bool is_joined = false;
      starts_line |= separation == Separation::NewLine;
      if (starts_line && !support::is_whitespace(ch)) {
        starts_line = false;
        is_joined = join_broken_word(ch, marks.hyphen);
      }
      if (i > 0 && !is_joined && !support::is_whitespace(ch) &&
          !support::is_whitespace(view.elements[i - 1].ch)) {
        if (separation != Separation::None) {
          text_ += runs_on(view, i, runs_over_lines) ? marks.seam : marks.gap;
        } else if (follows_narrow_blank(view, i)) {
          text_ += marks.seam;
        }
      }
      starts_.push_back(text_.size());
      support::append_utf8(text_, ch);
    }
  }

  std::string_view text() const { return text_; }
  // The elements that start within these bytes.
  Match elements_in(Match bytes) const { return {first_from(bytes.start), first_from(bytes.end)}; }

 private:
  bool join_broken_word(char32_t next, std::string_view hyphen) {
    const auto start = support::before_hyphen(text_, support::to_utf8(next));
    if (!start) return false;
    text_.resize(start->size());
    for (size_t i = starts_.size(); i > 0 && starts_[i - 1] > text_.size(); --i) {
      starts_[i - 1] = text_.size();
    }
    text_ += hyphen;
    return true;
  }

  size_t first_from(size_t offset) const {
    return std::ranges::lower_bound(starts_, offset) - starts_.begin();
  }

  std::string text_;
  std::vector<uint32_t> starts_;
};

// An expression for this text alone, except that any white space or gap will do for its white
// space, with `between_letters` inside its words. A soft hyphen that stands alone looks like a
// hyphen in some files and like nothing in others, so it passes for both.
std::string literal_pattern(std::string_view text, std::string_view between_letters) {
  // Draws an Arabic word out. Where several overlap, a reader sees fewer.
  constexpr char32_t kTatweel = 0x640;
  std::string pattern;
  std::optional<bool> follows_space;  // nothing at the start
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    const bool is_space = support::is_whitespace(c);
    if (!is_space) {
      if (follows_space == false) pattern += between_letters;
      pattern += support::is_hyphen(c) ? R"([\x1D\x{AD}\x{2010}-])"
                 : c == kTatweel       ? R"(\x{640}+)"
                                       : RE2::QuoteMeta(support::to_utf8(c));
    } else if (follows_space != true) {
      pattern += R"([\x1E\x1F\t-\r\x{85}\pZ]+)";
    }
    follows_space = is_space;
  }
  return pattern;
}

// Right-to-left letters are found in either order.
std::string pattern_in_any_order(std::string_view text, std::string_view between_letters) {
  std::string pattern;
  for (const std::string& order : support::possible_orders(text)) {
    pattern.append(pattern.empty() ? "(?:" : "|").append(literal_pattern(order, between_letters));
  }
  return pattern + ")";
}

// Whether the letters of a match that has gaps in it are those of a spaced-out word, all parted or
// all at one pitch or all as far apart, and not the edges of words or numbers that stand beside
// each other.
bool is_spaced_out(const View& view, Match match) {
  constexpr double kMaxGapInEm = 2;
  constexpr double kMaxDriftInEm = 0.1;
  const auto is_parted = [&](size_t i) {
    return i == 0 || i == view.size() || view.elements[i].separation != Separation::None ||
           support::is_whitespace(view.elements[i].ch) ||
           support::is_whitespace(view.elements[i - 1].ch);
  };
  if (!is_parted(match.start) || !is_parted(match.end)) return false;

  bool are_all_parted = true;
  double shortest_step = std::numeric_limits<double>::infinity();
  double longest_step = 0;
  double shortest_gap = shortest_step;
  double longest_gap = -shortest_step;
  for (size_t i = match.start + 1; i < match.end; ++i) {
    const PositionedChar before = view[i - 1];
    const PositionedChar character = view[i];
    const double gap = gap_in_em(before, character);
    if (gap > kMaxGapInEm) return false;
    shortest_gap = std::min(shortest_gap, gap);
    longest_gap = std::max(longest_gap, gap);
    are_all_parted &= is_parted(i);
    const double step =
        std::hypot(character.box.x0 - before.box.x0, character.box.y0 - before.box.y0);
    shortest_step = std::min(shortest_step, step);
    longest_step = std::max(longest_step, step);
  }
  return are_all_parted || longest_gap - shortest_gap <= kMaxDriftInEm ||
         longest_step - shortest_step <= kMaxDriftInEm * view[match.start].box.height();
}

void merge_overlapping(std::vector<Match>& matches) {
  std::ranges::sort(matches);
  size_t kept = 0;
  for (const Match match : matches) {
    if (kept > 0 && match.start < matches[kept - 1].end) {
      matches[kept - 1].end = std::max(matches[kept - 1].end, match.end);
    } else {
      matches[kept++] = match;
    }
  }
  matches.resize(kept);
}

}  // namespace

std::vector<Match> TextMatcher::find_all(std::string_view text, const RE2& expression) {
  constexpr uint64_t kWorkPerByte = 2;
  constexpr uint64_t kWorkPerMatch = 200;
  support::spend_work(kWorkPerByte * text.size());
  std::vector<Match> matches;
  // An empty view may have no address, and then neither has a match in it.
  const re2::StringPiece subject(text.empty() ? "" : text.data(), text.size());
  re2::StringPiece found;
  for (size_t from = 0; expression.Match(subject, from, text.size(), RE2::UNANCHORED, &found, 1);) {
    support::spend_work(kWorkPerMatch);
    const size_t start = found.data() - subject.data();
    from = start + found.size();
    const bool trails_match = found.empty() && !matches.empty() && matches.back().end == start;
    if (!trails_match) matches.push_back({start, from});
    if (!found.empty()) continue;
    if (from == text.size()) break;
    from += support::first_code_points(text.substr(from), 1).size();
  }
  return matches;
}

bool TextMatcher::is_in(std::string_view text) const {
  const auto matches = find_all(support::to_plain_letters(text));
  return std::ranges::any_of(matches, [](const Match& match) { return match.start != match.end; });
}

std::vector<Match> TextMatcher::find_among(std::span<const PositionedChar> characters) const {
  std::vector<Match> found;
  const auto search = [&](const View& view) {
    if (view.size() == 0) return;
    for (const Marks& marks : is_literal_ ? std::span<const Marks>(kMarksForLiterals)
                                          : std::span<const Marks>(kMarksForPatterns)) {
      const Reading reading(view, runs_over_lines_, marks);
      for (const Match bytes : find_all(reading.text(), *expression_)) {
        const Match match = reading.elements_in(bytes);
        if (match.start != match.end || !is_literal_) view.add_origin(match, found);
      }
      if (!spaced_out_) continue;
      for (const Match bytes : find_all(reading.text(), *spaced_out_)) {
        const Match match = reading.elements_in(bytes);
        if (match.start != match.end && is_spaced_out(view, match)) view.add_origin(match, found);
      }
    }
  };
  const View plain = in_content_order(characters);
  const View seen = with_letters_as_seen(plain);
  for (const View* view : {&plain, &seen}) {
    search(*view);
    search(without_doubles(*view));
  }
  if (is_seen_from_right_) search(in_order_of_places(seen.size() == 0 ? plain : seen));
  if (may_have_readings_) search(without_readings(plain));
  merge_overlapping(found);
  return found;
}

Result<TextMatcher> build_matcher(std::string_view search_text, bool case_sensitive,
                                  bool use_regex) {
  const auto compile = [&](std::string_view pattern) -> Result<std::shared_ptr<const RE2>> {
    const std::string options = case_sensitive ? "" : "(?i)";
    auto expression = std::make_shared<const RE2>(options + std::string(pattern), RE2::Quiet);
    if (expression->ok()) return expression;
    return fail(RedactError::other("invalid pattern: " + expression->error()));
  };
  TextMatcher matcher;
  if (use_regex) {
    TRY_ASSIGN(matcher.expression_, compile(support::compose(search_text)));
    return matcher;
  }
  const std::string text = support::to_plain_letters(search_text);
  const std::u32string characters = support::to_utf32(text);
  matcher.is_literal_ = true;
  matcher.is_seen_from_right_ = support::has_right_to_left_letters(text);
  matcher.may_have_readings_ = std::ranges::any_of(characters, support::is_of_unspaced_script);
  // No edges of two lines are likely to spell so much.
  constexpr size_t kLongText = 10;
  matcher.runs_over_lines_ = characters.size() >= kLongText;
  TRY_ASSIGN(matcher.expression_, compile(pattern_in_any_order(text, R"([\x1D\x{AD}]?\x1E?)")));
  TRY_ASSIGN(matcher.spaced_out_,
             compile(pattern_in_any_order(text, R"([\x1D\x{AD}]?[\x1E\x1F]?)")));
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
