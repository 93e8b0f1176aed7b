/*
 * Derives other readings of a page from a View, whose elements each cover the places `first` to
 * `last` among the page's characters, and turns a view into text that can be searched. The
 * functions that leave out or merge elements keep the places of the rest, so a find can be led
 * back: ViewText maps bytes to elements, and add_origin maps elements to characters of the page.
 * Places of dropped copies go into `copies`, which without_shadows fills and add_origin follows.
 * Where a reading would bring nothing new, the result is empty. Gaps and boxes decide which
 * neighbours belong together, and ViewText writes that into its text as marks.
 */
#include "edit/pdf-redact/page_views.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

#include "base/support/ascii.h"
#include "base/support/line_numbers.h"
#include "base/support/printed_kinds.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_redact::search_redact {
namespace {

// Whether a word can go on from the last character that is seen in a line to the first one of the
// next.
bool runs_over_line_end(const View& view, size_t last, size_t first, bool over_any) {
  // One character of an unspaced script, on either side of the line end, is enough.
  if (over_any || support::is_of_unspaced_script(view.elements[last].ch) ||
      support::is_of_unspaced_script(view.elements[first].ch)) {
    return true;
  }
  // A double name ends a line at its hyphen, on the left if it is read from the right. A dash that
  // stands alone is a cell of a table. No figure is broken after its point, but many a label ends
  // in one.
  const auto is_joined_hyphen = [&](size_t hyphen, size_t letter, size_t beyond) {
    const char32_t c = view.elements[hyphen].ch;
    // Both neighbours must be numeric: "3." before "5" is not joined, while "Fig." before "5" is,
    // as its g is no digit.
    const bool is_point = (c == '.' || c == ',') && support::is_numeric(view.elements[letter].ch) &&
                          support::is_numeric(view.elements[beyond].ch);
    // An element's separation tells how it follows the one before it, so the greater index is the
    // one to ask, whichever of the two is the hyphen.
    return view.elements[std::max(hyphen, letter)].separation == Separation::None && !is_point &&
           !support::is_whitespace(view.elements[letter].ch) && !support::is_alphanumeric(c) &&
           !support::is_mark(c);
  };
  // With the last line first, the next line of the view stands above this one. Its hyphen is then
  // `first`, with its letter at `first + 1`. The bounds keep both lookups within the view.
  return (last > 0 && is_joined_hyphen(last, last - 1, first)) ||
         (view.order == View::Order::LastLineFirst && first + 1 < view.size() &&
          is_joined_hyphen(first, first + 1, last));
}

// Whether a word can go on from the character before this one although the page parts them.
bool runs_on(const View& view, size_t i, bool over_line_ends) {
  // Needs i > 0.
  const PositionedChar before = view[i - 1];
  const PositionedChar character = view[i];
  if (character.separation == Separation::Seam) return true;
  // As wide as a justified line may have it where one is set.
  constexpr double kWidestGapBesideLatin = 1;
  const double widest_gap =
      support::are_set_apart(before.ch, character.ch) ? kWidestGapBesideLatin : kThinSpace;
  // Closeness alone is not enough: characters on different lines can lie near each other, so the
  // boxes must share a line too. A new line is judged by its end instead.
  const bool are_close = !is_apart(before, character) || gap_in_em(before, character) < widest_gap;
  return (are_close && share_a_line(before.box, character.box)) ||
         (character.separation == Separation::NewLine &&
          runs_over_line_end(view, i - 1, i, over_line_ends));
}

// Whether the character follows the two before it in their line, as most do. Whoever draws a shadow
// goes back for it.
bool goes_on_in_line(const View& view, size_t i) {
  constexpr double kMaxOverlap = 0.05;
  constexpr double kMaxGap = 0.5;
  if (i < 2 || view[i].box.is_empty()) return false;
  const auto place = [&](size_t k) { return view[k].box.center(); };
  const double gap = gap_in_em(view[i - 1], view[i]);
  // The dot product of the last two steps is positive only while the writing keeps its direction,
  // however the line is turned. A jump back to draw a shadow makes it negative.
  return gap > -kMaxOverlap && gap < kMaxGap &&
         dot(place(i - 1) - place(i - 2), place(i) - place(i - 1)) > 0;
}

// Tells a part with something to read from one of signs alone, such as a bracket, so that
// add_origin can choose which one counts as the match.
bool has_word(std::span<const PositionedChar> page, const Match& part) {
  return std::ranges::any_of(page.subspan(part.start, part.end - part.start),
                             support::is_letter_or_digit, &PositionedChar::ch);
}

}  // namespace

