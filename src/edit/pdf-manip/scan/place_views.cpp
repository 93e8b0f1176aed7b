#include "edit/pdf-manip/scan/place_views.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>
#include <ranges>
#include <span>
#include <utility>

#include "base/support/printed_kinds.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_manip::text_run {
namespace {

using geometry::Rect;

bool starts_line(const View::Element& element) { return element.separation == Separation::NewLine; }

// Many programs draw a line from the right, in parts that can start within a word. Each starts with
// a blank that its first letter covers. Where parts are kept together, the blanks at the end of one
// can lie under another.
void drop_covered_blanks(View& lines) {
  constexpr double kWidestGap = 0.04;
  auto& elements = lines.elements;
  size_t kept = 0;
  size_t after_letter = 0;  // the last one of the line, or 0 if there is none yet
  for (size_t i = 0; i < elements.size(); ++i) {
    View::Element element = elements[i];
    if (starts_line(element)) after_letter = 0;
    if (!support::is_whitespace(element.ch)) {
      if (after_letter > 0 && after_letter < kept) {
        const PositionedChar before = lines[after_letter - 1];
        const PositionedChar letter = lines[i];
        const auto lies_elsewhere = [&](const View::Element& blank) {
          const Rect& box = lines.page[blank.last].box;
          return box.x1 < before.box.x0 || box.x0 > letter.box.x1;
        };
        if (gap_in_em(before, letter) < kWidestGap) {
          kept = after_letter;
          element.separation = Separation::Seam;
        } else if (is_apart(before, letter)) {
          const auto blanks = std::span(elements).subspan(after_letter, kept - after_letter);
          const size_t others = std::ranges::remove_if(blanks, lies_elsewhere).size();
          kept -= others;
          if (others > 0) element.separation = Separation::Gap;
        }
      }
      after_letter = kept + 1;
    }
    elements[kept++] = element;
  }
  elements.resize(kept);
}

// Those of the line that ends there, from right to left.
std::vector<ElementRange> cells_before(const View& lines, size_t end) {
  constexpr double kWidestGap = 1;  // in em
  std::vector<ElementRange> cells;
  for (size_t i = end; i-- > 0;) {
    const bool is_first = starts_line(lines.elements[i]);
    if (!is_first && !(gap_in_em(lines[i - 1], lines[i]) > kWidestGap)) continue;
    cells.push_back({i, std::exchange(end, i)});
    if (is_first) break;
  }
  return cells;
}

// Of its letters, as blanks may run on under the next cell.
Rect bounds_of(const View& lines, ElementRange cell) {
  std::optional<Rect> box;
  for (size_t i = cell.start; i < cell.end; ++i) {
    const PositionedChar character = lines[i];
    if (support::is_whitespace(character.ch)) continue;
    box = box ? box->unite(character.box) : character.box;
  }
  return box.value_or(lines[cell.start].box);
}

// Whether a text can go on from one cell to the next.
bool is_right_below(const Rect& next, const Rect& cell) {
  return next.x0 < cell.x1 && cell.x0 < next.x1 && cell.y0 - next.y1 < next.height();
}

bool end_together(const Rect& a, const Rect& b) {
  return std::abs(a.x1 - b.x1) < 0.1 * std::min(a.height(), b.height());
}

// Where text starts that has letters of both directions.
struct Direction {
  bool is_page_from_right;
  bool is_line_from_right;
  support::LatinTexts latin_texts = support::LatinTexts::FromRight;
};

// Adds the characters of a cell in the order in which they are read.
void add_as_read(std::span<const View::Element> cell, Direction direction, View& read) {
  std::string text;
  std::vector<const View::Element*> characters;  // null for the blank that a gap stands for
  for (const View::Element& element : cell) {
    if (element.separation == Separation::Gap) {
      text += ' ';
      characters.push_back(nullptr);
    }
    support::append_utf8(text, element.ch);
    characters.push_back(&element);
  }
  if (!support::has_right_to_left_letters(text) &&
      !(direction.is_page_from_right && support::is_in_turned_brackets(text))) {
    read.elements.insert(read.elements.end(), cell.begin(), cell.end());
    return;
  }
  const std::u32string letters = support::to_utf32(
      support::visual_to_logical(text, direction.is_line_from_right, direction.latin_texts));
  Separation separation = Separation::None;
  const std::vector<uint32_t> places =
      support::places_as_read(text, direction.is_line_from_right, direction.latin_texts);
  for (size_t i = 0; i < places.size(); ++i) {
    const View::Element* const character = characters[places[i]];
    if (character) {
      read.elements.push_back(*character);
      read.elements.back().ch = letters[i];
      read.elements.back().separation = separation;
    }
    separation = character ? Separation::None : Separation::Gap;
  }
}

bool has_more_letters_from_right(const View& view) {
  std::ptrdiff_t surplus = 0;
  for (const View::Element& element : view.elements) {
    surplus += support::is_right_to_left(element.ch) - support::is_left_to_right(element.ch);
  }
  return surplus > 0;
}

View as_read(const View& lines, Direction direction) {
  View read{.page = lines.page, .order = View::Order::OfReading, .copies = lines.copies};
  // Among English text, only lines that start at the same place on the right are a paragraph.
  const bool are_aligned = direction.is_line_from_right && !direction.is_page_from_right;
  std::optional<Rect> last;
  for (size_t end = lines.size(); end > 0;) {
    std::vector<ElementRange> cells = cells_before(lines, end);
    end = cells.back().start;
    if (!direction.is_page_from_right) std::ranges::reverse(cells);
    for (const ElementRange cell : cells) {
      const Rect box = bounds_of(lines, cell);
      const bool goes_on = last && cell.start == cells.front().start &&
                           is_right_below(box, *last) && (!are_aligned || end_together(box, *last));
      last = box;
      const size_t first = read.size();
      // What no text has keeps a match from going on.
      if (!goes_on) {
        const uint32_t place = lines.elements[cell.start].first;
        read.elements.push_back({0, Separation::None, place, place});
      }
      add_as_read(std::span(lines.elements).subspan(cell.start, cell.end - cell.start), direction,
                  read);
      read.elements[first].separation = Separation::NewLine;
    }
  }
  return read;
}

// One that is drawn as a letter and several dots.
struct Ligature {
  // Elements of a view. The first dots stand for all.
  size_t letter;
  size_t dots;
  // The texts of the outermost dots.
  char32_t left;
  char32_t right;
};

}  // namespace

