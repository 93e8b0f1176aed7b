#include "edit/pdf-redact/matcher.h"

#include <re2/re2.h>

#include <algorithm>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_redact::search_redact {
namespace {

using re2::RE2;
using tavorine_extract::text::Separation;

// Characters as UTF-8, and the way back.
class Reading {
 public:
  Reading(std::span<const PositionedChar> characters, bool with_blanks) {
    text_.reserve(characters.size());
    starts_.reserve(characters.size());
    for (size_t i = 0; i < characters.size(); ++i) {
      const PositionedChar& character = characters[i];
      if (with_blanks && i > 0 && character.separation != Separation::None &&
          !support::is_whitespace(character.ch) && !support::is_whitespace(characters[i - 1].ch)) {
        text_.push_back(' ');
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
  size_t first_from(size_t offset) const {
    return std::ranges::lower_bound(starts_, offset) - starts_.begin();
  }

  std::string text_;
  std::vector<uint32_t> starts_;
};

// An expression for this text alone, except that any white space will do for its white space.
std::string literal_pattern(std::string_view text) {
  std::string pattern;
  bool follows_space = false;
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    const bool is_space = support::is_whitespace(c);
    if (!is_space) pattern += RE2::QuoteMeta(support::to_utf8(c));
    if (is_space && !follows_space) pattern += R"([\t-\r\x{85}\pZ]+)";
    follows_space = is_space;
  }
  return pattern;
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

std::vector<Match> TextMatcher::find_all(std::string_view text) const {
  std::vector<Match> matches;
  // An empty view may have no address, and then neither has a match in it.
  const re2::StringPiece subject(text.empty() ? "" : text.data(), text.size());
  re2::StringPiece found;
  for (size_t from = 0;
       expression_->Match(subject, from, text.size(), RE2::UNANCHORED, &found, 1);) {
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
  const auto matches = find_all(tavorine_extract::text::decompose_glyphs(text));
  return std::ranges::any_of(matches, [](const Match& match) { return match.start != match.end; });
}

std::vector<Match> TextMatcher::find_among(std::span<const PositionedChar> characters) const {
  if (characters.empty()) return {};
  std::vector<Match> matches;
  const Reading plain(characters, false);
  for (const Match bytes : find_all(plain.text())) matches.push_back(plain.characters_in(bytes));

  const Reading spaced(characters, true);
  if (spaced.text().size() == plain.text().size()) return matches;
  for (const Match bytes : find_all(spaced.text())) {
    const Match match = spaced.characters_in(bytes);
    if (match.start != match.end) matches.push_back(match);
  }
  merge_overlapping(matches);
  return matches;
}

Result<TextMatcher> build_matcher(std::string_view search_text, bool case_sensitive,
                                  bool use_regex) {
  std::string pattern = case_sensitive ? "" : "(?i)";
  // The page's ligatures are spelt out, so one in the search text would never be found.
  pattern += use_regex ? std::string(search_text)
                       : literal_pattern(tavorine_extract::text::decompose_glyphs(search_text));
  auto expression = std::make_shared<const RE2>(pattern, RE2::Quiet);
  if (!expression->ok()) return fail(RedactError::other("invalid pattern: " + expression->error()));
  return TextMatcher(std::move(expression));
}

}  // namespace pdf_redact::search_redact
