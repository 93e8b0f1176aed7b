#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "base/support/functional.h"
#include "edit/pdf-manip/scan/scan.h"
#include "edit/pdf-manip/text_edit/match.h"

namespace pdf_manip::text_edit {

// Tells which letters of a page a new text would have beside it. It gathers their places when it is
// first asked. Borrows the scan.
class CoveredLetters {
 public:
  explicit CoveredLetters(const text_run::Scan& scan) : scan_(scan) {}

  // Whether others in the line of the match are written from right to left. What is farther away is
  // in another cell. Taken for granted on a page with too much to look at.
  bool has_right_to_left_beside(const TextMatch& match);

  // These two say no on a page with too much to look at.
  //
  // Whether such a letter is part of the same word.
  bool touches_right_to_left(const TextMatch& match);
  // Whether such letters stand on both sides of the match or, where its line ends there, on one,
  // and the line starts on the right. What no blank joins to it is in another cell.
  bool is_in_line_from_right(const TextMatch& match);

 private:
  struct Letter {
    std::pair<double, double>
        place;  // the strip of the page that has its middle, and the x of that
    uint32_t glyph;
  };

  // Of what lies under `box` but not under `old_box`, how many more letters are written from right
  // to left than from left to right. Figures and signs are neither. Nothing if all is blank there,
  // with `counts_blanks` only where not even a blank is drawn, and 0 if there is too much to look
  // at.
  std::optional<std::ptrdiff_t> right_to_left_surplus(const geometry::Rect& box,
                                                      const geometry::Rect& old_box,
                                                      bool counts_blanks = false);
  // Whether most letters within this many em to the right of the match, or to its left if that is
  // negative, are written from right to left.
  bool has_right_to_left_within(const TextMatch& match, double distance);
  // Whether such a glyph, which can be a blank, stands next to the match: to its right or, if the
  // direction is negative, to its left.
  bool touches(const TextMatch& match, int direction,
               support::FunctionRef<bool(const text_run::Glyph&)> counts);
  // Whether the line ends on the right where others do, and not rather on the left.
  bool starts_on_right(const TextMatch& match);
  // How many lines above and below the match end where its own does: on the right or, if the
  // direction is negative, on the left.
  std::ptrdiff_t lines_sharing_end(const TextMatch& match, int direction);
  // What shows of the letter, if anything does.
  std::optional<geometry::Rect> box_of(const text_run::Glyph& glyph) const;
  void gather();
  // Visits those whose middle lies in the area. Gives up on a heap of letters, as each text in it
  // would visit them all.
  bool visit_letters(const geometry::Rect& area,
                     support::FunctionRef<void(const text_run::Glyph&)> visit);

  // For all words of the page, as each could go through a heap.
  static constexpr uint64_t kMostStepsOnPage = 100'000;

  const text_run::Scan& scan_;
  std::optional<std::vector<Letter>> letters_;  // by their places
  uint64_t steps_ = 0;                          // of all visits to them
};

}  // namespace pdf_manip::text_edit