View with_last_line_first(const View& view, LineOrder order, std::span<const double> starts) {
  View lines{.page = view.page, .order = View::Order::LastLineFirst, .copies = view.copies};
  auto& elements = lines.elements;
  const auto box_of = [&](const View::Element& element) { return view.page[element.last].box; };
  // The letters of one /ActualText share a place, and keep their order there.
  const auto place_of = [&](const View::Element& element) {
    const double x = starts.empty() ? box_of(element).center().x : starts[element.last];
    return std::pair(x, element.first);
  };
  const auto y_of = [&](const View::Element& element) { return box_of(element).center().y; };
  const auto at = [&](auto element) { return lines[element - elements.begin()]; };
  std::ranges::copy_if(view.elements, std::back_inserter(elements),
                       [&](const View::Element& element) { return box_of(element).is_finite(); });
  if (order == LineOrder::OfColumns) std::ranges::reverse(elements);
  for (auto column = elements.begin(), next = column; column != elements.end(); column = next) {
    // As they are drawn, each column or cell starts above the end of the one before it. So does a
    // raised letter, but not by as much.
    constexpr double kMaxRaise = 0.5;  // of a cell
    double top = -std::numeric_limits<double>::infinity();
    while (next != elements.end() && (order == LineOrder::OfPlaces ||
                                      y_of(*next) >= top - kMaxRaise * box_of(*next).height())) {
      top = std::max(top, y_of(*next));
      ++next;
    }
    std::ranges::stable_sort(column, next, {}, y_of);
  }
  for (auto line = elements.begin(), next = line; line != elements.end(); line = next) {
    // Every glyph bounds its line, as a large one can stand beside two. The cells of some fonts are
    // higher than their lines are apart.
    constexpr double kMaxRise = 1.0 / 3;  // of a cell
    double top = std::numeric_limits<double>::infinity();
    double bottom = -top;
    while (next != elements.end() && y_of(*next) <= top && y_of(*next) >= bottom) {
      const double rise = kMaxRise * box_of(*next).height();
      top = std::min(top, y_of(*next) + rise);
      bottom = std::max(bottom, y_of(*next) - rise);
      ++next;
    }
    std::ranges::sort(line, next, {}, place_of);
    line->separation = Separation::NewLine;
    for (auto i = line + 1; i != next; ++i) {
      i->separation = is_apart(at(i - 1), at(i)) ? Separation::Gap : Separation::None;
    }
  }
  drop_covered_blanks(lines);
  return lines;
}

