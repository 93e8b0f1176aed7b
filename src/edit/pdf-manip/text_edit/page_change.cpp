#include "edit/pdf-manip/text_edit/page_change.h"

#include "edit/pdf-manip/scan/show_writer.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Scan;
using text_run::Show;
using text_run::ShowWriter;

void write_lines(ShowWriter& writer, const Layout& layout, double pen, const PageText& page,
                 FontChoice& fonts) {
  for (size_t i = 0; i < layout.lines.size(); ++i) {
    text_run::TextState state = layout.state_of_line(i);
    writer.set_state(state);
    writer.move_to(pen + layout.start_of_line(i));
    for (const auto& [character, code] : layout.lines[i]) {
      if (code->font && code->font != state.font) {
        state = fonts.with_font(page, std::move(state), *code->font);
        writer.set_state(state);
      }
      writer.show(*code, layout.spacing_after(*code));
    }
  }
}

}  // namespace

void PageChange::remove(GlyphRange glyphs) {
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) glyphs_[i].is_removed = true;
}

void PageChange::insert(uint32_t glyph, Layout layout) {
  glyphs_[glyph].texts_before.push_back(std::move(layout));
}

void PageChange::move(uint32_t glyph, double distance) { glyphs_[glyph].shift += distance; }

std::map<uint32_t, content_editor::ContentEditor> PageChange::write(FontChoice& fonts) const {
  const Scan& scan = page_.scan();
  std::map<uint32_t, content_editor::ContentEditor> contents;
  for (auto change = glyphs_.begin(); change != glyphs_.end();) {
    const Show& show = scan.show_of(scan.glyphs[change->first]);
    const auto content =
        contents.try_emplace(show.container, scan.containers[show.container].content).first;
    content->second.replace(show.op_index, write_show(show, fonts));
    change = glyphs_.lower_bound(show.first_glyph + show.glyph_count);
  }
  return contents;
}

std::vector<Operation> PageChange::write_show(const Show& show, FontChoice& fonts) const {
  const Scan& scan = page_.scan();
  ShowWriter writer(scan, show);
  auto change = glyphs_.lower_bound(show.first_glyph);
  for (uint32_t i = show.first_glyph; i < show.first_glyph + show.glyph_count; ++i) {
    const text_run::Glyph& glyph = scan.glyphs[i];
    double pen = glyph.pen;
    if (change != glyphs_.end() && change->first == i) {
      const auto& [texts_before, shift, is_removed] = change++->second;
      for (const Layout& text : texts_before) write_lines(writer, text, glyph.pen, page_, fonts);
      if (!texts_before.empty()) writer.set_state(fonts.named(page_, show.state));
      if (is_removed) continue;
      pen += shift;
    }
    writer.move_to(pen);
    writer.show(*glyph.code);
  }
  return std::move(writer).finish(show.is_continued);
}

}  // namespace pdf_manip::text_edit
