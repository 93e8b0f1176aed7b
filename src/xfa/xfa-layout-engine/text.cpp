#include "xfa/xfa-layout-engine/text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <span>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "fonts/font-data/win_ansi.h"

namespace xfa_layout_engine::text {
namespace {

using AsciiWidths = std::array<uint16_t, 128>;

// Control characters are as wide as a space.
AsciiWidths ascii_widths(font_data::StandardFont font) {
  AsciiWidths widths{};
  for (size_t code = 0; code < widths.size(); ++code) {
    const bool printable = code > ' ' && code < 127;
    widths[code] = font_data::win_ansi_width(font, printable ? static_cast<uint8_t>(code) : ' ');
  }
  return widths;
}

// Advances in thousandths of an em.
class WidthTable {
 public:
  explicit WidthTable(const FontMetrics& font) {
    using font_data::StandardFont;
    static const AsciiWidths kBuiltIn[] = {ascii_widths(StandardFont::TimesRoman),
                                           ascii_widths(StandardFont::Helvetica),
                                           ascii_widths(StandardFont::Courier)};
    if (font.widths && font.units_per_em) {
      widths_ = *font.widths;
      fallback_ = advance(' ');
    } else {
      widths_ = kBuiltIn[static_cast<size_t>(font.family)];
      fallback_ = advance('n');
    }
  }

  uint16_t advance(char32_t c) const {
    if (c >= 0x80 && support::is_whitespace(c)) c = ' ';
    return c < widths_.size() ? widths_[c] : fallback_;
  }

  uint64_t advance(std::string_view text) const {
    uint64_t sum = 0;
    while (!text.empty()) sum += advance(support::pop_code_point(text));
    return sum;
  }

 private:
  std::span<const uint16_t> widths_;
  uint16_t fallback_ = 0;
};

double to_points(uint64_t thousandths, const FontMetrics& font) {
  return static_cast<double>(thousandths) / 1000 * font.font_size * font.width_share;
}

template <typename Visit>
void for_each_paragraph(std::string_view text, Visit visit) {
  if (text.empty()) return;
  for (size_t end = 0; end != std::string_view::npos; text.remove_prefix(end + 1)) {
    end = text.find('\n');
    visit(text.substr(0, end));
  }
}

// Removes the white space at the start.
std::string_view take_blanks(std::string_view& text) {
  const std::string_view start = text;
  text = support::trim_start(text);
  return start.substr(0, start.size() - text.size());
}

// Removes what comes before the next white space.
std::string_view take_word(std::string_view& text) {
  const std::string_view start = text;
  for (std::string_view ahead = text; !ahead.empty(); text = ahead) {
    if (support::is_whitespace(support::pop_code_point(ahead))) break;
  }
  return start.substr(0, start.size() - text.size());
}

}  // namespace

FontFamily from_typeface(std::string_view typeface) {
  const std::string name = support::to_ascii_lower(typeface);
  const auto mentions = [&](std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [&](auto word) { return support::contains(name, word); });
  };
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
  width_share = text::width_share(typeface);
}

double FontMetrics::measure_width(std::string_view text) const {
  return to_points(WidthTable(*this).advance(text), *this);
}

double FontMetrics::line_height() const {
  if (units_per_em.value_or(0) == 0 || !ascender || !descender) {
    return font_size * line_height_factor;
  }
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

TextLayout wrap_text(std::string_view text, const FontMetrics& font, double max_width,
                     double first_line_indent, std::optional<double> line_height) {
  const WidthTable table(font);
  TextLayout layout;
  const auto start_line = [&](std::string_view rest, bool starts_paragraph) {
    layout.lines.push_back(rest.substr(0, 0));
    layout.line_flags.push_back(starts_paragraph);
  };

  for_each_paragraph(text, [&](std::string_view rest) {
    start_line(rest, true);
    double room = std::fmax(max_width - first_line_indent, 0);
    uint64_t used = 0;
    while (true) {
      const uint64_t gap = table.advance(take_blanks(rest));
      if (rest.empty()) break;
      const std::string_view ahead = rest;
      const uint64_t advance = table.advance(take_word(rest));
      if (!layout.lines.back().empty() && to_points(used + gap + advance, font) > room) {
        start_line(ahead, false);
        room = max_width;
        used = advance;
      } else {
        used += gap + advance;
      }
      std::string_view& line = layout.lines.back();
      line = {line.data(), static_cast<size_t>(rest.data() - line.data())};
      layout.width = std::fmax(layout.width, to_points(used, font));
    }
  });
  layout.height =
      static_cast<double>(layout.lines.size()) * line_height.value_or(font.line_height());
  return layout;
}

}  // namespace xfa_layout_engine::text
