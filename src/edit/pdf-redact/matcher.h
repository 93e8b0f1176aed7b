#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/support/functional.h"
#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/model.h"

namespace re2 {
class RE2;
}

namespace pdf_redact::search_redact {

// Bytes of a text.
struct ByteRange {
  size_t start = 0;
  size_t end = 0;  // exclusive

  friend bool operator==(const ByteRange&, const ByteRange&) = default;
};

// Characters of a page.
struct Match {
  size_t start = 0;
  size_t end = 0;  // exclusive
  // Whether this is no match of its own but a further part of one, which lies in several places.
  bool is_further_part = false;
  // Whether this is a number of over three digits, and within a longer one.
  bool is_part_of_number = false;

  friend auto operator<=>(const Match&, const Match&) = default;
};

// Takes the place of a match in a text that stays.
inline constexpr char32_t kBlackBox = U'█';

class BackwardMatches;

// A compiled search text. Any thread may use it.
class TextMatcher {
 public:
  // For texts that are stored as they are read. There a part of a word that has the search text
  // backwards is no match.
  //
  // From left to right and without overlap. Empty matches are included.
  std::vector<ByteRange> find_all(std::string_view text) const;
  // How many matches the text holds that are not empty.
  size_t count_in(std::string_view text) const;
  bool is_in(std::string_view text) const { return count_in(text) > 0; }
  bool is_in_any(std::span<const std::string> texts) const;
  // For those behind links. A mail address is found there in capitals too.
  bool is_in_any_address(std::span<const std::string> addresses) const;

  // An order in which those that find the same in a text are equal.
  friend bool operator<(const TextMatcher& a, const TextMatcher& b);

  // The text with one black box in the place of each match.
  std::string black_out(std::string_view text) const;

  // For the text of a glyph, which may have its letters in either order.
  bool is_in_glyph(std::string_view text) const;

  // Whether the text has digits and no letter.
  bool is_number() const { return is_number_; }
  // For numbers without the text around them, which may have had right-to-left letters. A part of a
  // longer one does not count.
  bool is_among(std::string_view numbers) const;
  // Whether to seek the text as other readers copy it, too, where a font misnames its glyphs. That
  // of a number can be what another place shows, so it is not sought at first.
  bool seeks_misnomers() const { return seeks_misnomers_; }
  void seek_misnomers() { seeks_misnomers_ = true; }
  // Whether the text has no right-to-left letters, but brackets that some fonts call by each
  // other's name.
  bool has_turnable_brackets() const { return has_turnable_brackets_; }

  // In order. Many files part their words by position alone, and others space out their letters or
  // strike each twice, so there are several ways to read them. What more than one finds is one
  // match. What `backwards` contains is none.
  std::vector<Match> find_among(std::span<const PositionedChar> characters,
                                BackwardMatches* backwards = nullptr) const;
  // Empty if no match can be told from one that has the text backwards.
  std::u32string_view letters_to_judge() const { return letters_to_judge_; }

 private:
  friend Result<TextMatcher> build_matcher(std::string_view, bool, bool);

  TextMatcher() = default;
  // The search goes on from the second letter of what `is_match` refuses, if there is one.
  std::vector<ByteRange> find_all(
      std::string_view text, const re2::RE2& expression,
      support::FunctionRef<bool(ByteRange)> is_match = [](ByteRange) { return true; }) const;

  std::shared_ptr<const re2::RE2> expression_;
  // Finds the letters of a literal text also where gaps part them, as in some headings. Null if
  // that would find others.
  std::shared_ptr<const re2::RE2> spaced_out_;
  // Finds a literal text without right-to-left letters as it may stand among such. Null for others.
  std::shared_ptr<const re2::RE2> among_right_to_left_;
  // Finds a literal text just as it is typed. Null if it has right-to-left letters alone.
  std::shared_ptr<const re2::RE2> as_typed_;
  // Finds a mail address in capitals or not. Null for other texts.
  std::shared_ptr<const re2::RE2> address_;
  std::u32string letters_to_judge_;
  // Whether it was copied from a reader that turns lam and alef.
  bool has_turned_article_ = false;
  bool is_literal_ = false;
  // Whether this is a literal text with letters or digits, and signs that may be wide on the page.
  bool has_sign_ = false;
  // Whether this is a text of right-to-left letters alone.
  bool is_word_from_right_ = false;
  bool is_number_ = false;
  bool is_long_number_ = false;
  bool seeks_misnomers_ = false;
  bool has_turnable_brackets_ = false;
  // Whether this is a right-to-left text, to be sought by the places of its letters too.
  bool is_seen_from_right_ = false;
  // Whether the page may show, between the characters, how they are read.
  bool may_have_ruby_ = false;
  // Whether any line may end within a match, even without a hyphen.
  bool runs_over_lines_ = false;
};

Result<TextMatcher> build_matcher(std::string_view search_text, bool case_sensitive,
                                  bool use_regex);

}  // namespace pdf_redact::search_redact