bool follows_narrow_blank(const View& view, size_t i) {
  constexpr double kNarrowestBlank = 0.07;
  constexpr size_t kReach = 4;  // in letters, to either side
  const double gap = gap_in_em(view[i - 1], view[i]);
  // Written so that a gap that is not a number fails as well.
  if (!(gap > kNarrowestBlank)) return false;
  const auto is_joined = [&](size_t k) {
    return k > 0 && k < view.size() && view.elements[k].separation == Separation::None &&
           !support::is_whitespace(view.elements[k].ch) &&
           !support::is_whitespace(view.elements[k - 1].ch);
  };
  size_t narrower = 0;
  size_t others = 0;
  for (const int step : {-1, 1}) {
    // Adding a step of -1 to a size_t wraps round to the index below, and `k > 0` ends the walk at
    // the start of the view.
    for (size_t n = 0, k = i + step; n < kReach && is_joined(k); ++n, k += step) {
      ++(gap - gap_in_em(view[k - 1], view[k]) > kNarrowestBlank ? narrower : others);
    }
  }
  return narrower > 0 && narrower >= others;
}

// Appends to `found` the characters of the page that the range covers. An empty range gives one
// empty match, at the end of the page if it lies past the last element. A range of blanks alone
// can add nothing outside the order of content.
void add_origin(const View& view, ElementRange range, std::vector<Match>& found) {
  const auto& [page, elements, order, copies] = view;
  if (range.start == range.end) {
    const size_t place = range.start < view.size() ? elements[range.start].first : page.size();
    found.push_back({place, place});
    return;
  }
  // Only here do neighbouring elements surely come from neighbouring places, so one match can span
  // them all.
  if (order == View::Order::OfContent && copies.empty()) {
    found.push_back({elements[range.start].first, elements[range.end - 1].last + size_t{1}});
    return;
  }
  std::vector<uint32_t> places;
  for (const View::Element& element :
       std::span(elements).subspan(range.start, range.end - range.start)) {
    if (element.ch == 0) continue;  // parts a line from the next one
    // Dots that have the text of the next letter go with their own one.
    const uint32_t last = support::is_mark(element.ch) ? element.first : element.last;
    for (uint32_t place = element.first; place <= last; ++place) places.push_back(place);
  }
  const auto is_blank = [&](uint32_t place) { return support::is_whitespace(page[place].ch); };
  const auto is_gap = [](uint32_t place, uint32_t next) { return next != place + 1; };
  const size_t first = found.size();
  while (!places.empty()) {
    // The view may be in another order than the page, and runs can be told only among ascending
    // places.
    std::ranges::sort(places);
    for (auto part = places.begin(), end = part; part != places.end(); part = end) {
      // Places 4, 5 and 9 give the parts 4 to 6 and 9 to 10, ends exclusive. adjacent_find stops
      // at the last place of a run, hence the step past it.
      end = std::adjacent_find(part, places.end(), is_gap);
      if (end != places.end()) ++end;
      if (std::all_of(part, end, is_blank)) continue;
      found.push_back({*part, end[-1] + size_t{1}, /*is_further_part=*/true});
    }
    if (copies.empty()) break;
    // A place that is its own copy ends its chain. The others move on to the copy they replaced,
    // and the next round adds that too, so a text drawn three times is found in all three places.
    std::erase_if(places, [&](uint32_t place) { return copies[place] == place; });
    for (uint32_t& place : places) place = copies[place];
  }
  // The first word counts as the match, and the others as further parts. Another way to read the
  // page can find it with the other bracket, and this is no second match.
  const auto parts = std::span(found).subspan(first);
  const auto word = std::ranges::find_if(parts, [&](Match part) { return has_word(page, part); });
  if (!parts.empty()) (word == parts.end() ? parts.front() : *word).is_further_part = false;
}

