#include "api/pdf-engine/text/rows.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_engine::text {
namespace {

bool has_dash(std::string_view text) {
  constexpr std::string_view kDashes[] = {"-", "–", "—", "―", "−"};
  return std::ranges::any_of(kDashes,
                             [&](std::string_view dash) { return text.find(dash) != text.npos; });
}

bool is_label(Fragments cell) {
  const std::string_view text = support::trim(cell.back().text);
  // Hebrew is still in the order in which it is seen.
  return text.ends_with(':') || text.starts_with(':') || text.ends_with("\uFF1A");
}

// Whether nothing else can be seen than the marks of a list: bullets, boxes to tick, "12." or "a)".
bool are_marks(Fragments cell) {
  constexpr uint32_t kMostCharacters = 4;
  return std::ranges::all_of(cell, [](const Fragment& fragment) {
    if (fragment.characters > kMostCharacters) return fragment.is_blank();
    std::string_view text = support::trim(fragment.text);
    // They part the names in the caption of a court paper from its title.
    if (text == ")" || text == "|") return false;
    // Two letters may well be a word, as in "Sl. No." above a column.
    const bool is_number = fragment.letters < 2 && (text.ends_with('.') || text.ends_with(')'));
    return is_number || text.empty() ||
           (!support::is_alphanumeric(support::pop_code_point(text)) && text.empty());
  });
}

// Whether it can part the names in the caption of a court paper from its title.
bool parts_caption(const Fragment& fragment) {
  constexpr std::string_view kSigns[] = {")", "]", "}", "|", "¦", "│", "/", ":", "§", "*"};
  return std::ranges::count(kSigns, support::trim(fragment.text)) > 0;
}

bool share_baseline(Fragments left, Fragments right) {
  const double font_size = std::fmin(left.back().font_size, right.front().font_size);
  return std::abs(left.back().y - right.front().y) <= 0.28 * font_size;
}

}  // namespace

bool begins_with_small_letters(std::string_view text) {
  const auto pop_small_letter = [&] {
    return !text.empty() && support::is_lowercase(support::pop_code_point(text));
  };
  return pop_small_letter() && pop_small_letter();
}

bool is_figure(Fragments cell) {
  size_t digits = 0;
  size_t letters = 0;
  for (const Fragment& fragment : cell) {
    bool follows_letter = false;  // as in codes such as "x2764"
    for (const char c : fragment.text) {
      const bool is_digit = c >= '0' && c <= '9';
      if (!is_digit) follows_letter = (c | 0x20) >= 'a' && (c | 0x20) <= 'z';
      digits += is_digit && !follows_letter;
    }
    letters += fragment.letters;
  }
  if (digits + letters > 0) return digits >= letters;
  return std::ranges::any_of(cell,
                             [](const Fragment& fragment) { return has_dash(fragment.text); });
}

bool is_pair(Fragments left, Fragments right) {
  if (!share_baseline(left, right)) return false;
  // A colon by itself is no label.
  if (is_figure(right) || (is_label(left) && !is_label(right) && !are_marks(left))) return true;
  // An amount that is yet to be filled in, or the brackets around a matrix.
  const std::string_view text = support::trim(right.front().text);
  return text == "$" || (text == ")" && support::trim(left.back().text) == "(");
}

bool is_item(Fragments left, Fragments right) {
  return share_baseline(left, right) && are_marks(left);
}

bool is_ticked(Fragments left, Fragments right) {
  return share_baseline(left, right) && are_marks(right) && !parts_caption(right.front());
}

bool stand_side_by_side(std::span<const TextBand> bands, double gutter) {
  const auto is_left = [&](const Fragment& fragment) { return fragment.centre() < gutter; };
  for (size_t i = 0; i < bands.size(); ++i) {
    const Line& line = bands[i].spans;
    if (is_left(line.front()) != is_left(line.back())) return true;
    if (i > 0 && is_left(line.front()) != is_left(bands[i - 1].spans.front()) &&
        bands[i - 1].y - bands[i].y < line.front().font_size) {
      return true;
    }
  }
  return false;
}

bool reads_in_rows(std::span<const TextBand> bands, double gutter) {
  std::vector<std::pair<const TextSpan*, bool>> drawn;  // and whether it is on the right
  size_t lines[2] = {};
  size_t letters = 0;
  size_t rows = 0;
  size_t rows_of[2] = {};  // with text on that side
  size_t shared_rows = 0;
  size_t table_rows = 0;
  size_t items = 0;
  size_t ticks = 0;
  double top = 0;
  double bottom = 0;
  double font_size = 0;
  for (const TextBand& band : bands) {
    const auto is_left = [&](const Fragment& fragment) { return fragment.centre() < gutter; };
    const auto middle = std::ranges::partition_point(band.spans, is_left);
    const Fragments left(band.spans.begin(), middle);
    const Fragments right(middle, band.spans.end());
    for (const Fragment& fragment : band.spans) {
      drawn.emplace_back(fragment.span, &fragment >= right.data());
      letters += fragment.letters;
      font_size = std::max(font_size, fragment.font_size);
    }
    lines[0] += !left.empty();
    lines[1] += !right.empty();
    const bool has_left = !is_blank(left);
    const bool has_right = !is_blank(right);
    if (!has_left && !has_right) continue;
    rows_of[0] += has_left;
    rows_of[1] += has_right;
    if (has_left && has_right) {
      table_rows += is_pair(left, right);
      items += items == shared_rows && is_item(left, right);
      ticks += ticks == shared_rows && is_ticked(left, right);
      ++shared_rows;
    }
    if (rows++ == 0) top = band.y;
    bottom = band.y;
  }
  const size_t fewest = std::min(lines[0], lines[1]);
  if (fewest < 2 || 2 * table_rows > shared_rows) return true;
  if (shared_rows > 0 && (items == rows_of[0] || ticks == rows_of[1])) return true;
  if (!stand_side_by_side(bands, gutter)) return true;
  if (!is_text(letters, lines[0] + lines[1])) return true;
  // So far apart are the fields of a form.
  if (top - bottom > 2.5 * font_size * static_cast<double>(rows - 1)) return true;

  // Spans are stored as they were drawn.
  std::ranges::sort(drawn);
  size_t returns = 0;
  for (size_t i = 1; i < drawn.size(); ++i) returns += drawn[i].second < drawn[i - 1].second;
  // A cell may have a few lines, and a long column an inset or two.
  return 5 * returns > fewest;
}

}  // namespace pdf_engine::text
