// The ways to read the characters of a page in search of a text.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "edit/pdf-manip/scan/view.h"
#include "edit/pdf-redact/matcher.h"

namespace pdf_redact::search_redact {

using pdf_manip::text_run::ElementRange;
using pdf_manip::text_run::share_a_line;
using pdf_manip::text_run::View;

// Adds what these elements are on the page. That includes what lies between, unless the view is in
// another order or leaves out copies.
void add_origin(const View& view, ElementRange range, std::vector<Match>& found);

// Nothing if these would not differ from the view:
// The letters of each ligature as they are seen.
std::optional<View> with_letters_as_seen(const View& view);
// One letter for those that are struck over each other to make them look bold.
std::optional<View> without_doubles(const View& view);
// A part of the text once if its letters are repeated right after it, in nearly the same place: so
// slides draw shadows, and the next part of a word comes only after that.
std::optional<View> without_shadows(const View& view);
// Without the hamzas (U+0654) that take no width. Some producers set them so high that they make a
// line of their own. TeX draws them before their letters. Where these can have one, there is a
// second view, in which they do.
std::vector<View> without_high_hamzas(const View& view);
// Without the small kana between the characters that tell how they are read.
std::optional<View> without_ruby(const View& view);
// Without the numbers of the lines, if these are numbered.
std::optional<View> without_line_numbers(const View& view);

// In em. A sixth of one, as it is set within "St. John", and some more as the cells may be lower.
inline constexpr double kThinSpace = 0.185;

// Whether a reader sees a blank before the character although the page joins it to the one before.
// The words of a tight line may stand no farther apart than the letters of a loose one, so the gaps
// between the letters around it must tell.
bool follows_narrow_blank(const View& view, size_t i);

// Whether the letters of a match that has gaps in it are those of a spaced-out word, all parted or
// all at one pitch or all as far apart, and not the edges of words or numbers that stand beside
// each other.
bool is_spaced_out(const View& view, ElementRange match);
// Whether the line goes on before or after a part of it with no wider a gap than within the part,
// as a row of cells does, and not a spaced-out title.
bool is_part_of_row(const View& view, ElementRange part);

// What a text has where the page parts its characters by position alone.
struct Marks {
  std::string_view gap;
  // In place of a gap if one word can run on: the characters are close, or a line ends as within a
  // word.
  std::string_view seam;
  // In place of a line end and the hyphen before it, from which a word may go on.
  std::string_view hyphen;
  // Besides these, where the view goes on with the line above.
  std::string_view line_above;
};

// A view as UTF-8, and the way back.
class ViewText {
 public:
  // With `runs_over_lines` a word can run on over any line end, even without a hyphen.
  ViewText(const View& view, bool runs_over_lines, const Marks& marks);

  std::string_view text() const { return text_; }
  // Those that start within these bytes.
  ElementRange elements_in(ByteRange bytes) const;
  // From the first of them, of which there must be one, to what follows.
  std::string_view text_of(ElementRange elements) const;

 private:
  bool join_broken_word(char32_t next, std::string_view hyphen);
  void cut(size_t size);
  size_t first_from(size_t offset) const;

  std::string text_;
  std::vector<uint32_t> starts_;  // by element
};

}  // namespace pdf_redact::search_redact
