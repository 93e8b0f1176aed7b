/*
 * Turns the paragraphs of a replacement into placed lines. lay_out breaks them into lines if asked
 * to, puts each line into the order in which it is seen, and shrinks the text state last. The
 * methods of Layout then derive each line's start, end, state and box from the stored lines and
 * state, so a later change to either moves them all.
 */
#include "edit/pdf-manip/text_edit/layout.h"

#include <algorithm>
#include <cmath>

#include "base/support/utf.h"
#include "edit/pdf-manip/text_edit/match.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Affine;
using text_run::Code;
using text_run::TextState;
using Letters = std::span<const Letter>;

constexpr double kDefaultLeadingEm = 1.2;

double length_of(Letters letters, const Layout& layout) {
  double length = 0;
  for (const auto& [character, code] : letters) {
    length += layout.state.advance(*code) + layout.spacing_after(*code);
  }
  return length;
}

// Without what would stand between the last letter and the next one.
double visible_length_of(Letters letters, const Layout& layout) {
  if (letters.empty()) return 0;
  return length_of(letters.first(letters.size() - 1), layout) +
         layout.state.width(*letters.back().code);
}

// Lengths can be negative, so the size alone counts. The slack absorbs rounding: 100.00005 still
// fits a width of 100.
bool fits(double length, double width) { return std::abs(length) <= width * (1 + 1e-6); }

// The spaces at a break are dropped.
void break_into_lines(Letters rest, double width, Layout& layout) {
  std::vector<Line>& lines = layout.lines;
  const auto is_space = [](const Letter& letter) { return letter.code->text == " "; };
  // Each paragraph opens a line of its own, even an empty one, so blank lines survive.
  lines.emplace_back();
  double length = 0;
  while (!rest.empty()) {
    const auto word = std::ranges::find_if_not(rest, is_space);
    const auto end = std::find_if(word, rest.end(), is_space);
    Letters piece(rest.begin(), end);
    rest = Letters(end, rest.end());
    // A piece is a word with the spaces before it. With letters of 10 and a width of 50, "ab cd
    // ef" gives "ab cd", and "ef" starts the next line without its space. A word wider than the
    // place stays whole, since an empty line takes whatever comes.
    if (!lines.back().empty() && !fits(length + length_of(piece, layout), width)) {
      piece = Letters(word, end);
      if (piece.empty()) return;
      lines.emplace_back();
      length = 0;
    }
    lines.back().insert(lines.back().end(), piece.begin(), piece.end());
    length += length_of(piece, layout);
  }
}

void arrange(Line& line, const Order& order) {
  std::string text;
  // One character per letter, so that the indexes from as_seen are valid for the line, too.
  for (const Letter& letter : line) support::append_utf8(text, letter.character);
  Line seen;
  for (const uint32_t i : order.as_seen(text)) seen.push_back(line[i]);
  line = std::move(seen);
}

}  // namespace

TextState Layout::state_of_line(size_t index) const {
  const double leading = state.leading != 0 ? std::copysign(state.leading, state.font_size)
                                            : kDefaultLeadingEm * state.em();
  TextState lowered = state;
  lowered.text_rise -= static_cast<double>(index) * leading;
  return lowered;
}

double Layout::start_of_line(size_t index) const {
  return place.kept_end ? *place.kept_end - visible_length_of(lines[index], *this) : place.start;
}

double Layout::end_of_line(size_t index) const {
  return start_of_line(index) + visible_length_of(lines[index], *this);
}

geometry::Rect Layout::box(const Affine& matrix) const {
  if (lines.empty()) return text_box(state, matrix * Affine::translate(place.start, 0), 0);
  const auto box_of = [&](size_t i) {
    return text_box(state_of_line(i), matrix * Affine::translate(start_of_line(i), 0),
                    visible_length_of(lines[i], *this));
  };
  geometry::Rect box = box_of(0);
  for (size_t i = 1; i < lines.size(); ++i) box = box.unite(box_of(i));
  return box;
}

double Layout::spacing_after(const Code& code) const {
  return spacing.after(code) * state.em() * state.scaling();
}

Layout lay_out(std::vector<Line> paragraphs, const TextState& state, LetterSpacing spacing,
               const Extent& place, FitPolicy fit, const Order& order) {
  const double width = place.width;
  Layout layout{.place = place, .state = state, .spacing = std::move(spacing)};
  if (fit == FitPolicy::Reflow) {
    for (const Line& paragraph : paragraphs) break_into_lines(paragraph, width, layout);
    if (layout.lines.size() > 1) layout.fit_applied = fit;
  } else {
    layout.lines = std::move(paragraphs);
  }
  if (order.starts_on_right) {
    for (Line& line : layout.lines) arrange(line, order);
  }

  const double length = layout.lines.empty() ? 0 : length_of(layout.lines.front(), layout);
  if (fit == FitPolicy::ShrinkToFit && width > 0 && !fits(length, width)) {
    // The length exceeds a positive width here, so it is not 0. A length of 120 in a width of 100
    // takes a size of 12 to 10. Character and word spacing do not follow the size by themselves.
    const double factor = width / std::abs(length);
    layout.state.font_size *= factor;
    layout.state.char_spacing *= factor;
    layout.state.word_spacing *= factor;
    layout.fit_applied = fit;
  }
  return layout;
}

}  // namespace pdf_manip::text_edit
