#include "xfa/pdf-xfa/render/text.h"

#include <algorithm>
#include <cmath>

namespace pdf_xfa::render {
namespace {

using font_data::StandardFont;
using geometry::Point;
using geometry::Rect;
using xfa_layout_engine::text::FontFamily;
using xfa_layout_engine::text::TextLayout;
using xfa_layout_engine::types::TextAlign;
using xfa_layout_engine::types::VerticalAlign;

constexpr double kNarrowest = 0.75;

bool is_too_high(size_t lines, const TextStyle& style, const Rect& area) {
  // The share of a line that holds little ink.
  constexpr double kOverhang = 0.3;
  return lines > 1 && (static_cast<double>(lines) - kOverhang) * style.line_height > area.height();
}

bool can_be_condensed(const TextLayout& text, const TextStyle& style, const Rect& area) {
  return std::ranges::all_of(text.lines, [&](std::string_view line) {
    return style.drawn_width(line) * kNarrowest <= area.width();
  });
}

// How much of the spare room goes before the text.
double share_before(TextAlign align) {
  return align == TextAlign::Center ? 0.5 : align == TextAlign::Right ? 1 : 0;
}
double share_before(VerticalAlign align) {
  return align == VerticalAlign::Middle ? 0.5 : align == VerticalAlign::Bottom ? 1 : 0;
}

// From the top of a line, in which the glyphs are centred.
double baseline_offset(const TextStyle& style, double line_height) {
  const auto metrics = font_data::canonical_metrics(style.face());
  return (line_height + (metrics.ascent + metrics.descent) / 1000 * style.font.font_size) / 2;
}

// Lines that are too many for their box stand closer if they all fit then. Unless their height is
// given, that is how most fonts would set them anyway.
double condensed_line_height(double count, const TextStyle& style, double height) {
  constexpr double kUsualLeading = 1.15;
  constexpr double kBlankFoot = 0.1;  // of a line
  const double size = style.font.font_size;
  if (count < 2 || count * size > height || (count - kBlankFoot) * style.line_height <= height) {
    return style.line_height;
  }
  const bool is_given = style.line_height != style.font.line_height();
  return std::fmin(height / count, is_given ? style.line_height : kUsualLeading * size);
}

void draw_rule(Canvas& canvas, Point baseline_start, double width, double ems_above,
               const TextStyle& style) {
  const double y = baseline_start.y - ems_above * style.font.font_size;
  const Rect rule{baseline_start.x, y, baseline_start.x + width, y + style.font.font_size / 20};
  canvas.fill(geometry::Path::from_rect(rule), style.color);
}

}  // namespace

TextStyle TextStyle::of_node(const xfa_layout_engine::form::FormNode& node,
                             const xfa_layout_engine::form::FormNodeStyle& style) {
  return {.font = node.font_metrics,
          .v_align = style.v_align.value_or(VerticalAlign::Top),
          .bold = style.font_weight == "bold",
          .italic = style.font_posture == "italic",
          .underline = style.underline,
          .line_through = style.line_through,
          .color = style.font_color.value_or(Rgb()),
          .line_height = style.line_height.value_or(node.font_metrics.line_height()),
          .first_line_indent = style.text_indent.value_or(0)};
}

TextStyle TextStyle::of_caption(const xfa_layout_engine::types::Caption& caption, TextStyle field) {
  if (caption.typeface) {
    TextStyle plain{.v_align = field.v_align};
    plain.font.use_typeface(*caption.typeface);
    plain.font.h_align = field.font.h_align;
    field = plain;
  }
  field.color = caption.font_color.value_or(field.color);
  if (caption.font_weight) field.bold = caption.font_weight == "bold";
  if (caption.font_posture) field.italic = caption.font_posture == "italic";
  field.font.font_size = caption.font_size.value_or(field.font.font_size);
  // A caption with a paragraph of its own starts at the left unless that says otherwise.
  field.font.h_align =
      caption.h_align.value_or(caption.v_align ? TextAlign::Left : field.font.h_align);
  field.v_align = caption.v_align.value_or(field.v_align);
  field.line_height = field.font.line_height();
  field.first_line_indent = 0;
  return field;
}

StandardFont TextStyle::face() const {
  const StandardFont family = font.family == FontFamily::Serif       ? StandardFont::TimesRoman
                              : font.family == FontFamily::Monospace ? StandardFont::Courier
                                                                     : StandardFont::Helvetica;
  return font_data::with_style(family, bold, italic);
}

double TextStyle::drawn_width(std::string_view line) const {
  return measure_width(line, face()) * font.font_size * font.width_share;
}

bool fits(Lines lines, const TextStyle& style, const Rect& area) {
  return !is_too_high(lines.texts.size(), style, area) &&
         std::ranges::none_of(lines.texts, [&](std::string_view line) {
           return style.font.measure_width(line) >
                  area.width() + xfa_layout_engine::text::kLineSlack;
         });
}

TextLayout wrap_to_fit(std::string_view text, const TextStyle& style, const Rect& area) {
  const auto wrap = [&](double scale) {
    return wrap_text(text, style.font, area.width() / scale + xfa_layout_engine::text::kLineSlack,
                     style.first_line_indent);
  };
  TextLayout best = wrap(1);
  if (best.lines.size() == 2) {
    constexpr double kHardlyNarrower = 0.96;
    if (TextLayout line = wrap(kHardlyNarrower); line.lines.size() == 1) return line;
  }
  for (const double scale : {0.96, 0.92, 0.88, 0.84, 0.8, kNarrowest}) {
    if (!is_too_high(best.lines.size(), style, area)) break;
    TextLayout longer = wrap(scale);
    if (longer.lines.size() < best.lines.size() && can_be_condensed(longer, style, area)) {
      best = std::move(longer);
    }
  }
  return best;
}

void draw_lines(Canvas& canvas, FontResources& fonts, Lines lines, const TextStyle& style,
                const Rect& area, Overflow overflow) {
  const auto count = static_cast<double>(lines.texts.size());
  const double line_height = overflow == Overflow::Condense
                                 ? condensed_line_height(count, style, area.height())
                                 : style.line_height;
  const double spare_height = area.height() - line_height * count;
  // A single line that is a little too high stays centred; more lines keep their start in view.
  const double lead = lines.texts.size() == 1 ? spare_height : std::fmax(spare_height, 0);
  double baseline =
      area.y0 + lead * share_before(style.v_align) + baseline_offset(style, line_height);

  for (size_t i = 0; i < lines.texts.size(); ++i, baseline += line_height) {
    const std::string_view line = lines.texts[i];
    if (line.empty()) continue;
    const double indent = lines.starts_paragraph[i] ? style.first_line_indent : 0;
    const double room = area.width() - indent;
    const double natural = style.drawn_width(line);
    const bool condenses = overflow == Overflow::Condense && natural > room && natural > 0;
    const double scale = condenses ? std::fmax(room / natural, kNarrowest) : 1;
    const double width = natural * scale;
    const Point start{area.x0 + indent + (room - width) * share_before(style.font.h_align),
                      baseline};

    canvas.begin_text(start, style.color, scale * style.font.width_share);
    const auto [font, codes] = fonts.encode(line, style.face());
    canvas.show(font, style.font.font_size, codes);
    canvas.end_text();
    if (style.underline) draw_rule(canvas, start, width, -0.1, style);
    if (style.line_through) draw_rule(canvas, start, width, 0.3, style);
  }
}

}  // namespace pdf_xfa::render
