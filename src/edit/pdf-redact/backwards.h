// Right-to-left words are sought in both orders of their letters, as producers draw them from
// either side. So a match can be a part of another word that has the letters backwards. The letters
// of each glyph are sought in both orders too, and most fonts draw lam and alef as one. So a match
// can also be another word, in which alef comes after lam and not before it.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "edit/pdf-redact/page_views.h"
#include "edit/pdf-redact/plan/area_index.h"

namespace pdf_redact::search_redact {

// Some punctuation is written from right to left too, such as a maqaf or an Urdu full stop.
bool is_letter_from_right(char32_t c);

// The letters of a search text, without its blanks. Empty if its matches cannot be judged: it has
// others than right-to-left letters, reads the same from both sides, or was copied from a reader
// that turns the lam and alef of an article.
std::u32string letters_to_judge(std::u32string_view search_text);

// Whether a match in a text that is stored as it is read has the letters backwards and lies within
// a longer word. Whole words may be stored backwards.
bool is_part_backwards(std::string_view text, ByteRange match, std::u32string_view letters);

// Judges the matches on one page. Borrows its arguments.
class BackwardMatches {
 public:
  // `page` has the characters of the scan, in their places or with all lines set upright, and
  // `letters` come from the matcher.
  BackwardMatches(const Scan& scan, std::span<const PositionedChar> page, bool is_set_upright,
                  std::u32string_view letters)
      : scan_(scan), page_(page), is_set_upright_(is_set_upright), letters_(letters) {}

  // Whether the match lies within a longer word and shows the letters from left to right, has them
  // only because the lam and alef of a glyph changed places, or shows the words of a phrase in
  // another order. False if there is any doubt: some producers draw whole words backwards, and
  // others lay text unseen over or under a picture, in any order.
  bool contain(const View& view, ElementRange match);
  // Whether the match cuts a word and goes on in the next one. The blank between them is a thin one
  // only beside the cells of its font, which are high.
  bool run_over_blank(const View& view, ElementRange match);
  // Whether it has judged one to be such.
  bool has_any() const { return has_any_; }

 private:
  using Letters = std::span<const View::Element>;

  const PositionedChar& on_page(const View::Element& letter) const { return page_[letter.last]; }
  bool has_glyph_between(const Rect& a, const Rect& b);
  bool is_other_word(const View& view, ElementRange match);
  std::u32string read_from_right(Letters letters) const;
  std::u32string read_with_lam_turned(Letters letters) const;
  bool are_words_in_other_order(Letters letters);
  bool parts_lam_and_alef(const View& view, ElementRange match, Letters letters) const;
  bool go_on_to_right(const View::Element& first, const View::Element& second) const;
  bool is_seen_as_drawn(const View::Element& letter);
  bool is_under_image(const Rect& cell, const pdf_manip::text_run::Show& show);
  void set_lines();
  bool starts_line(size_t place) const;
  bool is_in_word(const View::Element& first, const View::Element& last);

  const Scan& scan_;
  std::span<const PositionedChar> page_;
  bool is_set_upright_;
  std::u32string_view letters_;
  bool has_any_ = false;
  // Made for the first match that needs them.
  std::optional<AreaIndex> images_;
  std::optional<AreaIndex> glyphs_;
  std::optional<View> lines_;
  std::vector<size_t> places_in_lines_;  // by character
};

}  // namespace pdf_redact::search_redact
