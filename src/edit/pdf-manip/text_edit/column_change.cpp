#include "edit/pdf-manip/text_edit/column_change.h"

#include <cmath>
#include <optional>
#include <utility>

#include "edit/pdf-manip/text_edit/match.h"

namespace pdf_manip::text_edit {

using geometry::Affine;
using geometry::Rect;
using text_run::Glyph;

ColumnReport change_column(const PageText& page, ChangedColumn column, PageChange& change) {
  const text_run::Scan& scan = page.scan();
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
  uint32_t next = column.glyphs.first;
  const auto move_all_before = [&](uint32_t end) {
    for (; next < end; ++next) {
      const double distance = own_shift(next);
      if (distance != 0) change.move(next, distance);
      add(box_of(next, 0), box_of(next, distance));
    }
  };

  for (NewText& text : column.texts) {
    const auto [first, last] = text.old_glyphs;
    Layout& layout = text.layout;
    move_all_before(first);
    const double distance = own_shift(first);
    layout.place.start += distance;
    if (layout.place.kept_end) *layout.place.kept_end += distance;
    const double end = layout.lines.empty() ? layout.place.start : layout.end_of_line(0);
    const Affine matrix = scan.matrix_at(scan.glyphs[first]);
    shift = (end - text.old_end) * matrix.x_scale();
    const Rect new_box = layout.box(matrix);
    for (; next <= last; ++next) add(box_of(next, 0), new_box);
    report->has_lost_actual_text |= change.replace(text.old_glyphs, std::move(layout));
  }
  move_all_before(column.glyphs.last + 1);
  return *report;
}

}  // namespace pdf_manip::text_edit
