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
  // Characters are read once for each of `gaps`, which stands between them wherever the page parts
  // them by position alone.
  TextMatcher(std::shared_ptr<const re2::RE2> expression, std::vector<std::string_view> gaps)
      : expression_(std::move(expression)), gaps_(std::move(gaps)) {}

  // Byte offsets, from left to right and without overlap. Empty matches are included.
  std::vector<Match> find_all(std::string_view text) const;

  // Whether the text holds a match that is not empty.
  bool is_in(std::string_view text) const;

  // Indexes of characters, in order. Many files part their words by position alone, and others
  // leave gaps inside words or strike each letter twice, so there are several ways to read them.
  // What more than one finds is one match.
  std::vector<Match> find_among(std::span<const PositionedChar> characters) const;

 private:
  std::shared_ptr<const re2::RE2> expression_;
  std::vector<std::string_view> gaps_;
};

Result<TextMatcher> build_matcher(std::string_view search_text, bool case_sensitive,
                                  bool use_regex);

}  // namespace pdf_redact::search_redact
