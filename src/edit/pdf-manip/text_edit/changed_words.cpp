#include "edit/pdf-manip/text_edit/changed_words.h"

#include <algorithm>
#include <ranges>

#include "base/support/printed_kinds.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {
namespace {

bool is_any_blank(char32_t c) { return c == kLineEnd || support::is_whitespace(c); }

// Whether it is the hyphen or the line end within a word that goes on in the next line.
bool breaks_word(std::u32string_view text, size_t i) {
  const size_t line_end = support::is_hyphen(text[i]) ? i + 1 : i;
  return line_end >= 2 && line_end + 1 < text.size() &&
         (text[line_end] == kLineEnd || text[line_end] == U'\n') &&
         support::is_hyphen(text[line_end - 1]) && support::is_alphabetic(text[line_end - 2]) &&
         support::is_alphabetic(text[line_end + 1]);
}

bool make_word(char32_t a, char32_t b) {
  if (is_any_blank(a) || is_any_blank(b)) return is_any_blank(a) && is_any_blank(b);
  return support::is_letter_or_digit(a) && support::is_letter_or_digit(b) &&
         !support::is_ideograph(a) && !support::is_ideograph(b) && !support::are_set_apart(a, b);
}

// The same for all signs that people type as one. Which quotation mark or dash a new text means has
// been found out before.
char32_t comparable(char32_t c) {
  const char32_t typed = support::typed_sign(c);
  return typed == U'\'' || typed == U'"' || typed == U'-' ? c : typed;
}

// More than 0 if the first word that is none but signs is written from right to left, and less if
// it is not, as a number.
int direction_of(auto words) {
  for (const Word& word : words) {
    for (const char32_t c : word.text) {
      if (support::is_right_to_left(c)) return 1;
      if (support::is_left_to_right(c) || support::is_numeric(c)) return -1;
    }
  }
  return 0;
}

// A word that both texts have.
struct Pair {
  size_t old_word;
  size_t new_word;
};

// Few people type vowel points.
bool are_alike(const Word& old_word, const Word& new_word) {
  return old_word.text == new_word.text || old_word.letters == new_word.text;
}

// Of a longest common sequence.
std::vector<Pair> common_words(std::span<const Word> old_words, std::span<const Word> new_words) {
  // Every word that stays counts more than all blanks, and a blank more than all words that can
  // take each other's place: "3月14日" to "4月3日" keeps the "月" and not the "3".
  constexpr uint32_t kWord = 1 << 20;
  constexpr uint32_t kBlank = 1 << 10;
  constexpr uint32_t kSubstitute = 1;
  constexpr size_t kMostSteps = 1 << 17;
  constexpr size_t kMostWords = 1 << 10;
  constexpr uint64_t kWorkPerStep = 10;
  const size_t width = new_words.size() + 1;
  const size_t steps = old_words.size() * new_words.size();
  if (steps > kMostSteps || std::min(old_words.size(), new_words.size()) >= kMostWords) return {};
  support::spend_work(kWorkPerStep * steps);

  const auto value = [&](size_t i, size_t j) {
    const bool is_blank = old_words[i].is_blank();
    if (are_alike(old_words[i], new_words[j])) return is_blank ? kBlank : kWord;
    return is_blank || new_words[j].is_blank() ? 0 : kSubstitute;
  };
  // What the words from these on have in common.
  std::vector<uint32_t> best((old_words.size() + 1) * width);
  for (size_t i = old_words.size(); i-- > 0;) {
    for (size_t j = new_words.size(); j-- > 0;) {
      const uint32_t* const here = &best[i * width + j];
      best[i * width + j] = std::max({here[1], here[width], here[width + 1] + value(i, j)});
    }
  }

  std::vector<Pair> pairs;
  for (size_t i = 0, j = 0; i < old_words.size() && j < new_words.size();) {
    const uint32_t* const here = &best[i * width + j];
    if (*here == here[width + 1] + value(i, j)) {
      if (are_alike(old_words[i], new_words[j])) pairs.push_back({i, j});
      ++i;
      ++j;
    } else if (*here == here[width]) {
      ++i;
    } else {
      ++j;
    }
  }
  return pairs;
}

// The same with what the texts start and end with.
std::vector<Pair> kept_words(std::span<const Word> old_words, std::span<const Word> new_words) {
  const size_t shorter = std::min(old_words.size(), new_words.size());
  size_t start = 0;
  while (start < shorter && are_alike(old_words[start], new_words[start])) ++start;
  size_t end = 0;
  while (start + end < shorter && are_alike(old_words.rbegin()[end], new_words.rbegin()[end])) {
    ++end;
  }

  std::vector<Pair> pairs;
  for (size_t i = 0; i < start; ++i) pairs.push_back({i, i});
  for (const auto& [i, j] :
       common_words(old_words.subspan(start, old_words.size() - end - start),
                    new_words.subspan(start, new_words.size() - end - start))) {
    pairs.push_back({start + i, start + j});
  }
  for (size_t i = end; i > 0; --i) pairs.push_back({old_words.size() - i, new_words.size() - i});
  return pairs;
}

}  // namespace

