#include "edit/pdf-redact/strips.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <span>
#include <vector>

#include "base/geometry/quarter_turns.h"
#include "base/support/unicode.h"
#include "base/support/words.h"

namespace pdf_redact::search_redact {
namespace {

// In em, from the end of a part to the start of the next one.
constexpr double kWidestGap = 0.06;
constexpr double kMaxKerning = 0.15;

bool is_blank(const View::Element& element) { return support::is_whitespace(element.ch); }

// What is drawn of a line at a time. Places are those on a page where the line runs level.
struct Part {
  bool is_placed() const { return std::isfinite(height + start + ends[0] + ends[1]); }

  ElementRange range;
  double em = 0;
  double height = 0;
  double start = 0;
  // Of the last letter, and of the blank after it. Any further blanks may lie over the next column.
  std::array<double, 2> ends = {};
  const Part* next = nullptr;
  bool follows_another = false;
};

std::vector<Part> parts_of(const View& view) {
  const auto box_of = [&](size_t i) { return view.page[view.elements[i].last].box; };
  std::vector<Part> parts;
  int turns = 0;  // a single letter has those of the part before
  for (size_t start = 0, end = 0; start < view.size(); start = end) {
    do {
      ++end;
    } while (end < view.size() && view.elements[end].separation != Separation::NewLine);
    size_t letter = end - 1;
    while (letter > start && is_blank(view.elements[letter])) --letter;

    const geometry::Point way = box_of(end - 1).center() - box_of(start).center();
    if (std::abs(way.x) > std::abs(way.y)) turns = way.x > 0 ? 0 : 2;
    if (std::abs(way.x) < std::abs(way.y)) turns = way.y > 0 ? 1 : 3;
    const auto level = geometry::quarter_turns(-turns, 0, 0);
    const Rect first = level.map_bounds(box_of(start));
    const Rect last = level.map_bounds(box_of(letter));
    parts.push_back(
        {.range = {start, end},
         .em = last.height(),  // letters of one /ActualText are as wide as all of it
         .height = first.center().y,
         .start = first.x0,
         .ends = {last.x1, level.map_bounds(box_of(std::min(letter + 1, end - 1))).x1}});
  }
  return parts;
}

// Finds what follows each part of a line. Returns whether anything does.
bool join_parts(std::span<Part* const> line) {
  if (line.size() == 1) return false;
  std::multimap<double, Part*> starts;
  for (Part* const part : line) starts.emplace(part->start, part);
  for (Part* const part : line) {
    for (const double end : part->ends) {
      // A thin letter may end so near its own start that it would follow itself.
      const auto next = starts.upper_bound(std::max(part->start, end - kMaxKerning * part->em));
      if (next == starts.end() || next->first > end + kWidestGap * part->em) continue;
      part->next = next->second;
      next->second->follows_another = true;
      starts.erase(next);
      break;
    }
  }
  return starts.size() < line.size();
}

// Whether the first letter of a part covers the blanks between it and the last letter before.
bool covers_blanks(const PositionedChar& last, const PositionedChar& blank,
                   const PositionedChar& letter) {
  return support::meet(gap_in_em(last, letter) - gap_in_em(last, blank));
}

// Adds the parts of a line, from this one on.
void add_line(const View& view, const Part& first, View& joined) {
  auto& elements = joined.elements;
  size_t blanks = 0;  // where those after the last letter start, or 0 if there is none yet
  for (const Part* part = &first; part; part = part->next) {
    const size_t start = elements.size();
    elements.insert(elements.end(), view.elements.begin() + part->range.start,
                    view.elements.begin() + part->range.end);
    if (part != &first) elements[start].separation = Separation::None;
    const auto letter = std::find_if_not(elements.begin() + start, elements.end(), is_blank);
    if (letter == elements.end()) continue;
    const size_t place = letter - elements.begin();
    if (blanks > 0 && blanks < place &&
        covers_blanks(joined[blanks - 1], joined[blanks], joined[place])) {
      letter->separation = Separation::Seam;
      elements.erase(elements.begin() + blanks, letter);
    }
    blanks =
        std::find_if_not(elements.rbegin(), elements.rend(), is_blank).base() - elements.begin();
  }
}

}  // namespace

std::optional<View> with_strips_joined(const View& view) {
  constexpr double kMaxShift = 0.2;  // in em, between the parts of a line
  std::vector<Part> parts = parts_of(view);
  std::vector<Part*> placed;
  for (Part& part : parts) {
    if (part.is_placed()) placed.push_back(&part);
  }
  std::ranges::stable_sort(placed, {}, &Part::height);
  bool has_strips = false;
  for (auto line = placed.begin(), next = line; line != placed.end(); line = next) {
    const double top = (*line)->height + kMaxShift * (*line)->em;
    next = std::find_if(line + 1, placed.end(), [&](Part* part) { return part->height > top; });
    has_strips |= join_parts({line, next});
  }
  if (!has_strips) return std::nullopt;

  View joined{.page = view.page, .order = View::Order::OfReading, .copies = view.copies};
  const Part* above = nullptr;
  for (const Part& first : parts) {
    if (first.follows_another) continue;
    // What no text has keeps a match from going on in a line that is not drawn next. Nor does it go
    // on from two cells of a table that meet in one row alone.
    if (above && (above + 1 != &first || (above->next && !first.next))) {
      const uint32_t place = view.elements[first.range.start].first;
      joined.elements.push_back({0, Separation::NewLine, place, place});
    }
    add_line(view, first, joined);
    above = &first;
  }
  return joined;
}

}  // namespace pdf_redact::search_redact
