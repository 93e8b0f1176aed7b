#include "api/pdf-engine/text/assembly.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "api/pdf-engine/text/layout.h"
#include "api/pdf-engine/text/line_direction.h"
#include "base/support/line_numbers.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_engine::text {
namespace {

// Puts small print beside the text that was drawn before it, such as the mark of a footnote or the
// end of "3rd", on the baseline of that text. `drawn` is in drawing order.
void level_small_print(std::span<Fragment> drawn) {
  if (drawn.empty()) return;
  const Fragment* base = &drawn.front();
  for (size_t i = 1; i < drawn.size(); ++i) {
    Fragment& fragment = drawn[i];
    const double size = base->font_size;
    const double rise = fragment.y - base->y;
    const bool follows = std::abs(fragment.x - drawn[i - 1].right()) < 0.25 * size;
    // As a mark does that is drawn after its whole line. Roots and limits are higher or lower.
    const bool precedes = base == &drawn[i - 1] && rise > 0.2 * size && rise < 0.6 * size &&
                          std::abs(base->x - fragment.right()) < 0.35 * size;
    if (fragment.font_size < 0.85 * size && std::abs(rise) < fragment.font_size &&
        (follows || precedes)) {
      fragment.y = base->y;
    } else {
      base = &fragment;
    }
  }
}

void mirror(std::span<Fragment> fragments) {
  for (Fragment& fragment : fragments) {
    fragment.x = -fragment.right();
    fragment.is_mirrored = !fragment.is_mirrored;
  }
}

// Of two texts that are centred in a cell, the lower can begin first.
void put_upper_text_first(Line& line) {
  for (size_t i = 1; i < line.size(); ++i) {
    if (line[i].is_line_above(line[i - 1]) && line[i].overlap(line[i - 1]) > 0.5) {
      std::swap(line[i - 1], line[i]);
    }
  }
}

std::vector<Line> lines_in_reading_order(std::span<const TextSpan> spans,
                                         std::span<const Rule> rules, bool from_right) {
  std::vector<Fragment> by_turn[4];
  by_turn[0].reserve(spans.size());
  for (const TextSpan& span : spans) by_turn[span.quarter_turns].emplace_back(span);

  std::vector<Line> lines;
  for (std::vector<Fragment>& fragments : by_turn) {
    level_small_print(fragments);
    // Columns then come in their order, and text is aligned where it starts.
    if (from_right) mirror(fragments);
    // The rules lie as upright text does.
    const bool is_upright = &fragments == &by_turn[0] && !from_right;
    std::ranges::move(lay_out(fragments, is_upright ? rules : std::span<const Rule>()),
                      std::back_inserter(lines));
  }
  std::ranges::for_each(lines, put_upper_text_first);
  if (from_right) {
    for (Line& line : lines) {
      mirror(line);
      std::ranges::reverse(line);
    }
  }
  return lines;
}

// Those of a page in reading order.
struct DirectedLines {
  DirectedLines(std::span<const TextSpan> spans, std::span<const Rule> rules) {
    const auto from_right = starts_on_right(spans);
    lines = lines_in_reading_order(spans, rules, from_right == true);
    directions = directions_of(lines, from_right);
  }