// Takes the letters of each glyph together and writes them back in place, so letters_as_seen must
// return as many as it gets: more would run into the next glyph. The view is copied only at the
// first change.
std::optional<View> with_letters_as_seen(const View& view) {
  std::optional<View> seen;
  std::u32string letters;
  for (size_t start = 0, end = 0; start < view.size(); start = end) {
    letters.clear();
    for (; end < view.size() && view[end].glyph == view[start].glyph; ++end) {
      letters += view[end].ch;
    }
    if (letters.size() == 1) continue;
    const std::u32string changed = pdf_manip::text_run::letters_as_seen(letters);
    if (changed == letters) continue;
    if (!seen) seen = view;
    for (const char32_t c : changed) seen->elements[start++].ch = c;
  }
  return seen;
}

// Merges letters struck again at nearly the same spot. Each is compared with the one just before
// it in the view, so a third strike joins the second.
std::optional<View> without_doubles(const View& view) {
  const auto is_double = [&](size_t i) {
    if (view.elements[i].ch != view.elements[i - 1].ch) return false;
    const PositionedChar before = view[i - 1];
    const PositionedChar character = view[i];
    // The letter may be a thin one, and its line turned.
    const auto [width, height] = std::minmax({before.box.width(), before.box.height()});
    // A letter 6 wide and 10 high may be off by less than 1.5, and one only 2 wide by less than 1,
    // as its height then decides.
    const double reach = std::max(width / 4, height / 10);
    return character.glyph != before.glyph &&
           std::abs(character.box.x0 - before.box.x0) + std::abs(character.box.y0 - before.box.y0) <
               reach;
  };
  std::optional<View> single;
  for (size_t i = 1; i < view.size(); ++i) {
    if (is_double(i)) {
      if (!single) single = View{view.page, {view.elements.begin(), view.elements.begin() + i}};
      // The kept letter now covers the second strike too, so a match on it takes in both.
      single->elements.back().last = view.elements[i].last;
    } else if (single) {
      single->elements.push_back(view.elements[i]);
    }
  }
  return single;
}

// Drops text that is drawn again slightly shifted, in parts of up to 64 elements. The first `kept`
// elements are the result so far, and each new part is compared with the end of it. For "ABAB",
// with the second AB over the first, length 1 fails at the second A, length 2 fits, and its A and
// B replace the first ones.
std::optional<View> without_shadows(const View& view) {
  constexpr size_t kLongestPart = 64;
  constexpr uint64_t kWorkPerPair = 5;
  uint64_t pairs = 0;
  const auto is_shadow = [&](const View::Element& letter, const View::Element& shadow) {
    ++pairs;
    if (letter.ch != shadow.ch) return false;
    const PositionedChar& from = view.page[letter.last];
    const PositionedChar& to = view.page[shadow.last];
    const auto [short_side, long_side] = std::minmax({from.box.width(), from.box.height()});
    // Many vowel signs have no width, as they stand under or over their letter.
    const double reach = std::min(short_side > 0 ? short_side / 2 : long_side, long_side / 8);
    // The letters of one /ActualText share a place.
    return from.glyph != to.glyph && std::abs(to.box.x0 - from.box.x0) < reach &&
           std::abs(to.box.y0 - from.box.y0) < reach;
  };
  View single = view;
  single.copies.resize(view.page.size());
  // A character without an earlier copy points to itself, which is where add_origin stops.
  std::iota(single.copies.begin(), single.copies.end(), 0);
  auto& elements = single.elements;
  size_t kept = 0;
  for (size_t i = 0; i < view.size();) {
    const auto end = elements.begin() + kept;
    const auto rest = elements.begin() + i;
    const size_t longest =
        goes_on_in_line(view, i) ? 0 : std::min({kLongestPart, kept, view.size() - i});
    // A blank alone has no shadow.
    size_t length = support::is_whitespace(rest->ch) ? 2 : 1;
    while (length <= longest && !std::equal(end - length, end, rest, is_shadow)) ++length;
    // Charges the pairs really compared at this position and sets the count back to zero for the
    // next.
    support::spend_work(kWorkPerPair * std::exchange(pairs, 0));
    if (length > longest) {
      elements[kept++] = elements[i++];
      continue;
    }
    // The last copy stays, as the page goes on from there.
    const Separation separation = (end - length)->separation;
    // Must come before the copying below, which overwrites the places of the earlier copy.
    for (size_t k = 0; k < length; ++k) single.copies[rest[k].first] = (end - length)[k].first;
    std::copy_n(rest, length, end - length);
    (end - length)->separation = separation;
    i += length;
  }
  elements.resize(kept);
  return kept < view.size() ? std::optional(std::move(single)) : std::nullopt;
}

