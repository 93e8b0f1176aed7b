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

  void remove(GlyphRange glyphs);
  // Draws the text before the glyph, whose pen is the origin of the layout.
  void insert(uint32_t glyph, Layout layout);
  // Along its line, in its own text space. Another move adds to the first.
  void move(uint32_t glyph, double distance);

  // The new content of each container in which something changes.
  std::map<uint32_t, content_editor::ContentEditor> write(FontChoice& fonts) const;

 private:
  struct GlyphChange {
    std::vector<Layout> texts_before;
    double shift = 0;
    bool is_removed = false;
  };

  std::vector<Operation> write_show(const text_run::Show& show, FontChoice& fonts) const;

  const PageText& page_;
  std::map<uint32_t, GlyphChange> glyphs_;
};

}  // namespace pdf_manip::text_edit
