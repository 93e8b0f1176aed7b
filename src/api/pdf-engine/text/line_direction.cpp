#include "api/pdf-engine/text/line_direction.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/words.h"

namespace pdf_engine::text {
namespace {

// Whether figures stand as Hebrew and Arabic text arranges them: with the sign on the right, or the
// end of a range on the left. Others, such as "-4.5" and "3 001", were placed as they are read.
bool are_arranged_from_right(std::string_view figures) {
  figures = support::trim(figures);
  const bool has_sign_on_right = figures.ends_with('-') && !figures.starts_with('-');
  const bool has_range = figures.find(" - ") != figures.npos || figures.find(" – ") != figures.npos;
  return (has_sign_on_right || has_range) && support::right_to_left_surplus(figures) == 0;
}

// Whether these are figures of neighbouring cells, as in a narrow table of prices, which were drawn
// one by one from the right. Single digits stand in the boxes of a form.
bool are_cells_from_right(Fragments fragments) {
  const auto is_number = [](const Fragment& cell) { return support::is_number(cell.text); };
  const auto is_longer = [](const Fragment& cell) { return cell.characters > 1; };
  const auto share_cell = [](const Fragment& left, const Fragment& right) {
    return left.span < right.span || support::has_space_between(left.text, right.text);
  };
  return fragments.size() > 1 && std::ranges::all_of(fragments, is_number) &&
         std::ranges::any_of(fragments, is_longer) &&
         std::ranges::adjacent_find(fragments, share_cell) == fragments.end();
}

bool is_stop(char c) { return std::string_view(".,:;!?").find(c) != std::string_view::npos; }

// Of a line, without the blanks there.
struct Ends {
  explicit Ends(Fragments line) {
    while (line.size() > 1 && line.front().is_blank()) line = line.subspan(1);
    while (line.size() > 1 && line.back().is_blank()) line = line.first(line.size() - 1);
    left = line.front().x;
    right = line.back().right();
    nearest = 0.1 * line.front().font_size;
    const std::string_view start = support::trim_start(line.front().text);
    const std::string_view end = support::trim_end(line.back().text);
    has_stop_on_left = !start.empty() && is_stop(start.front());
    has_stop_on_right = !end.empty() && is_stop(end.back());
  }

  double left;
  double right;
  double nearest;  // what is closer is aligned
  bool has_stop_on_left;
  bool has_stop_on_right;
};

bool start_together(const Ends& a, const Ends& b) { return std::abs(a.left - b.left) < a.nearest; }
bool end_together(const Ends& a, const Ends& b) { return std::abs(a.right - b.right) < a.nearest; }

// Whether a line starts on the left where its neighbour does, but ends elsewhere, like the entries
// of a list. There ".env" and ":root" are no ends of sentences.
bool are_set_from_left(const Ends& line, const Ends& neighbour) {
  return start_together(line, neighbour) && !end_together(line, neighbour);
}

// The text of the last cell, or nothing if the line has only one.
std::optional<std::string> last_cell_of_row(Fragments line) {
  Fragments cell = first_cell(line, /*parts_lines=*/true);
  if (cell.size() == line.size()) return std::nullopt;
  while (cell.size() < line.size()) {
    line = line.subspan(cell.size());
    cell = first_cell(line, /*parts_lines=*/true);
  }
  std::string text;
  for (const Fragment& fragment : cell) text += fragment.text;
  return text;
}

}  // namespace

std::optional<bool> starts_on_right(std::span<const TextSpan> spans) {
  const auto is_right_to_left = [](const TextSpan& span) {
    return support::has_right_to_left_letters(span.text);
  };
  if (std::ranges::none_of(spans, is_right_to_left)) return std::nullopt;
  std::ptrdiff_t surplus = 0;
  for (const TextSpan& span : spans) surplus += support::right_to_left_surplus(span.text);
  return surplus > 0;
}

Directions directions_of(std::span<const Line> lines, std::optional<bool> is_page_from_right) {
  if (!is_page_from_right) return Directions(lines.size());
  Directions directions(lines.size(), Direction{*is_page_from_right, *is_page_from_right});
  if (*is_page_from_right) return directions;
  // Between English paragraphs, a Hebrew one still starts on the right. The end of a sentence shows
  // it, and the lines before that end on the right where it does. So do the figures of a table, but
  // these are aligned by themselves. A row that ends in Latin letters starts on the left.
  const std::vector<Ends> ends(lines.begin(), lines.end());
  for (size_t i = lines.size(); i-- > 0;) {
    const Ends& line = ends[i];
    const bool has_line_below = i + 1 < lines.size();
    if (line.has_stop_on_right && !line.has_stop_on_left) continue;
    const auto last_cell = last_cell_of_row(lines[i]);
    const bool ends_in_cell_from_left =
        last_cell && !support::has_right_to_left_letters(*last_cell);
    if (ends_in_cell_from_left && support::right_to_left_surplus(*last_cell) < 0) continue;
    const bool is_set_from_left = (i > 0 && are_set_from_left(line, ends[i - 1])) ||
                                  (has_line_below && are_set_from_left(line, ends[i + 1]));
    if (line.has_stop_on_left && !line.has_stop_on_right && !is_set_from_left) {
      directions[i]->is_line_from_right = true;
    } else if (has_line_below && !ends_in_cell_from_left && end_together(line, ends[i + 1])) {
      directions[i] = directions[i + 1];
    }
  }
  return directions;
}

std::string in_logical_order(std::string text, std::optional<Direction> direction,
                             Fragments fragments) {
  if (!direction) return text;
  const bool is_in_order =
      !support::has_right_to_left_letters(text) &&
      !(direction->is_page_from_right &&
        (are_arranged_from_right(text) || support::is_in_turned_brackets(text) ||
         are_cells_from_right(fragments)));
  return is_in_order ? text : support::visual_to_logical(text, direction->is_line_from_right);
}

}  // namespace pdf_engine::text
