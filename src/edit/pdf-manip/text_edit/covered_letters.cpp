/*
 * Answers questions about the visible letters around a match, above all whether right-to-left text
 * lies there. The first search gathers the visible glyphs of the page in a list sorted by row and
 * x, which later ones reuse. Queries cut boxes beside the match with part_beside and go through
 * the letters there with visit_letters, which adds up its steps in steps_ over all queries. Once
 * these reach the limit for the page, has_right_to_left_beside answers yes, while
 * has_right_to_left_within and touches_right_to_left answer no.
 */
#include "edit/pdf-manip/text_edit/covered_letters.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <ranges>

#include "base/support/checked.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Rect;
using text_run::Glyph;

double row_at(double y) {
  constexpr double kRowHeight = 10;
  // Rounding down keeps the rows equally high on both sides of zero: 25 is in row 2 and -3 in row
  // -1.
  return std::floor(y / kRowHeight);
}

double area_of(const Rect& rect) { return rect.width() * rect.height(); }

bool is_level(const TextMatch& match) {
  return std::abs(match.transform.a) > std::abs(match.transform.b);
}

// The line from one end of the match on, between these distances in em. Negative ones are before
// it.
Rect part_beside(const TextMatch& match, double from, double to) {
  Rect box = match.bbox;
  const auto place = [&](double& start, double& end, double em) {
    // The sign of to picks the end to measure from. For a level box from 100 to 150 that is 10
    // high, 0 to 2 gives 150 to 170, and 0 to -2 gives 80 to 100.
    const double origin = to > 0 ? end : start;
    start = origin + std::min(from, to) * em;
    end = origin + std::max(from, to) * em;
  };
  if (is_level(match)) {
    place(box.x0, box.x1, box.height());
  } else {
    place(box.y0, box.y1, box.width());
  }
  return box;
}

}  // namespace

// Empty for a glyph whose box is not finite or has no visible part. gather leaves such glyphs out,
// so code that visits letters can dereference the result.
std::optional<Rect> CoveredLetters::box_of(const Glyph& glyph) const {
  const text_run::TextState& state = scan_.show_of(glyph).state;
  const Rect box = text_box(state, scan_.matrix_at(glyph), state.width(*glyph.code));
  return box.is_finite() ? scan_.seen_part(box, glyph) : std::nullopt;
}

void CoveredLetters::gather() {
  constexpr uint64_t kWorkPerGlyph = 100;
  support::spend_work(kWorkPerGlyph * scan_.glyphs.size());
  letters_.emplace();
  for (uint32_t i = 0; i < scan_.glyphs.size(); ++i) {
    const auto box = box_of(scan_.glyphs[i]);
    if (box) letters_->push_back({{row_at(box->center().y), box->center().x}, i});
  }
  // visit_letters finds its places by binary search and depends on this order.
  std::ranges::sort(*letters_, {}, &Letter::place);
}

// Visits letters whose centre lies between the x limits, in the rows that the area reaches. Rows
// can be taller than the area, so visitors check the height themselves where it matters. False
// means that it gave up at kMostSteps and part of the area may be unseen.
bool CoveredLetters::visit_letters(const Rect& area,
                                   support::FunctionRef<void(const Glyph&)> visit) {
  constexpr uint64_t kWorkPerLetter = 30;
  constexpr int kMostSteps = 1000;
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  if (!letters_) gather();
  const auto first_from = [&](double row, double x) {
    return std::ranges::lower_bound(*letters_, std::pair(row, x), {}, &Letter::place);
  };
  auto letter = first_from(row_at(area.y0), area.x0);
  for (int steps = 0; letter != letters_->end() && letter->place.first <= row_at(area.y1);
       ++steps) {
    if (steps == kMostSteps) return false;
    ++steps_;
    support::spend_work(kWorkPerLetter);
    const auto [row, x] = letter->place;
    if (x < area.x0) {
      letter = first_from(row, area.x0);
    } else if (x > area.x1) {
      // Goes on to the next row. For x from 50 to 80 in rows 2 and 3, the first letter past 80 in
      // row 2 leads to the start of row 3, and the branch above then leads to 50, so long rows
      // cost few steps.
      letter = first_from(row, kInfinity);
    } else {
      visit(scan_.glyphs[letter++->glyph]);
    }
  }
  return true;
}

std::optional<std::ptrdiff_t> CoveredLetters::right_to_left_surplus(const Rect& box,
                                                                    const Rect& old_box,
                                                                    bool counts_blanks) {
  // Of a letter. Its neighbours may touch it, and those above and below reach into its line.
  constexpr double kLeastShare = 0.25;
  // Stays empty as long as no letter counts, which has_right_to_left_beside takes for a gap.
  std::optional<std::ptrdiff_t> surplus;
  if (old_box.contains(box)) return surplus;
  // What is over twice as tall as the line lies behind the text.
  const double margin = std::min(box.width(), box.height());
  const bool saw_all = visit_letters(box.inflated(margin, margin), [&](const Glyph& glyph) {
    if (glyph.code->is_blank && !counts_blanks) return;
    const Rect own = *box_of(glyph);
    // What lies in the old text is taken off: a letter of area 40 with 15 in the box and 4 in the
    // old one covers 11, just over its quarter of 10.
    const double covered = area_of(own.intersect(box)) - area_of(own.intersect(old_box));
    if (!(covered > kLeastShare * area_of(own))) return;
    surplus = surplus.value_or(0) + support::right_to_left_surplus(glyph.code->text);
  });
  // After an unfinished search 0 means neither a gap nor more right-to-left letters than others.
  return saw_all ? surplus : 0;
}

