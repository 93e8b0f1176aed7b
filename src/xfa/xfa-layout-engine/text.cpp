/*
 * Estimates the room a text takes and breaks it into lines, from tables of character widths. The
 * runs of a text are views into one buffer, so the code finds its place by comparing pointers, and
 * the lines it returns are views into that buffer too. wrap_text goes through each paragraph word
 * by word and asks one Ruler first for the blanks and then for the word. The Ruler only moves
 * forward, so these requests must follow the order of the text.
 */
#include "xfa/xfa-layout-engine/text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "fonts/font-data/win_ansi.h"

namespace xfa_layout_engine::text {
namespace {

// The widths of one font.
class WidthTable {
 public:
  // Keeps a view of `font.widths`, so the font must outlive the table. Characters beyond a font's
  // own widths count as its space, those beyond the standard table as an "n".
  explicit WidthTable(const FontMetrics& font) : em_(font.font_size * font.width_share) {
    if (font.widths && font.units_per_em) {
      widths_ = *font.widths;
      fallback_ = advance(' ');
    } else {
      widths_ = font_data::ascii_widths(font.face());
      fallback_ = advance('n');
    }
  }

  double width(std::string_view text) const {
    // Whole thousandths add up without rounding, and the sum is scaled once: "aa" in 10-point
    // Courier is 1200 / 1000 * 10 = 12 points.
    uint64_t sum = 0;
    while (!text.empty()) sum += advance(support::pop_code_point(text));
    return static_cast<double>(sum) / 1000 * em_;
  }

 private:
  // In thousandths of an em.
  uint16_t advance(char32_t c) const {
    if (c >= 0x80 && support::is_whitespace(c)) c = ' ';
    return c < widths_.size() ? widths_[c] : fallback_;
  }

  double em_;
  std::span<const uint16_t> widths_;
  uint16_t fallback_ = 0;
};

// Measures a text from its start, stretch by stretch.
class Ruler {
 public:
  Ruler(TextRuns runs, std::optional<double> line_height)
      : runs_(runs), table_(runs.front().font), line_height_(line_height) {}

  // The width from the last stop up to `end`, and the height of a line that holds it.
  types::Size measure_to(const char* end) {
    types::Size size;
    while (true) {
      const std::string_view text = runs_.front().text;
      const char* stop = std::min(end, text.data() + text.size());
      // Only the first call finds no position. Later the end of one run is also the start of the
      // next, so the position stays valid when the run changes.
      if (position_ == nullptr) position_ = text.data();
      if (position_ < stop) {
        size.width += table_.width({position_, stop});
        size.height = std::fmax(size.height, line_height());
        position_ = stop;
      }
      // A stop at the very end of a run stays in that run, so after a word `run()` is the one of
      // its last character.
      if (stop == end || runs_.size() == 1) return size;
      runs_ = runs_.subspan(1);
      table_ = WidthTable(runs_.front().font);
    }
  }

  // At the last stop.
  const TextRun& run() const { return runs_.front(); }
  double line_height() const {
    const FontMetrics& font = run().font;
    return line_height_ ? std::fmax(*line_height_, font.font_size) : font.line_height();
  }

 private:
  TextRuns runs_;  // from that of the last stop on
  WidthTable table_;
  std::optional<double> line_height_;
  const char* position_ = nullptr;
};

std::string_view whole_text(TextRuns runs) {
  if (runs.empty()) return {};
  const char* start = runs.front().text.data();
  return {start, runs.back().text.data() + runs.back().text.size()};
}

template <typename Visit>
void for_each_paragraph(std::string_view text, Visit visit) {
  if (text.empty()) return;
  // After the last paragraph `end` is npos, and npos + 1 wraps to 0, so nothing is removed before
  // the loop ends. "a\n" gives "a" and then an empty paragraph.
  for (size_t end = 0; end != std::string_view::npos; text.remove_prefix(end + 1)) {
    end = text.find('\n');
    visit(text.substr(0, end));
  }
}

void skip_word(std::string_view& text) {
  // `text` follows `ahead` only after a character that is no blank, so it stops before the blank
  // and leaves it to be measured as a gap.
  for (std::string_view ahead = text; !ahead.empty(); text = ahead) {
    if (support::is_whitespace(support::pop_code_point(ahead))) break;
  }
}

}  // namespace

FontFamily from_typeface(std::string_view typeface) {
  const std::string name = support::to_ascii_lower(typeface);
  const auto mentions = [&](std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [&](auto word) { return support::contains(name, word); });
  };
  // The order decides where a name matches twice: "DejaVu Sans Mono" is monospace, and
  // "sans-serif" must not reach the test for "serif".
  if (mentions({"courier", "consolas", "mono"})) return FontFamily::Monospace;
  if (mentions({"sans"})) return FontFamily::SansSerif;
  const bool serif = mentions(
      {"times", "georgia", "garamond", "palatino", "cambria", "book antiqua", "century", "serif"});
  return serif ? FontFamily::Serif : FontFamily::SansSerif;
}