// Gives no view without such a hamza, else one with the hamzas left out. A second view follows if
// some letter can be composed with the hamza before it, as alef becomes U+0623.
std::vector<View> without_high_hamzas(const View& view) {
  constexpr char32_t kHamzaAbove = 0x654;
  const auto is_high_hamza = [&](const View::Element& element) {
    return element.ch == kHamzaAbove && view.page[element.last].box.is_empty();
  };
  if (std::ranges::none_of(view.elements, is_high_hamza)) return {};
  std::vector<View> views = {view};
  for (size_t i = 1; i < view.size(); ++i) {
    const View::Element& letter = view.elements[i];
    if (!is_high_hamza(view.elements[i - 1]) || letter.separation != Separation::None) continue;
    const auto both = support::compose(letter.ch, kHamzaAbove);
    if (!both) continue;
    if (views.size() == 1) views.push_back(view);
    views[1].elements[i].ch = *both;
  }
  // Erased only now, as the loop above uses the same indexes for all views.
  for (View& letters : views) std::erase_if(letters.elements, is_high_hamza);
  return views;
}

// Leaves out kana under 0.7 of the height of the last kept character, but only if the text goes on
// right behind that character in the same line. Small kana at the end of a line therefore stay.
std::optional<View> without_ruby(const View& view) {
  constexpr double kMaxScale = 0.7;
  View text{.page = view.page};
  for (size_t i = 0; i < view.size(); ++i) {
    size_t next = i;
    if (i > 0) {
      const PositionedChar before = text[text.size() - 1];
      const auto is_small_kana = [&](const PositionedChar& character) {
        return character.ch > 0x3040 && character.ch < 0x3100 &&
               character.box.height() < kMaxScale * before.box.height();
      };
      while (next < view.size() && is_small_kana(view[next])) ++next;
      const bool goes_on = next < view.size() && !is_apart(before, view[next]) &&
                           share_a_line(before.box, view[next].box);
      if (goes_on) i = next;
    }
    text.elements.push_back(view.elements[i]);
  }
  return text.size() < view.size() ? std::optional(std::move(text)) : std::nullopt;
}

