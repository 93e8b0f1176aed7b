#include "edit/pdf-manip/text_edit/changed_words.h"

#include <gtest/gtest.h>

#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {
namespace {

// Such as "[Ada>Eve] Quill".
std::string changes_in(std::u32string old_text, std::string_view new_text) {
  std::ranges::replace(old_text, U'\n', kLineEnd);
  const std::u32string text = support::to_utf32(new_text);
  const std::vector<Word> old_words = words_of(old_text);
  const std::vector<Word> new_words = words_of(text);
  std::u32string shown;
  const auto show = [&](std::u32string_view from, std::span<const Word> words, size_t first,
                        size_t end) {
    if (first < end)
      shown += from.substr(words[first].start, words[end - 1].end - words[first].start);
  };
  size_t done = 0;
  for (const auto& [old_start, old_end, new_start, new_end] : changed_words(old_words, new_words)) {
    show(old_text, old_words, done, old_start);
    shown += U'[';
    show(old_text, old_words, old_start, old_end);
    shown += U'>';
    show(text, new_words, new_start, new_end);
    shown += U']';
    done = old_end;
  }
  show(old_text, old_words, done, old_words.size());
  std::ranges::replace(shown, kLineEnd, U'\n');
  return support::to_utf8(shown);
}

TEST(ChangedWords, AreAllThatDiffer) {
  const struct {
    std::u32string old_text;
    std::string_view new_text, expected;
  } cases[] = {
      {U"Ada Quill", "Ada Quill", "Ada Quill"},
      {U"Ada\nM.  Quill", "Ada M. Smith", "Ada\nM.  [Quill>Smith]"},
      {U"12.03.2027", "13.03.2028", "[12>13].03.[2027>2028]"},
      {U"d’Orsay", "d’Orly", "d’[Orsay>Orly]"},
      {U"Stra\u00ADße x", "Straße y", "Stra\u00ADße [x>y]"},
      // As other readers copy them.
      {U"first café x", "ﬁrst cafe\u0301 y", "first café [x>y]"},
      // As a keyboard has them.
      {U"9:00〜17:30, 5 µm", "9:00~18:30, 5 μm", "9:00〜[17>18]:30, 5 µm"},
      {U"exam-\nple text", "example word", "exam-\nple [text>word]"},
      {U"हिन्दी पाठ", "हिन्दी लेख", "हिन्दी [पाठ>लेख]"},
      // Nobody types tatweels, and few people vowel points.
      {U"صـالحی آن", "صالحی این", "صـالحی [آن>این]"},
      {U"סֵפֶר חָדָשׁ", "ספר ישן", "סֵפֶר [חָדָשׁ>ישן]"},
      {U"סֵפֶר חָדָשׁ", "סַפָּר חדש", "[סֵפֶר>סַפָּר] חָדָשׁ"},
      // Ideographs stand alone, and no other letters go on beside those of another script.
      {U"2027年3月14日", "2027年4月3日", "2027年[3>4]月[14>3]日"},
      {U"東京都", "東海都", "東[京>海]都"},
      {U"ページにLinux", "ページにexample", "ページに[Linux>example]"},
      {U"서버3", "서버4", "서버[3>4]"},
      // What stays is words rather than blanks, and what can changes in place.
      {U"the old red house", "red door of mine", "[the old >]red [house>door of mine]"},
      {U"14/3/2027", "3/4/2028", "[14>3]/[3>4]/[2027>2028]"},
      {U"Ada Quill", "Eve Smith", "[Ada>Eve] [Quill>Smith]"},
      // What is new comes with a word beside it, and what goes does not.
      {U"Ada Quill", "Ada M. Quill", "Ada [Quill>M. Quill]"},
      {U"Ada", "Ada Quill", "[Ada>Ada Quill]"},
      {U"Quill", "Ada Quill", "[Quill>Ada Quill]"},
      {U"Fee: 5", "Fee: -5", "Fee: [5>-5]"},
      {U"main()", "main.c()", "[main>main.c]()"},
      {U"3-4", "3 - 4", "3[-> - ]4"},
      {U"3 4", "3-4", "[3 >3-]4"},
      {U"3 - 4", "3-4", "[3 - >3-]4"},
      {U"מערכות UNIX", "מערכות גם UNIX", "[מערכות >מערכות גם ]UNIX"},
      {U"מערכות UNIX", "מערכות my UNIX", "מערכות [UNIX>my UNIX]"},
      {U"מחיר 5,678", "מחיר חדש 5,678", "[מחיר >מחיר חדש ]5,678"},
      {U"the old man", "the man", "the [old >]man"},
      {U"the old, man", "the, man", "the[ old>], man"},
      {U"old", "", "[old>]"},
  };
  for (const auto& [old_text, new_text, expected] : cases) {
    EXPECT_EQ(changes_in(old_text, new_text), expected) << support::to_utf8(old_text);
  }
}

// A comparison of all words with all others would take long.
TEST(ChangedWords, AreAllBetweenTheEndsOfLongTexts) {
  std::u32string text = U" 2";
  for (int i = 0; i < 20'000; ++i) text += U" 1";
  const support::WorkLimit limit(10'000'000);
  const std::vector<Word> old_words = words_of(U"from 3" + text + U" to");
  const std::vector<Word> new_words = words_of(U"from" + text + U" 3 to");
  // The first word stays, and so does the last one with its blank.
  const ChangedWords all{2, old_words.size() - 2, 2, new_words.size() - 2};
  EXPECT_EQ(changed_words(old_words, new_words), std::vector{all});
}

}  // namespace
}  // namespace pdf_manip::text_edit