bool CoveredLetters::has_right_to_left_beside(const TextMatch& match) {
  constexpr int kFarthest = 100;  // in em
  // From each end of the match on, up to the first gap.
  for (const int direction : {1, -1}) {
    for (int i = 0; i < kFarthest && steps_ < kMostStepsOnPage; ++i) {
      const Rect square = part_beside(match, direction * i, direction * (i + 1));
      const auto surplus = right_to_left_surplus(square, match.bbox, /*counts_blanks=*/true);
      if (!surplus) break;
      if (*surplus > 0) return true;
    }
  }
  return steps_ >= kMostStepsOnPage;
}

bool CoveredLetters::has_right_to_left_within(const TextMatch& match, double distance) {
  // An empty surplus compares as not greater than 0, so finding no letters gives false.
  return steps_ < kMostStepsOnPage &&
         right_to_left_surplus(part_beside(match, 0, distance), match.bbox) > 0;
}

bool CoveredLetters::touches(const TextMatch& match, int direction,
                             support::FunctionRef<bool(const Glyph&)> counts) {
  constexpr double kOverlap = 0.1;  // in em
  constexpr double kWidest = 2;
  // A point 0.1 em past the end, at half height: for a level box from 100 to 150 that is 10 high,
  // x is 151 or 99.
  const geometry::Point place = part_beside(match, 0, 2 * kOverlap * direction).center();
  bool found = false;
  visit_letters(part_beside(match, 0, kWidest * direction), [&](const Glyph& glyph) {
    found |= box_of(glyph)->contains(place) && counts(glyph);
  });
  return found;
}

bool CoveredLetters::touches_right_to_left(const TextMatch& match) {
  // Signs such as the Arabic question mark are written from the right, too.
  const auto is_such_letter = [](const Glyph& glyph) {
    return std::ranges::any_of(support::to_utf32(glyph.code->text), [](char32_t c) {
      return support::is_right_to_left(c) && support::is_alphabetic(c);
    });
  };
  return steps_ < kMostStepsOnPage &&
         (touches(match, -1, is_such_letter) || touches(match, 1, is_such_letter));
}

bool CoveredLetters::is_in_line_from_right(const TextMatch& match) {
  constexpr double kNearby = 2;  // reaches over the signs between two words
  const bool is_on_left = has_right_to_left_within(match, -kNearby);
  const bool is_on_right = has_right_to_left_within(match, kNearby);
  const auto is_anything = [](const Glyph&) { return true; };
  // Something must touch the match on a side where right-to-left letters prevail. If they do so on
  // one side alone, the ends of the lines around have to decide.
  return ((is_on_left && touches(match, -1, is_anything)) ||
          (is_on_right && touches(match, 1, is_anything))) &&
         ((is_on_left && is_on_right) || starts_on_right(match));
}

bool CoveredLetters::starts_on_right(const TextMatch& match) {
  if (!is_level(match)) return false;
  // Of lines that start on the left some can end at the same place by chance.
  const std::ptrdiff_t on_right = lines_sharing_end(match, 1);
  // A tie counts for the right: 2 and 2 is a yes, 2 on the right and 3 on the left a no.
  return on_right > 0 && on_right >= lines_sharing_end(match, -1);
}

std::ptrdiff_t CoveredLetters::lines_sharing_end(const TextMatch& match, int direction) {
  constexpr double kFarthest = 100;  // all in em
  constexpr double kWidestGap = 1;
  constexpr double kLinesAround = 3;
  constexpr double kTolerance = 0.2;
  const double em = match.bbox.height();
  const double middle = match.bbox.center().y;
  const auto line_of = [&](const Rect& letter) {
    return support::saturate_cast<int>((letter.center().y - middle) / (em / 2));
  };
  // The left end is the right one of the mirrored page.
  const auto turned = [&](const Rect& box) {
    // The x values trade places so that x0 stays the smaller. Mirroring twice gives the first box
    // back, which is how around gets back to the page below.
    return direction > 0 ? box : Rect{-box.x1, box.y0, -box.x0, box.y1};
  };

  std::vector<std::pair<double, double>> letters;  // of the line
  visit_letters(part_beside(match, 0, direction * kFarthest), [&](const Glyph& glyph) {
    const Rect own = turned(*box_of(glyph));
    if (line_of(own) == 0) letters.emplace_back(own.x0, own.x1);
  });
  std::ranges::sort(letters);
  double end = turned(match.bbox).x1;
  for (const auto& [x0, x1] : letters) {
    // At an em of 10 and an end of 150, letters from 155 to 165 and from 170 to 180 carry the end
    // to 180. One that starts at 200 is beyond the gap and no longer joins.
    if (x0 < end + kWidestGap * em) end = std::max(end, x1);
  }

  std::map<int, double> ends;  // of the other lines
  const Rect around = Rect{end, middle, end, middle}.inflated(em, kLinesAround * em);
  visit_letters(turned(around), [&](const Glyph& glyph) {
    const Rect own = turned(*box_of(glyph));
    if (const int line = line_of(own); line != 0) {
      double& other = ends.try_emplace(line, own.x1).first->second;
      other = std::max(other, own.x1);
    }
  });
  return std::ranges::count_if(ends | std::views::values, [&](double other) {
    // At an em of 10, ends less than 2 apart count as shared.
    return std::abs(other - end) < kTolerance * em;
  });
}

}  // namespace pdf_manip::text_edit
