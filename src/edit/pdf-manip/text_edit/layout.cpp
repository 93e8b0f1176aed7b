#include "edit/pdf-manip/text_edit/layout.h"

#include <algorithm>
#include <cmath>

#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Code;
using text_run::TextState;
using Codes = std::span<const Code* const>;

constexpr double kDefaultLeadingEm = 1.2;

double length_of(Codes codes, const Layout& layout) {
  double length = 0;
  for (const Code* code : codes)
    length += layout.state.advance(*code) + layout.spacing_after(*code);
  return length;
}

bool fits(double length, double width) { return std::abs(length) <= width * (1 + 1e-6); }

// The spaces at a break are dropped.
void break_into_lines(Codes rest, double width, Layout& layout) {
  std::vector<Line>& lines = layout.lines;
  const auto is_space = [](const Code* code) { return code->text == " "; };
  lines.emplace_back();
  double length = 0;
  while (!rest.empty()) {
    const auto word = std::ranges::find_if_not(rest, is_space);
    const auto end = std::find_if(word, rest.end(), is_space);
    Codes piece(rest.begin(), end);
    rest = Codes(end, rest.end());
    if (!lines.back().empty() && !fits(length + length_of(piece, layout), width)) {
      piece = Codes(word, end);
      if (piece.empty()) return;
      lines.emplace_back();
      length = 0;
    }
    lines.back().insert(lines.back().end(), piece.begin(), piece.end());
    length += length_of(piece, layout);
  }
}

}  // namespace

TextState Layout::state_of_line(size_t index) const {
  const double leading = state.leading != 0 ? std::copysign(state.leading, state.font_size)
                                            : kDefaultLeadingEm * state.em();
  TextState lowered = state;
  lowered.text_rise -= static_cast<double>(index) * leading;
  return lowered;
}

geometry::Rect Layout::box(const geometry::Affine& origin) const {
  geometry::Rect box = text_box(state, origin, 0);
  for (size_t i = 0; i < lines.size(); ++i) {
    box = box.unite(text_box(state_of_line(i), origin, length_of(lines[i], *this)));
  }
  return box;
}

double Layout::spacing_after(const Code& code) const {
  return spacing.after(code) * state.em() * state.scaling();
}

Layout lay_out(std::vector<Line> paragraphs, const TextState& state, LetterSpacing spacing,
               double width, FitPolicy fit) {
  Layout layout{.state = state, .spacing = std::move(spacing)};
  if (fit == FitPolicy::Reflow) {
    for (const Line& paragraph : paragraphs) break_into_lines(paragraph, width, layout);
    if (layout.lines.size() > 1) layout.fit_applied = fit;
    return layout;
  }

  layout.lines = std::move(paragraphs);
  const double length = layout.lines.empty() ? 0 : length_of(layout.lines.front(), layout);
  if (fit == FitPolicy::ShrinkToFit && width > 0 && !fits(length, width)) {
    const double factor = width / std::abs(length);
    layout.state.font_size *= factor;
    layout.state.char_spacing *= factor;
    layout.state.word_spacing *= factor;
    layout.fit_applied = fit;
  }
  return layout;
}

}  // namespace pdf_manip::text_edit