  std::vector<Line> lines;
  Directions directions;
};

// The longest end of `text` whose characters all pass the test.
std::string_view trailing(std::string_view text, bool (*test)(char32_t)) {
  std::string_view before = text;
  for (std::string_view rest = text; !rest.empty() && test(support::pop_last_code_point(rest));) {
    before = rest;
  }
  return text.substr(before.size());
}

// What remains of the text of `next` if it starts with the word that `previous` ends with, and is
// drawn over it. Short words repeat too often by chance.
std::optional<std::string_view> without_repeated_word(const Fragment& previous,
                                                      const Fragment& fragment) {
  const std::string_view word =
      trailing(support::trim_end(previous.text), support::is_alphanumeric);
  std::string_view next = support::trim_start(fragment.text);
  const size_t letters = support::count_code_points(word);
  if (!next.starts_with(word) || letters < 4) return std::nullopt;
  const double word_width =
      previous.width * static_cast<double>(letters) / static_cast<double>(previous.characters);
  if (previous.x + previous.width - fragment.x < word_width / 2) return std::nullopt;
  next.remove_prefix(word.size());
  std::string_view rest = next;
  if (!rest.empty() && support::is_alphanumeric(support::pop_code_point(rest))) return std::nullopt;
  return next;
}

// Whether a letter ends the text, in the place where the text is said to end. A hat can stand over
// the digit after it, and where a font states no widths, each letter counts as one em.
bool ends_in_letter(const Fragment& text) {
  constexpr double kWidestLetters = 0.75;  // in em, on average
  std::string_view rest = text.text;
  const char32_t last = support::pop_last_code_point(rest);
  return support::is_alphabetic(last) && !support::is_accent(text.text.substr(rest.size())) &&
         text.width < kWidestLetters * text.font_size * text.characters;
}

// Whether a text runs on under the next cell of its line, as a long name does under the number
// beside it. The letters of a word overlap less, and so do those and the digits of a formula.
bool runs_under(const Fragment& previous, const Fragment& next) {
  if (previous.characters < 2 || next.text.empty() || !next.shares_baseline(previous)) return false;
  std::string_view text = next.text;
  const char32_t first = support::pop_code_point(text);
  const double overlap = (previous.x + previous.width - next.x) / previous.font_size;
  const double least = support::is_numeric(first) && ends_in_letter(previous) ? 0.2 : 1;
  return overlap > least && support::is_letter_or_digit(first);
}

// Whether the texts are no parts of one word, which overlap a little at most. A field may be filled
// over what is printed in it, and a cell may have two lines beside one of its neighbour.
bool are_separate_texts(const Fragment& previous, const Fragment& next) {
  const double overlap = previous.x + previous.width - next.x;
  const bool have_words = previous.characters > 1 && next.characters > 1;
  return previous.is_line_above(next) || next.is_line_above(previous) ||
         next.right() < previous.x ||
         (have_words && (overlap > previous.font_size || next.x < previous.centre())) ||
         runs_under(previous, next);
}

bool stand_apart(const Fragment& left, const Fragment& right) {
  return right.x - left.right() > right.font_size;
}

// Joins the next line to a text that breaks off within a word. Returns false if it does not.
bool join_broken_word(std::string& text, std::string_view next_line, Detail detail) {
  const bool is_sought = detail == Detail::Seams;
  if (is_sought && support::is_number_broken(text, next_line)) {
    text.resize(support::trim_end(text).size());
    text.append(1, kSeam).append(next_line);
    return true;
  }
  const auto start = is_sought ? support::before_hyphen(text, next_line)
                               : support::start_of_broken_word(text, next_line);
  if (!start) return false;
  text.resize(start->size());
  if (is_sought) text += kBreak;
  text += next_line;
  return true;
}

// Whether `next` starts with a mark that would go over to the end of `previous` when their line is
// turned, as no blank parts them any more.
bool would_lose_mark(const Fragment& previous, const Fragment& next) {
  if (!next.span->covers_blank || previous.text.empty() || next.text.empty()) return false;
  std::string_view before = previous.text;
  std::string_view after = next.text;
  const char32_t last = support::pop_last_code_point(before);
  return support::is_mark(support::pop_code_point(after)) &&
         (support::is_left_to_right(last) || support::is_numeric(last) || last == ')' ||
          last == ']');
}

// Adds the text of a fragment, and a blank before it if it stands apart from the one before.
void append_text(std::string& out, const Fragment& previous, const Fragment& next, Detail detail) {
  const double gap = next.x - (previous.x + previous.width);
  if (gap < 0 && next.shares_baseline(previous)) {
    if (const auto rest = without_repeated_word(previous, next)) {
      out += *rest;
      return;
    }
  }
  if (gap < 0 && previous.is_line_above(next) &&
      join_broken_word(out, support::trim_start(next.text), detail)) {
    return;
  }
  if (!support::has_space_between(previous.text, next.text) &&
      (are_separate_texts(previous, next) || would_lose_mark(previous, next) ||
       support::is_word_gap(gap / previous.font_size, previous.text, next.text))) {
    out += ' ';
  }
  out += next.text;
}

// As the fragments stand from left to right.
std::string joined_text(Fragments line, Detail detail) {
  std::string out(line.front().text);
  for (size_t i = 1; i < line.size(); ++i) append_text(out, line[i - 1], line[i], detail);
  return out;
}

std::string line_text(Fragments line, std::optional<Direction> direction, Detail detail) {
  if (!direction) return joined_text(line, detail);
  const bool is_page_from_right = direction->is_page_from_right;
  // The cells of a row have no order but that of their places. Nor have two lines of a cell, unless
  // text starts on the right: the lower one then comes first until the whole is turned back.
  std::vector<std::string> parts;
  while (!line.empty()) {
    const Fragments part = first_cell(line, /*parts_lines=*/!is_page_from_right);
    parts.push_back(in_logical_order(joined_text(part, detail), direction, part));
    line = line.subspan(part.size());
  }
  if (is_page_from_right) std::ranges::reverse(parts);

  std::string out;
  for (const std::string& part : parts) {
    if (!out.empty() && !support::has_space_between(out, part)) out += ' ';
    out += part;
  }
  return out;
}

// No white space at a line's end, at most two blank lines in a row, and none at the end.
std::string tidy(std::string_view text) {
  std::string out;
  out.reserve(text.size() + 1);
  size_t blank_lines = 0;
  while (!text.empty()) {
    const size_t length = std::min(text.find('\n'), text.size());
    const std::string_view line = support::trim_end(text.substr(0, length));
    text.remove_prefix(std::min(length + 1, text.size()));
    if (line.empty()) {
      ++blank_lines;
      continue;
    }
    out.append(std::min<size_t>(blank_lines, 2), '\n').append(line).append(1, '\n');
    blank_lines = 0;
  }
  return out;
}

// Whether a word that `line` breaks off cannot go on at the start of `next`, which belongs to
// another cell, or begins with what stands in the margin or the cell on the left.
bool is_elsewhere(const Line& next, const Line& line) {
  const Fragment& broken = line.back();
  // To the right, a word goes on only at the top of the next column.
  if (next.front().x > broken.x + broken.width) return next.front().y <= broken.y;
  auto cell = line.rbegin();
  while (cell + 1 != line.rend() && !stand_apart(cell[1], *cell)) ++cell;
  for (size_t i = 1; i < next.size(); ++i) {
    const bool is_aligned = std::abs(next[i].x - cell->x) < 0.1 * next[i].font_size;
    if (is_aligned && stand_apart(next[i - 1], next[i])) return true;
  }
  return false;
}

std::string text_of(const DirectedLines& page, Detail detail) {
  std::string joined;
  const Line* last = nullptr;
  for (size_t i = 0; i < page.lines.size(); ++i) {
    const Line& line = page.lines[i];
    const std::string next = line_text(line, page.directions[i], detail);
    const std::string_view trimmed = support::trim_start(next);
    if (trimmed.empty()) {
      joined += '\n';
      continue;
    }
    if (last == nullptr || is_elsewhere(line, *last) ||
        !join_broken_word(joined, trimmed, detail)) {
      joined.append(last == nullptr ? "" : "\n").append(next);
    }
    last = &line;
  }
  return tidy(joined);
}

}  // namespace

