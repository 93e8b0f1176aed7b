/*
 * Swaps parts of one column of glyphs for new texts and moves the glyphs that stay to fit. A walk
 * through the glyphs in reading order keeps one shift in page units, which each new text sets anew
 * and the glyphs after it take on. A column that starts on the right lets its texts grow to the
 * left, unless one would start out of sight; then it is turned around and handled from the left.
 * The layouts go to PageChange last, since the walk still has to place and measure them.
 */
#include "edit/pdf-manip/text_edit/column_change.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>
#include <utility>

#include "edit/pdf-manip/text_edit/match.h"

namespace pdf_manip::text_edit {

using geometry::Affine;
using geometry::Rect;
using text_run::Glyph;

namespace {

// Where what follows the text joins it.
double far_end_of(const Layout& text, bool is_from_right) {
  if (text.lines.empty()) return text.place.kept_end.value_or(text.place.start);
  return is_from_right ? text.start_of_line(0) : text.end_of_line(0);
}

// Whether a new text would start where nothing shows if the column kept its right end.
bool lacks_room(const text_run::Scan& scan, const ChangedColumn& column) {
  double shift = 0;  // on the page, along the line
  for (const NewText& text : column.texts) {
    const Affine matrix = scan.matrix_at(scan.glyphs[text.old_glyphs.first]);
    const double scale = matrix.x_scale();
    const double distance = scale > 0 ? shift / scale : 0;
    for (size_t i = 0; i < text.layout.lines.size(); ++i) {
      const geometry::Point start{text.layout.start_of_line(i) + distance, 0};
      if (!text.sight.contains(matrix * start)) return true;
    }
    // Growth keeps its sign: if the left end goes from 0 to -10 at a scale of 2, the texts after
    // it start 20 further left on the page.
    shift += (far_end_of(text.layout, /*is_from_right=*/true) - text.old_end) * scale;
  }
  return false;
}

// Has it change as one that starts on the left.
void keep_left_end(ChangedColumn& column) {
  column.is_from_right = false;
  std::ranges::reverse(column.glyphs);
  for (NewText& text : column.texts) {
    // Each text must have a kept_end, as lay_out_stretch sets it for placed columns from the
    // right. That right end becomes the place where the rest joins, and without it the text runs
    // on from its start.
    auto& kept_end = text.layout.place.kept_end;
    text.old_end = *std::exchange(kept_end, std::nullopt);
  }
}

void for_each_old_glyph(const NewText& text, auto visit) {
  const auto visit_all = [&](GlyphRange glyphs) {
    for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) visit(i);
  };
  visit_all(text.old_glyphs);
  std::ranges::for_each(text.further_glyphs, visit_all);
}

}  // namespace

ColumnReport change_column(const PageText& page, ChangedColumn column, PageChange& change) {
  const text_run::Scan& scan = page.scan();
  // In lines from the right they can be drawn anywhere.
  const bool counts_blanks = !column.is_from_right;
  // counts_blanks has to be read before this, as keep_left_end clears is_from_right.
  if (column.is_from_right && lacks_room(scan, column)) keep_left_end(column);
  double shift = 0;  // on the page, along the line
  const auto own_shift = [&](uint32_t glyph) {
    constexpr double kRoundingError = 1e-6;
    const double scale = scan.matrix_at(scan.glyphs[glyph]).x_scale();
    return std::abs(shift) > kRoundingError && scale > 0 ? shift / scale : 0;
  };
  const auto box_of = [&](uint32_t i, double distance) {
    const Glyph& glyph = scan.glyphs[i];
    const text_run::TextState& state = scan.show_of(glyph).state;
    return text_box(state, scan.matrix_at(glyph) * Affine::translate(distance, 0),
                    state.width(*glyph.code));
  };
  std::optional<ColumnReport> report;
  const auto add = [&](const Rect& old_box, const Rect& new_box) {
    if (!report) report = {old_box, new_box};
    report->old_box = report->old_box.unite(old_box);
    report->new_box = report->new_box.unite(new_box);
  };
  // Returns the box of the new text.
  const auto place = [&](NewText& text) {
    const uint32_t first = text.old_glyphs.first;
    const Affine matrix = scan.matrix_at(scan.glyphs[first]);
    Extent& place = text.layout.place;
    // Taken before shift is set anew below, which already includes it: at a scale of 2, a shift of
    // 5 and a text that gets 4 longer give (2.5 + 4) * 2 = 13.
    const double distance = own_shift(first);
    place.start += distance;
    if (place.kept_end) *place.kept_end += distance;
    shift = (far_end_of(text.layout, column.is_from_right) - text.old_end) * matrix.x_scale();
    return text.layout.box(matrix);
  };

  std::unordered_map<uint32_t, size_t> texts;  // by old glyph
  for (size_t i = 0; i < column.texts.size(); ++i) {
    for_each_old_glyph(column.texts[i], [&](uint32_t glyph) { texts.emplace(glyph, i); });
  }
  std::vector<std::optional<Rect>> new_boxes(column.texts.size());
  for (const uint32_t glyph : column.glyphs) {
    const auto text = texts.find(glyph);
    if (text == texts.end()) {
      const double distance = own_shift(glyph);
      if (distance != 0) change.move(glyph, distance);
      if (counts_blanks || !scan.glyphs[glyph].code->is_blank) {
        add(box_of(glyph, 0), box_of(glyph, distance));
      }
    } else {
      auto& new_box = new_boxes[text->second];
      // Placed once, at the first of its glyphs that the walk meets; a second call would add the
      // shift to its start again.
      if (!new_box) new_box = place(column.texts[text->second]);
      add(box_of(glyph, 0), *new_box);
    }
  }
  for (NewText& text : column.texts) {
    // The layouts are moved away here, so the walk must be over. By then report is set if the
    // column holds a glyph of a changed text.
    report->has_lost_actual_text |= change.replace(text.old_glyphs, std::move(text.layout));
    for (const GlyphRange glyphs : text.further_glyphs) {
      report->has_lost_actual_text |= change.replace(glyphs, {});
    }
  }
  return *report;
}

}  // namespace pdf_manip::text_edit
