/*
 * Measures, wraps and draws styled text in a given area. Callers pick lines with fits and
 * wrap_to_fit, and draw_lines then squeezes them in height and width as far as its limits allow.
 * The limit for width, kNarrowest, is shared by the wrapping and the drawing, so a line made
 * longer on purpose can still be brought back to its area.
 */
#include "xfa/pdf-xfa/render/text.h"

#include <algorithm>
#include <cmath>

namespace pdf_xfa::render {
namespace {

using geometry::Point;
using geometry::Rect;
using xfa_layout_engine::text::FontMetrics;
using xfa_layout_engine::text::TextLayout;
using xfa_layout_engine::text::TextLine;
using xfa_layout_engine::types::TextAlign;
using xfa_layout_engine::types::VerticalAlign;

constexpr double kNarrowest = 0.75;

bool is_too_high(Lines lines, const Rect& area) {
  // The share of a line that holds little ink.
  constexpr double kOverhang = 0.3;
  // A single line never counts as too high. Three lines of 12 points need only 36 - 3.6 = 32.4, so
  // they pass in an area of 33.
  return lines.size() > 1 && height_of(lines) - kOverhang * lines.back().height > area.height();
}

bool can_be_condensed(Lines lines, const StyledText& text, const Rect& area) {
  return std::ranges::all_of(lines, [&](const TextLine& line) {
    // In 100 points of room a line of 130 passes, as 0.75 of it is 97.5, but one of 140 would
    // still be 105 wide.
    return drawn_width(runs_of(line.text, text.runs)) * kNarrowest <= area.width() - line.indent;
  });
}

// How much of the spare room goes before the text.
double share_before(TextAlign align) {
  return align == TextAlign::Center ? 0.5 : align == TextAlign::Right ? 1 : 0;
}
double share_before(VerticalAlign align) {
  return align == VerticalAlign::Middle ? 0.5 : align == VerticalAlign::Bottom ? 1 : 0;
}

double drawn_width(const TextRun& run) {
  return measure_width(run.text, run.font.face()) * run.font.font_size * run.font.width_share;
}

const FontMetrics& largest_font(TextRuns line) {
  const auto size = [](const TextRun& run) { return run.font.font_size; };
  // The line must have at least one run. Of several equal sizes the first wins.
  return std::ranges::max_element(line, {}, size)->font;
}

// From the top of a line, in which the glyphs are centred.
double baseline_offset(const FontMetrics& font, double line_height) {
  const auto metrics = font_data::canonical_metrics(font.face());
  // The descent is negative, in thousandths of the font size like the ascent. With 750 and -250, a
  // size of 12 and a height of 14.4, the baseline is (14.4 + 6) / 2 = 10.2 from the top.
  return (line_height + (metrics.ascent + metrics.descent) / 1000 * font.font_size) / 2;
}

// Lines that are too many for their box stand closer if they all fit then. Unless their height is
// given, that is how most fonts would set them anyway. Returns the share of it that each keeps.
double condensed_height_share(Lines lines, const StyledText& text, double height) {
  constexpr double kUsualShare = 1.15 / 1.2;
  constexpr double kBlankFoot = 0.1;  // of a line
  const double wanted = height_of(lines);
  if (lines.size() < 2 || wanted - kBlankFoot * lines.back().height <= height) return 1;
  // The least height has each line as high as its largest font size, while blank lines keep
  // theirs. If even that is too much, the lines are left as they are and run over.
  double least = 0;
  for (const TextLine& line : lines) {
    const std::vector<TextRun> runs = runs_of(line.text, text.runs);
    least += runs.empty() ? line.height : largest_font(runs).font_size;
  }
  if (least > height) return 1;
  // Five lines of 14.4 want 72. In a box of 70 they get 70 / 72 = 0.972 if the line height is
  // given, and otherwise 0.958, which makes them 69 high.
  return std::fmin(height / wanted, text.line_height ? 1 : kUsualShare);
}

void draw_rule(Canvas& canvas, Point baseline_start, double width, double ems_above,
               const TextRun& run) {
  // Heights grow downwards on the page, so a negative distance lies below the baseline. At a size
  // of 12 an underline starts 1.2 below it and is 0.6 thick.
  const double y = baseline_start.y - ems_above * run.font.font_size;
  const Rect rule{baseline_start.x, y, baseline_start.x + width, y + run.font.font_size / 20};
  canvas.fill(geometry::Path::from_rect(rule), run.color);
}

void draw_runs(Canvas& canvas, FontResources& fonts, TextRuns line, Point start, double scale) {
  for (const TextRun& run : line) {
    canvas.begin_text(start, run.color, scale * run.font.width_share);
    const auto [font, codes] = fonts.encode(run.text, run.font.face());
    canvas.show(font, run.font.font_size, codes);
    canvas.end_text();
    // Uses the same two factors as the text above, so the next run starts where this one's glyphs
    // end.
    const double width = drawn_width(run) * scale;
    if (run.underline) draw_rule(canvas, start, width, -0.1, run);
    if (run.line_through) draw_rule(canvas, start, width, 0.3, run);
    start.x += width;
  }
}

}  // namespace

StyledText StyledText::of_caption(const xfa_layout_engine::form::FormNode& node,
                                  const xfa_layout_engine::form::FormNodeStyle& style) {
  if (!node.box_model.caption) return {};
  const xfa_layout_engine::types::Caption& caption = *node.box_model.caption;
  TextRun plain = plain_run(node, style);
  if (caption.typeface) {
    // This also drops the field's size, weight, posture and colour, so what the caption leaves out
    // falls back to the defaults.
    plain = {};
    plain.font.use_typeface(*caption.typeface);
  }
  if (caption.font_weight) plain.font.bold = caption.font_weight == "bold";
  if (caption.font_posture) plain.font.italic = caption.font_posture == "italic";
  plain.font.font_size = caption.font_size.value_or(plain.font.font_size);
  // The alignment is not taken over from the field: without one of its own the caption is set to
  // the left.
  plain.font.h_align = caption.h_align.value_or(TextAlign::Left);
  plain.color = caption.font_color.value_or(plain.color);
  return {styled_runs(caption.text, plain, style.caption_spans),
          caption.v_align.value_or(VerticalAlign::Top)};
}

TextLayout StyledText::wrap(double width) const {
  return wrap_text(runs, width, first_line_indent, line_height);
}

double drawn_width(TextRuns line) {
  double width = 0;
  for (const TextRun& run : line) width += drawn_width(run);
  return width;
}

bool fits(Lines lines, const StyledText& text, const Rect& area) {
  using xfa_layout_engine::text::kLineSlack;
  return !is_too_high(lines, area) && std::ranges::none_of(lines, [&](const TextLine& line) {
    double width = line.indent;
    for (const TextRun& run : runs_of(line.text, text.runs)) {
      width += run.font.measure_width(run.text);
    }
    return width > area.width() + kLineSlack;
  });
}

TextLayout wrap_to_fit(const StyledText& text, const Rect& area) {
  const auto wrap = [&](double scale) {
    // Condensing by a scale is the same as wrapping in a wider area: 100 points at 0.8 take lines
    // of 125.
    return text.wrap(area.width() / scale + xfa_layout_engine::text::kLineSlack);
  };
  TextLayout best = wrap(1);
  if (best.lines.size() == 2) {
    constexpr double kHardlyNarrower = 0.96;
    // Done even if both lines would fit in height.
    if (TextLayout line = wrap(kHardlyNarrower); line.lines.size() == 1) return line;
  }
  // Goes from slight to strong condensing and stops once the height fits. A try replaces the best
  // only if it saves a line and each of its lines can be condensed enough. If none does, the
  // result may still be too high.
  for (const double scale : {0.96, 0.92, 0.88, 0.84, 0.8, kNarrowest}) {
    if (!is_too_high(best.lines, area)) break;
    TextLayout longer = wrap(scale);
    if (longer.lines.size() < best.lines.size() && can_be_condensed(longer.lines, text, area)) {
      best = std::move(longer);
    }
  }
  return best;
}

void draw_lines(Canvas& canvas, FontResources& fonts, Lines lines, const StyledText& text,
                const Rect& area, Overflow overflow) {
  const bool condenses = overflow == Overflow::Condense;
  const double height_share = condenses ? condensed_height_share(lines, text, area.height()) : 1;
  const double spare_height = area.height() - height_of(lines) * height_share;
  // A single line that is a little too high stays centred; more lines keep their start in view.
  const double lead = lines.size() == 1 ? spare_height : std::fmax(spare_height, 0);
  double top = area.y0 + lead * share_before(text.v_align);

  for (const TextLine& line : lines) {
    const double height = line.height * height_share;
    if (const std::vector<TextRun> runs = runs_of(line.text, text.runs); !runs.empty()) {
      const double room = area.width() - line.indent;
      const double width = drawn_width(runs);
      // With 90 points of room a line of 100 is scaled by 0.9, but one of 150 only by 0.75, to
      // 112.5. The spare width is then -22.5, and centred text sticks out by half of that at each
      // side.
      const double scale = condenses && width > room ? std::fmax(room / width, kNarrowest) : 1;
      const double spare_width = room - width * scale;
      const Point start{
          area.x0 + line.indent + spare_width * share_before(runs.front().font.h_align),
          top + baseline_offset(largest_font(runs), height)};
      draw_runs(canvas, fonts, runs, start, scale);
    }
    // Blank lines have no runs to draw but still move the next line down.
    top += height;
  }
}

}  // namespace pdf_xfa::render