std::vector<TextBlock> group_spans_into_blocks(std::span<const TextSpan> spans,
                                               std::span<const Rule> rules) {
  const auto [lines, directions] = DirectedLines(spans, rules);
  std::vector<TextBlock> blocks(lines.size());
  for (size_t i = 0; i < lines.size(); ++i) {
    blocks[i].text = line_text(lines[i], directions[i], Detail::Appearance);
    for (const Fragment& fragment : lines[i]) {
      TextSpan& span = blocks[i].spans.emplace_back(to_span(fragment));
      span.text = in_logical_order(std::move(span.text), directions[i]);
    }
  }
  return blocks;
}

std::string page_text(std::span<const TextSpan> spans, std::span<const Rule> rules) {
  return text_of(DirectedLines(spans, rules), Detail::Position);
}

std::vector<std::string> texts_to_search(std::span<const TextSpan> spans,
                                         std::span<const Rule> rules) {
  DirectedLines page(spans, rules);
  std::vector<std::string> texts{text_of(page, Detail::Seams)};
  const Direction among_left{.is_page_from_right = false, .is_line_from_right = true};
  if (std::ranges::find(page.directions, among_left) != page.directions.end()) {
    std::ranges::fill(page.directions, Direction());
    texts.push_back(text_of(page, Detail::Seams));
  }
  return texts;
}

std::optional<std::string> text_as_drawn(std::span<const TextSpan> spans,
                                         std::span<const Rule> rules) {
  const auto from_right = starts_on_right(spans);
  if (!from_right) return std::nullopt;
  std::string text;
  for (const Line& line : lines_in_reading_order(spans, rules, *from_right)) {
    text.append(joined_text(line, Detail::Seams)).append(1, '\n');
  }
  return text;
}

std::optional<std::string> without_line_numbers(std::string_view page_text) {
  const std::vector<std::string_view> numbers = support::line_numbers(page_text);
  if (numbers.empty()) return std::nullopt;
  std::string out(page_text.substr(0, numbers.front().data() - page_text.data()));
  for (size_t i = 0; i < numbers.size(); ++i) {
    const char* const start = numbers[i].data() + numbers[i].size();
    const char* const end =
        i + 1 < numbers.size() ? numbers[i + 1].data() : page_text.data() + page_text.size();
    const std::string_view next = support::trim_start({start, end});
    out.resize(support::trim_end(out).size());
    if (!join_broken_word(out, next, Detail::Seams)) out.append(1, '\n').append(next);
  }
  return out;
}

}  // namespace pdf_engine::text
