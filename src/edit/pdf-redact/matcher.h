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

// A compiled search text. Any thread may use it.
class TextMatcher {
 public:
  explicit TextMatcher(std::shared_ptr<const re2::RE2> expression)
      : expression_(std::move(expression)) {}

  // Byte offsets, from left to right and without overlap. Empty matches are included.
  std::vector<Match> find_all(std::string_view text) const;

  // Whether the text holds a match that is not empty.
  bool is_in(std::string_view text) const;

  // Indexes of characters, in order. Many files part their words by position alone, and others
  // leave gaps inside words, so the characters are read both as they come and with a blank at each
  // gap and line change. What both readings find is one match.
  std::vector<Match> find_among(std::span<const PositionedChar> characters) const;

 private:
  std::shared_ptr<const re2::RE2> expression_;
};

Result<TextMatcher> build_matcher(std::string_view search_text, bool case_sensitive,
                                  bool use_regex);

}  // namespace pdf_redact::search_redact