std::vector<View> with_marks_on_letters(const View& view) {
  // In heights of a cell. This is the 0.75 em of pdf-engine/text/marks.cpp in the lowest cells.
  constexpr double kHighestDots = 0.7;
  const auto is_mark = [&](const View::Element& element) {
    return support::is_mark(element.ch) || view.page[element.last].box.width() == 0;
  };
  const auto box_of = [&](auto element) { return view.page[element->last].box; };
  const auto start = view.elements.begin();
  const auto end = view.elements.end();
  std::vector<View> moved;
  std::vector<Ligature> ligatures;
  for (auto mark = std::find_if(start, end, is_mark); mark != end;) {
    const auto letter = std::find_if_not(mark, end, is_mark);
    if (letter == end) break;
    const Rect box = box_of(letter);
    const bool follows_letter = mark != start && !support::is_whitespace(mark[-1].ch) &&
                                share_a_line(box_of(mark - 1), box);
    const double x_before =
        follows_letter ? box_of(mark - 1).center().x : -std::numeric_limits<double>::infinity();
    std::vector<size_t> dots;
    for (; mark != letter; ++mark) {
      const auto [x, y] = box_of(mark).center();
      const bool are_dots = !support::is_mark(mark->ch);
      const bool is_in_line = are_dots ? std::abs(y - box.center().y) <= kHighestDots * box.height()
                                       : share_a_line(box_of(mark), box);
      const bool is_over_letter = x >= box.x0 && x <= box.x1 && is_in_line;
      if (!is_over_letter || support::is_whitespace(mark->ch) || (!are_dots && x_before > x)) {
        continue;
      }
      if (moved.empty()) moved.push_back(view);
      moved[0].elements[mark - start].last = letter->last;
      if (are_dots) dots.push_back(mark - start);
    }
    if (dots.size() > 1) {
      const auto [left, right] = std::ranges::minmax(
          dots, {}, [&](size_t place) { return box_of(start + place).center().x; });
      ligatures.push_back(
          {static_cast<size_t>(letter - start), dots[0], start[left].ch, start[right].ch});
      for (const size_t place : dots | std::views::drop(1)) moved[0].elements[place].ch = 0;
    }
    mark = std::find_if(letter, end, is_mark);
  }
  if (ligatures.empty()) return moved;
  moved.push_back(moved[0]);
  for (const auto& [letter, dots, left, right] : ligatures) {
    // Mostly the left ones have the text of the second letter. If that is the text of the ligature,
    // too, the others have that of the first.
    char32_t& first = moved[0].elements[letter].ch;
    if (first == left) first = right;
    moved[0].elements[dots].ch = left;
    moved[1].elements[dots].ch = right;
  }
  for (View& letters : moved) {
    std::erase_if(letters.elements, [](const View::Element& element) { return element.ch == 0; });
  }
  return moved;
}

std::vector<View> in_reading_order(const View& lines) {
  const bool is_from_right = has_more_letters_from_right(lines);
  std::vector<View> views;
  const auto add = [&](Direction direction) {
    views.push_back(as_read(lines, direction));
    if (!direction.is_line_from_right) return;
    direction.latin_texts = support::LatinTexts::FromLeft;
    View other = as_read(lines, direction);
    if (!std::ranges::equal(views.back().elements, other.elements, {}, &View::Element::first,
                            &View::Element::first)) {
      views.push_back(std::move(other));
    }
  };
  add({.is_page_from_right = is_from_right, .is_line_from_right = is_from_right});
  if (!is_from_right) add({.is_page_from_right = false, .is_line_from_right = true});
  return views;
}

View with_lines_from_right_alone(View lines) {
  const auto is_from_right = [](const View::Element& element) {
    return support::is_right_to_left(element.ch) || support::is_arabic_or_persian_digit(element.ch);
  };
  const auto end = lines.elements.end();
  for (auto line = lines.elements.begin(), next = line; line != end; line = next) {
    next = std::find_if(line + 1, end, starts_line);
    if (std::any_of(line, next, is_from_right)) continue;
    std::for_each(line, next, [](View::Element& element) { element.ch = 0; });
  }
  return lines;
}

View with_lines_apart(const View& view) {
  View apart{.page = view.page, .order = view.order, .copies = view.copies};
  for (const View::Element& element : view.elements) {
    if (starts_line(element)) {
      apart.elements.push_back({0, Separation::NewLine, element.first, element.first});
    }
    apart.elements.push_back(element);
  }
  return apart;
}

}  // namespace pdf_manip::text_run
