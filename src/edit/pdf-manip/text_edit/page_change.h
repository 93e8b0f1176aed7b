// What edits make of the glyphs of a page.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "edit/pdf-manip/text_edit/font_choice.h"
#include "edit/pdf-manip/text_edit/layout.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

// Gathers what becomes of each glyph, and then writes the content that shows it. Whatever is not
// named stays as it is: an operation that is written anew leaves the pen where it did. Borrows the
// page.
class PageChange {
 public:
  explicit PageChange(const PageText& page) : page_(page) {}

  bool is_empty() const { return glyphs_.empty(); }

  // The pen of the first glyph is the origin of the new text. Returns whether an /ActualText goes
  // with the old one. Then each new letter that its glyph does not state gets one of its own.
  bool replace(GlyphRange old_text, Layout new_text);
  // Along its line, in its own text space. Another move adds to the first.
  void move(uint32_t glyph, double distance);

  // The new content of each container in which something changes.
  std::map<uint32_t, content_editor::ContentEditor> write(FontChoice& fonts) const;

  // Where a form has shown what changes, and where it is going to, both on the page.
  struct Place {
    uint32_t container;
    geometry::Rect before;
    geometry::Rect after;
  };
  // One for each showing operation.
  std::vector<Place> places() const;

 private:
  struct GlyphChange {
    std::vector<Layout> texts_before;
    double shift = 0;
    bool is_removed = false;
  };

  std::vector<Operation> write_show(const text_run::Show& show, FontChoice& fonts) const;

  const PageText& page_;
  std::map<uint32_t, GlyphChange> glyphs_;
  std::set<uint32_t> lost_actual_texts_;  // by marked content
};

}  // namespace pdf_manip::text_edit
