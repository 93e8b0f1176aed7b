#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/model.h"

namespace re2 {
class RE2;
}

namespace pdf_redact::search_redact {

struct Match {
  size_t start = 0;
  size_t end = 0;  // exclusive

  friend auto operator<=>(const Match&, const Match&) = default;
};

// A way to look for a search text among the characters of a page.
struct SearchPass {
  std::shared_ptr<const re2::RE2> expression;
  // Stands between characters wherever the page parts them by position alone.
  std::string_view gap;
  // Stands there instead if one word can run on: they touch, or a line ends as within a word.
  std::string_view seam;
  // Whether any line may end within a word.
  bool runs_over_lines = false;
  // Whether this finds words that are spaced out, as in some headings.
  bool is_spaced_out = false;
};

// A compiled search text. Any thread may use it.
class TextMatcher {
 public:
  // The first pass also serves for plain text.
  explicit TextMatcher(std::vector<SearchPass> passes) : passes_(std::move(passes)) {}

  // Byte offsets, from left to right and without overlap. Empty matches are included.
  std::vector<Match> find_all(std::string_view text) const {
    return find_all(text, *passes_.front().expression);
  }

  // Whether the text holds a match that is not empty.
  bool is_in(std::string_view text) const;

  // Indexes of characters, in order. Many files part their words by position alone, and others
  // space out their letters or strike each twice, so there are several ways to read them. What more
  // than one finds is one match.
  std::vector<Match> find_among(std::span<const PositionedChar> characters) const;

 private:
  static std::vector<Match> find_all(std::string_view text, const re2::RE2& expression);

  std::vector<SearchPass> passes_;
};

Result<TextMatcher> build_matcher(std::string_view search_text, bool case_sensitive,
                                  bool use_regex);

}  // namespace pdf_redact::search_redact
