#include "edit/pdf-redact/matcher.h"

#include <re2/re2.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_redact::search_redact {
namespace {

using re2::RE2;
using tavorine_extract::text::Separation;

// Stands for gaps and line changes in a text. No page is expected to show it.
constexpr std::string_view kGapMark = "\x1F";

// Whether the character is struck over the one before it, to make that look bold.
bool is_double(const PositionedChar& before, const PositionedChar& character) {
  return character.ch == before.ch && character.glyph != before.glyph &&
         std::abs(character.box.x0 - before.box.x0) + std::abs(character.box.y0 - before.box.y0) <
             before.box.width() / 4;
}

// Characters as UTF-8, and the way back.
class Reading {
 public:
  // `gap` is written at each gap and line change that has no white space.
  Reading(std::span<const PositionedChar> characters, std::string_view gap, bool with_doubles) {
    text_.reserve(characters.size());
    starts_.reserve(characters.size());
    for (size_t i = 0; i < characters.size(); ++i) {
      const PositionedChar& character = characters[i];
      if (!with_doubles && i > 0 && is_double(characters[i - 1], character)) {
        starts_.push_back(starts_.back());
        continue;
      }
      if (i > 0 && character.separation != Separation::None &&
          !support::is_whitespace(character.ch) && !support::is_whitespace(characters[i - 1].ch)) {
        text_ += gap;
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

// An expression for this text alone, except that any white space or gap will do for its white
// space, and that its letters may be spaced out.
std::string literal_pattern(std::string_view text) {
  std::string pattern;
  std::optional<bool> follows_space;  // nothing at the start
  while (!text.empty()) {
    const char32_t c = support::pop_code_point(text);
    const bool is_space = support::is_whitespace(c);
    if (!is_space) {
      if (follows_space == false) pattern += R"(\x1F?)";
      pattern += RE2::QuoteMeta(support::to_utf8(c));
    } else if (follows_space != true) {
      pattern += R"([\x1F\t-\r\x{85}\pZ]+)";
    }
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
  const bool has_doubles = std::ranges::adjacent_find(characters, is_double) != characters.end();
  std::vector<Match> matches;
  for (const std::string_view gap : gaps_) {
    for (const bool with_doubles : {true, false}) {
      if (!with_doubles && !has_doubles) continue;
      const Reading reading(characters, gap, with_doubles);
      for (const Match bytes : find_all(reading.text())) {
        const Match match = reading.characters_in(bytes);
        if (match.start != match.end || gap.empty()) matches.push_back(match);
      }
    }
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
  using Gaps = std::vector<std::string_view>;
  return TextMatcher(std::move(expression), use_regex ? Gaps{"", " "} : Gaps{kGapMark});
}

}  // namespace pdf_redact::search_redact
