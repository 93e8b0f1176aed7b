// The regular expressions for a search text that is meant literally.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace pdf_redact::search_redact {

// They find the text however it is printed: with any white space or gap for its white space, any
// kind of each character, and the vowel points on its Arabic or Hebrew letters if it has none.
// `within_words` is what else may stand between its letters, as it is written in a class.
class LiteralPatterns {
 public:
  // The text is in plain letters, but with soft hyphens. With `has_all_points` its letters have no
  // vowel points but their own, which leaves room for the words of a whole page.
  LiteralPatterns(std::string_view text, bool case_sensitive, bool has_all_points);

  std::string as_typed(std::string_view within_words) const;
  // Right-to-left letters are sought in both directions.
  std::string in_any_order(std::string_view within_words) const;
  // For a text without such letters, as it may stand among them.
  std::string among_right_to_left(std::string_view within_words) const;

 private:
  enum class Direction { AsRead, AsItStands };

  std::string pattern_of(std::string_view order, Direction direction,
                         std::string_view within_words) const;
  std::string pattern_of_any(std::span<const std::string> orders,
                             std::string_view within_words) const;
  std::string letter(char32_t c) const;

  std::string text_;
  bool case_sensitive_;
  bool has_word_;                    // otherwise its signs mean just themselves
  std::string points_;               // that may stand beside its letters, as in a class
  std::vector<std::string> orders_;  // the first one is that in which the text is read
};

// Some write these points, and others do not. A text without a letter or digit keeps them.
std::string without_arabic_vowel_points(std::string_view text);

}  // namespace pdf_redact::search_redact
