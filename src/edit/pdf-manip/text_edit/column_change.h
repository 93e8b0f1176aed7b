// New texts among what stays of a match.
#pragma once

#include <vector>

#include "edit/pdf-manip/text_edit/page_change.h"

namespace pdf_manip::text_edit {

// In the place of some glyphs of a column. What counts along the line does so in the text space of
// the first of them.
struct NewText {
  GlyphRange old_glyphs;
  std::vector<GlyphRange> further_glyphs = {};  // that go, too
  double old_end = 0;  // where what follows them joined them, in the order in which it is read
  Layout layout;
  geometry::Rect sight = {};  // in which a new text must start that keeps its right end
  double font_size = 0;       // as callers should see it
  bool is_substituted = false;
};

// A part of a match that neither a line end nor a wide gap parts.
struct ChangedColumn {
  std::vector<uint32_t> glyphs;  // from its start
  std::vector<NewText> texts;
  bool is_from_right = false;  // starts there
};

struct ColumnReport {
  geometry::Rect old_box;
  geometry::Rect new_box;
  bool has_lost_actual_text = false;
};

// Puts in the new texts, and moves what follows each of them by as much as it is longer or shorter
// than the old one. From the right, what comes before them moves if there is no room for them.
ColumnReport change_column(const PageText& page, ChangedColumn column, PageChange& change);

}  // namespace pdf_manip::text_edit