std::vector<Word> words_of(std::u32string_view text, uint32_t start) {
  std::vector<Word> words;
  char32_t last = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char32_t c = text[i];
    const bool is_unseen = c == kSeam || support::is_ignorable(c) || breaks_word(text, i);
    const bool is_part = is_unseen || (support::is_mark(c) && !is_any_blank(last));
    if (words.empty() || !(is_part || make_word(last, c))) {
      words.push_back({.start = start, .end = start});
    }
    Word& word = words.back();
    word.end = ++start;
    if (!is_part) last = c;
    if (is_unseen) continue;
    if (is_any_blank(c)) {
      word.text = U" ";
    } else {
      word.text += comparable(c);
    }
  }
  for (Word& word : words) {
    word.text = support::to_utf32(support::to_plain_letters(support::to_utf8(word.text)));
    word.letters = word.text;
    std::erase_if(word.letters, support::is_vowel_point);
  }
  return words;
}

std::vector<ChangedWords> changed_words(std::span<const Word> old_words,
                                        std::span<const Word> new_words) {
  std::vector<Pair> kept = kept_words(old_words, new_words);
  // What lies before the pair of that index.
  const auto change_at = [&](size_t i) {
    const bool is_first = i == 0;
    const bool is_last = i == kept.size();
    return ChangedWords{.old_start = is_first ? 0 : kept[i - 1].old_word + 1,
                        .old_end = is_last ? old_words.size() : kept[i].old_word,
                        .new_start = is_first ? 0 : kept[i - 1].new_word + 1,
                        .new_end = is_last ? new_words.size() : kept[i].new_word};
  };
  const auto is_nothing = [](const ChangedWords& change) {
    return change.old_start == change.old_end && change.new_start == change.new_end;
  };
  const auto has_old_word = [&](const ChangedWords& change) {
    return !std::ranges::all_of(
        old_words.subspan(change.old_start, change.old_end - change.old_start), &Word::is_blank);
  };
  for (size_t i = 0; i <= kept.size() && !kept.empty();) {
    const ChangedWords change = change_at(i);
    if (is_nothing(change) || has_old_word(change)) {
      ++i;
      continue;
    }
    bool joins_next = i < kept.size() && (i == 0 || new_words[change.new_end - 1].is_blank() ||
                                          new_words[change.new_start - 1].is_blank());
    const int before = direction_of(new_words.first(change.new_start) | std::views::reverse);
    const int after = direction_of(new_words.subspan(change.new_end));
    if (before * after < 0) {
      const auto added = new_words.subspan(change.new_start, change.new_end - change.new_start);
      joins_next = direction_of(added) == after;
    }
    if (!joins_next) --i;
    kept.erase(kept.begin() + static_cast<std::ptrdiff_t>(i));
  }

  std::vector<ChangedWords> changes;
  for (size_t i = 0; i <= kept.size(); ++i) {
    const ChangedWords change = change_at(i);
    if (!is_nothing(change)) changes.push_back(change);
  }
  return changes;
}

}  // namespace pdf_manip::text_edit
