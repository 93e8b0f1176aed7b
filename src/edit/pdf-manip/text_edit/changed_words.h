// What a new text changes in an old one, word by word.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace pdf_manip::text_edit {

// A run of letters and digits, a run of blanks, an ideograph or a sign. Chinese, Japanese and
// Korean letters make no word with Latin ones or digits.
struct Word {
  bool is_blank() const { return text == U" "; }

  std::u32string text;     // a space for any blanks, and otherwise in plain letters
  std::u32string letters;  // the same without vowel points
  // Its characters in the text that it is from.
  uint32_t start = 0;
  uint32_t end = 0;  // exclusive
};

// For a text of which `start` characters come before this part. It can have the stand-ins of a
// PageText.
std::vector<Word> words_of(std::u32string_view text, uint32_t start = 0);

// Words that take the place of others, by their indexes. Ends are exclusive.
struct ChangedWords {
  friend bool operator==(const ChangedWords&, const ChangedWords&) = default;

  size_t old_start = 0;
  size_t old_end = 0;
  size_t new_start = 0;  // none for a deletion
  size_t new_end = 0;
};

// All that is not in a longest common sequence of the words. A new word in whose place there was
// none comes with an old one beside it, which tells how it is to look, and so does a blank that
// only one of the texts has. Texts that differ in very many words do so as a whole between their
// common start and end.
std::vector<ChangedWords> changed_words(std::span<const Word> old_words,
                                        std::span<const Word> new_words);

}  // namespace pdf_manip::text_edit