std::optional<View> without_line_numbers(const View& view) {
  // Which spares most pages the rest. Blanks can come before the numbers of one digit.
  constexpr std::ptrdiff_t kFewestAtStart = 10;
  const auto starts_with_digit = [](const View::Element& element) {
    return element.separation == Separation::NewLine && support::is_ascii_digit(element.ch);
  };
  if (std::ranges::count_if(view.elements, starts_with_digit) < kFewestAtStart) return std::nullopt;

  constexpr uint64_t kWorkPerElement = 5;
  support::spend_work(kWorkPerElement * view.size());
  std::string text;
  std::vector<size_t> starts;  // by element
  text.reserve(view.size());
  starts.reserve(view.size());
  for (const View::Element& element : view.elements) {
    if (element.separation == Separation::NewLine) text += '\n';
    if (element.separation == Separation::Gap) text += ' ';
    // Taken after the separator, so that it is the offset of the character itself.
    starts.push_back(text.size());
    support::append_utf8(text, element.ch);
  }
  const std::vector<std::string_view> numbers = support::line_numbers(text);
  if (numbers.empty()) return std::nullopt;

  // Not of content, as what is found around a number lies in two places.
  View rest{.page = view.page, .order = View::Order::OfReading, .copies = view.copies};
  auto next = view.elements.begin();
  // Needs a pointer into `text`. The end of a number leads to the element after it, even across a
  // separator: in "12 abc", offset 2 gives the a at 3.
  const auto element_at = [&](const char* place) {
    const size_t offset = place - text.data();
    return view.elements.begin() + (std::ranges::lower_bound(starts, offset) - starts.begin());
  };
  const auto add_until = [&](auto end) {
    if (next == end) return;
    const size_t first = rest.size();
    rest.elements.insert(rest.elements.end(), next, end);
    // The number that began the line is gone, so what followed it must begin the line now.
    rest.elements[first].separation = Separation::NewLine;
  };
  for (const std::string_view number : numbers) {
    add_until(element_at(number.data()));
    next = element_at(number.data() + number.size());
  }
  add_until(view.elements.end());
  return rest;
}

// Whether a match is a whole run of letters set evenly apart. Both ends must be parted from their
// neighbours, and no gap may exceed 2 em. Then it is enough that every letter is parted, that the
// gaps differ by at most 0.1 em, or that the steps from letter to letter hardly differ, as where
// narrow and wide letters have equal room. A single letter passes once its ends are parted.
bool is_spaced_out(const View& view, ElementRange match) {
  constexpr double kMaxGapInEm = 2;
  constexpr double kMaxDriftInEm = 0.1;
  const auto is_parted = [&](size_t i) {
    return i == 0 || i == view.size() || view.elements[i].separation != Separation::None ||
           support::is_whitespace(view.elements[i].ch) ||
           support::is_whitespace(view.elements[i - 1].ch);
  };
  if (!is_parted(match.start) || !is_parted(match.end)) return false;

  bool are_all_parted = true;
  double shortest_step = std::numeric_limits<double>::infinity();
  double longest_step = 0;
  double shortest_gap = shortest_step;
  double longest_gap = -shortest_step;
  for (size_t i = match.start + 1; i < match.end; ++i) {
    const PositionedChar before = view[i - 1];
    const PositionedChar character = view[i];
    const double gap = gap_in_em(before, character);
    if (gap > kMaxGapInEm) return false;
    shortest_gap = std::min(shortest_gap, gap);
    longest_gap = std::max(longest_gap, gap);
    are_all_parted &= is_parted(i);
    const double step =
        std::hypot(character.box.x0 - before.box.x0, character.box.y0 - before.box.y0);
    shortest_step = std::min(shortest_step, step);
    longest_step = std::max(longest_step, step);
  }
  return are_all_parted || longest_gap - shortest_gap <= kMaxDriftInEm ||
         longest_step - shortest_step <= kMaxDriftInEm * view[match.start].box.height();
}

// Whether the letters go on beyond the part about as closely as within it. With a narrowest inner
// gap of 0.5 em, a neighbour 0.55 em away belongs to the row, and one 0.7 em away does not. A
// single letter has no inner gap, so the limit is infinite and any neighbour in its line counts
// that no blank parts.
bool is_part_of_row(const View& view, ElementRange part) {
  constexpr double kLeastSurplusInEm = 0.1;
  double narrowest_gap = std::numeric_limits<double>::infinity();
  for (size_t i = part.start + 1; i < part.end; ++i) {
    narrowest_gap = std::min(narrowest_gap, gap_in_em(view[i - 1], view[i]));
  }
  const auto goes_on_at = [&](size_t i) {
    return i > 0 && i < view.size() && view.elements[i].separation != Separation::NewLine &&
           !support::is_whitespace(view.elements[i - 1].ch) &&
           !support::is_whitespace(view.elements[i].ch) &&
           gap_in_em(view[i - 1], view[i]) < narrowest_gap + kLeastSurplusInEm;
  };
  return goes_on_at(part.start) || goes_on_at(part.end);
}

