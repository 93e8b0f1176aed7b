#include "edit/pdf-redact/matcher.h"

#include <re2/re2.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_redact::search_redact {
namespace {

using re2::RE2;
using tavorine_extract::text::Separation;

// Whether the character is struck over the one before it, to make that look bold.
bool is_double(const PositionedChar& before, const PositionedChar& character) {
  return character.ch == before.ch && character.glyph != before.glyph &&
         std::abs(character.box.x0 - before.box.x0) + std::abs(character.box.y0 - before.box.y0) <
             before.box.width() / 4;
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
bool runs_on(std::span<const PositionedChar> characters, size_t i, bool over_line_ends) {
  // A sixth of an em, as it is set within "St. John", and some more as the cells may be lower.
  constexpr double kThinSpace = 0.185;
  const PositionedChar& before = characters[i - 1];
  const PositionedChar& character = characters[i];
  const bool are_close = !is_apart(before, character) || gap_in_em(before, character) < kThinSpace;
  if (are_close && share_a_line(before.box, character.box)) return true;
  if (character.separation != Separation::NewLine) return false;
  if (over_line_ends || support::is_of_unspaced_script(before.ch) ||
      support::is_of_unspaced_script(character.ch)) {
    return true;
  }
  // A double name ends a line at its hyphen. A dash that stands alone is a cell of a table.
  return i > 1 && before.separation == Separation::None &&
         !support::is_whitespace(characters[i - 2].ch) && !support::is_alphanumeric(before.ch) &&
         !support::is_mark(before.ch);
}

// With the letters of each ligature as they are seen, or nothing if that makes no difference.
std::vector<PositionedChar> with_letters_as_seen(std::span<const PositionedChar> characters) {
  std::vector<PositionedChar> changed;
  std::u32string letters;
  for (size_t start = 0, end = 0; start < characters.size(); start = end) {
    letters.clear();
    for (; end < characters.size() && characters[end].glyph == characters[start].glyph; ++end) {
      letters += characters[end].ch;
    }
    if (letters.size() == 1) continue;
    const std::u32string seen = pdf_manip::text_run::letters_as_seen(letters);
    if (seen == letters) continue;
    if (changed.empty()) changed.assign(characters.begin(), characters.end());
    for (const char32_t c : seen) changed[start++].ch = c;
  }
  return changed;
}

// Characters in the order of their places: each line from left to right, and the lowest line first.
// So stands a right-to-left text as it is seen, even where it goes on in the next line, however a
// producer orders its words.
class SeenLines {
 public:
  explicit SeenLines(std::span<const PositionedChar> from) {
    for (size_t i = 0; i < from.size(); ++i) {
      if (from[i].box.is_finite()) origins_.push_back(i);
    }
    const auto x_of = [&](size_t i) { return from[i].box.center().x; };
    const auto y_of = [&](size_t i) { return from[i].box.center().y; };
    std::ranges::stable_sort(origins_, {}, y_of);
    for (auto line = origins_.begin(), next = line; line != origins_.end(); line = next) {
      const double top = y_of(*line) + from[*line].box.height() / 2;
      next = std::find_if(line + 1, origins_.end(), [&](size_t i) { return y_of(i) > top; });
      std::stable_sort(line, next, [&](size_t a, size_t b) { return x_of(a) < x_of(b); });
      for (auto i = line; i != next; ++i) {
        PositionedChar& character = characters_.emplace_back(from[*i]);
        character.separation = i == line                                  ? Separation::NewLine
                               : is_apart(from[*std::prev(i)], character) ? Separation::Gap
                                                                          : Separation::None;
      }
    }
  }

  std::span<const PositionedChar> characters() const { return characters_; }

  // Adds the parts that a match among these has where they came from.
  void add_parts(Match match, std::vector<Match>& parts) const {
    std::vector<size_t> places(origins_.begin() + static_cast<ptrdiff_t>(match.start),
                               origins_.begin() + static_cast<ptrdiff_t>(match.end));
    std::ranges::sort(places);
    for (size_t i = 0; i < places.size(); ++i) {
      if (i == 0 || places[i] != parts.back().end) parts.push_back({places[i], places[i]});
      ++parts.back().end;
    }
  }

 private:
  std::vector<PositionedChar> characters_;
  std::vector<size_t> origins_;
};

// Characters without the small kana between them that tell how they are read, and where they came
// from.
class WithoutReadings {
 public:
  explicit WithoutReadings(std::span<const PositionedChar> from) {
    for (size_t i = 0; i < from.size(); ++i) {
      size_t next = i;
      while (next < from.size() && !origins_.empty() &&
             is_small_kana(characters_.back(), from[next])) {
        ++next;
      }
      const bool goes_on = next > i && next < from.size() &&
                           !is_apart(characters_.back(), from[next]) &&
                           share_a_line(characters_.back().box, from[next].box);
      if (goes_on) i = next;
      characters_.push_back(from[i]);
      origins_.push_back(i);
    }
  }

  std::span<const PositionedChar> characters() const { return characters_; }
  // With the kana in between.
  Match origin_of(Match match) const {
    return {origins_[match.start], origins_[match.end - 1] + 1};
  }

 private:
  static bool is_small_kana(const PositionedChar& before, const PositionedChar& character) {
    constexpr double kMaxScale = 0.7;
    return character.ch > 0x3040 && character.ch < 0x3100 &&
           character.box.height() < kMaxScale * before.box.height();
  }

  std::vector<PositionedChar> characters_;
  std::vector<size_t> origins_;
};

// What a text has where the page parts its characters by position alone.
struct Marks {
  std::string_view gap;
  // In place of a gap if one word can run on: the characters touch, or a line ends as within a
  // word.
  std::string_view seam;
  // In place of a line end and the hyphen before it, from which a word may go on.
  std::string_view hyphen;
};

// For literal texts. No page is expected to show them.
constexpr Marks kMarks = {"\x1F", "\x1E", "\x1D\x1E"};

// Characters as UTF-8, and the way back.
class Reading {
 public:
  Reading(std::span<const PositionedChar> characters, bool with_doubles, bool runs_over_lines,
          const Marks& marks) {
    text_.reserve(characters.size());
    starts_.reserve(characters.size());
    for (size_t i = 0; i < characters.size(); ++i) {
      const PositionedChar& character = characters[i];
      if (!with_doubles && i > 0 && is_double(characters[i - 1], character)) {
        starts_.push_back(starts_.back());
        continue;
      }
      if (i > 0 && character.separation != Separation::None &&
          !(character.separation == Separation::NewLine &&
            join_broken_word(character.ch, marks.hyphen)) &&
          !support::is_whitespace(character.ch) && !support::is_whitespace(characters[i - 1].ch)) {
        text_ += runs_on(characters, i, runs_over_lines) ? marks.seam : marks.gap;
      }
      starts_.push_back(text_.size());
      support::append_utf8(text_, character.ch);
    }
  }

  std::string_view text() const { return text_; }
  // The characters that start within these bytes.
  Match characters_in(Match bytes) const {
    return {first_from(bytes.start), first_from(bytes.end)};
  }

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
// space, with `between_letters` inside its words.
std::string literal_pattern(std::string_view text, std::string_view between_letters) {
  std::string pattern;
  std::optional<bool> follows_space;  // nothing at the start
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    const bool is_space = support::is_whitespace(c);
    if (!is_space) {
      if (follows_space == false) pattern += between_letters;
      pattern +=
          support::is_hyphen(c) ? R"([\x1D\x{AD}\x{2010}-])" : RE2::QuoteMeta(support::to_utf8(c));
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
// all at one pitch, and not the edges of words or numbers that stand beside each other.
bool is_spaced_out(std::span<const PositionedChar> characters, Match match) {
  constexpr double kMaxGapInEm = 2;
  constexpr double kMaxDriftInEm = 0.1;
  const auto is_parted = [&](size_t i) {
    return i == 0 || i == characters.size() || characters[i].separation != Separation::None ||
           support::is_whitespace(characters[i].ch) || support::is_whitespace(characters[i - 1].ch);
  };
  if (!is_parted(match.start) || !is_parted(match.end)) return false;

  bool are_all_parted = true;
  double shortest_step = std::numeric_limits<double>::infinity();
  double longest_step = 0;
  for (size_t i = match.start + 1; i < match.end; ++i) {
    const PositionedChar& before = characters[i - 1];
    const PositionedChar& character = characters[i];
    if (is_double(before, character)) continue;
    if (gap_in_em(before, character) > kMaxGapInEm) return false;
    are_all_parted &= is_parted(i);
    const double step =
        std::hypot(character.box.x0 - before.box.x0, character.box.y0 - before.box.y0);
    shortest_step = std::min(shortest_step, step);
    longest_step = std::max(longest_step, step);
  }
  return are_all_parted ||
         longest_step - shortest_step <= kMaxDriftInEm * characters[match.start].box.height();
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
  std::vector<Match> matches;
  // An empty view may have no address, and then neither has a match in it.
  const re2::StringPiece subject(text.empty() ? "" : text.data(), text.size());
  re2::StringPiece found;
  for (size_t from = 0; expression.Match(subject, from, text.size(), RE2::UNANCHORED, &found, 1);) {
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
  std::vector<Match> matches;
  const auto search = [&](std::span<const PositionedChar> seen, bool with_doubles,
                          const Marks& marks) {
    const Reading reading(seen, with_doubles, runs_over_lines_, marks);
    for (const Match bytes : find_all(reading.text(), *expression_)) {
      const Match match = reading.characters_in(bytes);
      if (match.start != match.end || !is_literal_) matches.push_back(match);
    }
    if (!spaced_out_) return;
    for (const Match bytes : find_all(reading.text(), *spaced_out_)) {
      const Match match = reading.characters_in(bytes);
      if (match.start != match.end && is_spaced_out(seen, match)) matches.push_back(match);
    }
  };
  const std::vector<PositionedChar> other = with_letters_as_seen(characters);
  for (const std::span seen : {characters, std::span<const PositionedChar>(other)}) {
    const bool has_doubles = std::ranges::adjacent_find(seen, is_double) != seen.end();
    for (const bool with_doubles : {true, false}) {
      if (seen.empty() || (!with_doubles && !has_doubles)) continue;
      if (is_literal_) {
        search(seen, with_doubles, kMarks);
      } else {
        search(seen, with_doubles, {"", "", ""});
        search(seen, with_doubles, {" ", " ", "-"});
        search(seen, with_doubles, {" ", " ", ""});
      }
    }
  }
  if (is_seen_from_right_) {
    const SeenLines lines(other.empty() ? characters : std::span<const PositionedChar>(other));
    const Reading reading(lines.characters(), /*with_doubles=*/true, runs_over_lines_, kMarks);
    for (const Match bytes : find_all(reading.text(), *expression_)) {
      lines.add_parts(reading.characters_in(bytes), matches);
    }
  }
  if (may_have_readings_) {
    const WithoutReadings text(characters);
    const Reading reading(text.characters(), /*with_doubles=*/true, runs_over_lines_, kMarks);
    for (const Match bytes : find_all(reading.text(), *expression_)) {
      const Match match = reading.characters_in(bytes);
      if (match.start != match.end) matches.push_back(text.origin_of(match));
    }
  }
  merge_overlapping(matches);
  return matches;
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
  TRY_ASSIGN(matcher.expression_, compile(pattern_in_any_order(text, R"(\x1D?\x1E?)")));
  TRY_ASSIGN(matcher.spaced_out_, compile(pattern_in_any_order(text, R"(\x1D?[\x1E\x1F]?)")));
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