double width_share(std::string_view typeface) {
  // Of an English text, by the widths that real files embed.
  static constexpr std::pair<std::string_view, double> kShares[] = {
      {"narrow", 0.82},  {"calibri", 0.92},   {"gill sans", 0.92}, {"myriad", 0.94},
      {"cambria", 1.06}, {"georgia", 1.10},   {"palatino", 1.10},  {"book antiqua", 1.10},
      {"verdana", 1.15}, {"schoolbook", 1.15}};
  const std::string name = support::to_ascii_lower(typeface);
  for (const auto& [word, share] : kShares) {
    if (support::contains(name, word)) return share;
  }
  return 1;
}

void FontMetrics::use_typeface(std::string_view typeface) {
  family = from_typeface(typeface);
  // Qualified, since the member `width_share` hides the function.
  width_share = text::width_share(typeface);
}

font_data::StandardFont FontMetrics::face() const {
  using font_data::StandardFont;
  // Indexed by FontFamily, so in the order of its enumerators.
  static constexpr StandardFont kFaces[] = {StandardFont::TimesRoman, StandardFont::Helvetica,
                                            StandardFont::Courier};
  return font_data::with_style(kFaces[static_cast<size_t>(family)], bold, italic);
}

double FontMetrics::measure_width(std::string_view text) const {
  return WidthTable(*this).width(text);
}

double FontMetrics::line_height() const {
  if (units_per_em.value_or(0) == 0 || !ascender || !descender) {
    return font_size * line_height_factor;
  }
  // A descender below the baseline is negative, so the difference adds its depth: (2400 + 600) /
  // 2000 * 10 = 15 points.
  return static_cast<double>(*ascender - *descender) / *units_per_em * font_size;
}

types::Size measure_text(std::string_view text, const FontMetrics& font) {
  types::Size size;
  for_each_paragraph(text, [&](std::string_view line) {
    size.width = std::fmax(size.width, font.measure_width(line));
    size.height += font.line_height();
  });
  return size;
}

std::vector<TextRun> runs_of(std::string_view part, TextRuns runs) {
  const char* end = part.data() + part.size();
  // A binary search for the first run that ends after the start of `part`; it needs the runs in
  // text order.
  auto run = std::ranges::partition_point(
      runs, [&](const TextRun& r) { return r.text.data() + r.text.size() <= part.data(); });
  std::vector<TextRun> found;
  for (; run != runs.end() && run->text.data() < end; ++run) {
    const char* from = std::max(part.data(), run->text.data());
    const char* to = std::min(end, run->text.data() + run->text.size());
    found.push_back(*run);
    found.back().text = {from, to};
  }
  return found;
}

double height_of(std::span<const TextLine> lines) {
  double height = 0;
  for (const TextLine& line : lines) height += line.height;
  return height;
}

TextLayout wrap_text(TextRuns runs, double max_width, double first_line_indent,
                     std::optional<double> line_height) {
  const std::string_view text = whole_text(runs);
  if (text.empty()) return {};
  Ruler ruler(runs, line_height);
  TextLayout layout;
  for_each_paragraph(text, [&](std::string_view rest) {
    // The line starts as an empty view at the paragraph's start, so that blanks before the first
    // word become part of it once the view is extended.
    layout.lines.push_back({.text = rest.substr(0, 0)});
    double right = 0;  // of what the line has so far
    while (true) {
      rest = support::trim_start(rest);
      const double gap = ruler.measure_to(rest.data()).width;
      if (rest.empty()) break;
      const std::string_view ahead = rest;
      skip_word(rest);
      const types::Size word = ruler.measure_to(rest.data());
      const double margin = ruler.run().margin_left;
      // The first word of a paragraph stays on its line whatever its width. Later words must fit
      // together with the gap: in 10-point Courier at a width of 30, "aa bb" takes 12 + 6 + 12 =
      // 30 and fits, while "cc" would reach 48 and wraps.
      if (layout.lines.back().text.empty()) {
        layout.lines.back().indent = margin + first_line_indent;
        right = layout.lines.back().indent + gap;
      } else if (right + gap + word.width > max_width) {
        // The gap is dropped here: the blanks at a break belong to neither line.
        layout.lines.push_back({.text = ahead.substr(0, 0), .indent = margin});
        right = margin;
      } else {
        right += gap;
      }
      right += word.width;
      TextLine& line = layout.lines.back();
      line.text = {line.text.data(), rest.data()};
      line.height = std::fmax(line.height, word.height);
      layout.width = std::fmax(layout.width, right);
    }
    // A blank line is as high as the font of its end.
    if (rest.data() != text.data() + text.size()) ruler.measure_to(rest.data() + 1);
    TextLine& last = layout.lines.back();
    if (last.text.empty()) last.height = ruler.line_height();
  });
  layout.height = height_of(layout.lines);
  return layout;
}

TextLayout wrap_text(std::string_view text, const FontMetrics& font, double max_width,
                     double first_line_indent, std::optional<double> line_height) {
  const TextRun run{text, font};
  return wrap_text({&run, 1}, max_width, first_line_indent, line_height);
}

}  // namespace xfa_layout_engine::text