// Writes out the elements with marks between them and records in `starts_` where each one begins.
// Marks come before the start of the element they precede, so none belongs to its bytes. Blanks
// get no mark, and a line break before them is remembered until the next character that is not
// blank.
ViewText::ViewText(const View& view, bool runs_over_lines, const Marks& marks) {
  constexpr uint64_t kWorkPerElement = 20;
  support::spend_work(kWorkPerElement * view.size());
  text_.reserve(view.size());
  starts_.reserve(view.size());
  bool starts_line = false;
  size_t end = 0;  // of what is seen so far, without the blanks after it
  for (size_t i = 0; i < view.size(); ++i) {
    const auto& [ch, separation, first, last] = view.elements[i];
    starts_line |= separation == Separation::NewLine;
    if (!support::is_whitespace(ch)) {
      // Joining changes the text, so it is tried only at the start of a line with something before
      // it. Afterwards no other mark may be added between the two halves.
      const bool is_joined = end == 0 || (starts_line && join_broken_word(ch, marks.hyphen));
      if (!is_joined && end < i) {
        // Nobody sees the blanks at the end of a line.
        if (starts_line && runs_over_line_end(view, end - 1, i, runs_over_lines)) {
          // `end` is the first of those blanks. They keep their elements but lose their text.
          cut(starts_[end]);
          text_ += marks.seam;
        }
      } else if (!is_joined && separation != Separation::None) {
        text_ += runs_on(view, i, runs_over_lines) ? marks.seam : marks.gap;
      } else if (!is_joined && follows_narrow_blank(view, i)) {
        text_ += marks.seam;
      }
      if (starts_line && view.order == View::Order::LastLineFirst) text_ += marks.line_above;
      starts_line = false;
      end = i + 1;
    }
    starts_.push_back(text_.size());
    support::append_utf8(text_, ch);
  }
}

// An offset within a mark leads to the element after it. If "a" and "b" have a mark of one byte
// between them, their starts are 0 and 2, and bytes 0 to 1 give the first element alone.
ElementRange ViewText::elements_in(ByteRange bytes) const {
  return {first_from(bytes.start), first_from(bytes.end)};
}

// Needs a start within the view, while the end may be its size. Marks before the element that
// follows the range are included.
std::string_view ViewText::text_of(ElementRange elements) const {
  const size_t start = starts_[elements.start];
  const size_t end = elements.end < starts_.size() ? starts_[elements.end] : text_.size();
  return std::string_view(text_).substr(start, end - start);
}

// If before_hyphen finds no broken word, the text stays as it is. Otherwise it is cut to the
// length returned, and the mark takes the place of what was cut.
bool ViewText::join_broken_word(char32_t next, std::string_view hyphen) {
  const auto start = support::before_hyphen(text_, support::to_utf8(next));
  if (!start) return false;
  cut(start->size());
  text_ += hyphen;
  return true;
}

void ViewText::cut(size_t size) {
  text_.resize(size);
  // Starts never decrease, so the walk back can stop at the first that fits. Pulling the others
  // down to the new end keeps them in order, which first_from needs for its binary search.
  for (size_t i = starts_.size(); i > 0 && starts_[i - 1] > size; --i) starts_[i - 1] = size;
}

// Gives the number of elements if the offset lies past the last start.
size_t ViewText::first_from(size_t offset) const {
  return std::ranges::lower_bound(starts_, offset) - starts_.begin();
}

}  // namespace pdf_redact::search_redact
