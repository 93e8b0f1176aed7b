/*
 * Records edits in a map ordered by glyph index, and turns them into new operations or into boxes
 * on the page. Replacing and moving only fill this record; writing and measuring are const and
 * read it together with the scan. The glyphs of one showing operation have consecutive indices, so
 * a single ordered walk can treat each operation as a whole. Drawing a layout and measuring its
 * ink step through lines, fonts and spacing in the same way, so a change to one has to be made in
 * the other.
 */
#include "edit/pdf-manip/text_edit/page_change.h"

#include <cmath>

#include "base/support/utf.h"
#include "edit/pdf-manip/scan/path.h"
#include "edit/pdf-manip/scan/show_writer.h"
#include "edit/pdf-manip/text_edit/actual_texts.h"
#include "model/morsane/text_string.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Affine;
using geometry::Rect;
using text_run::Scan;
using text_run::Show;
using text_run::ShowWriter;

std::string text_of(const Letter& letter) {
  const std::string first = support::to_utf8(letter.character);
  // A code may stand for more than its letter: "f" with a code text of "fi" gives "fi", while "A"
  // with a code text of "B" gives "A".
  return letter.code->text.starts_with(first) ? letter.code->text : first;
}

// Whether other readers copy the letter from its glyph. A filler is none.
bool is_copied(const Letter& letter) {
  const text_run::Code& code = *letter.code;
  return code.length == 0 || code.is_filler ||
         (code.is_text_copied && code.text == text_of(letter));
}

void write_lines(ShowWriter& writer, const Layout& layout, double pen, const PageText& page,
                 uint32_t container, FontChoice& fonts) {
  for (size_t i = 0; i < layout.lines.size(); ++i) {
    text_run::TextState state = layout.state_of_line(i);
    writer.set_state(state);
    writer.move_to(pen + layout.start_of_line(i));
    for (const Letter& letter : layout.lines[i]) {
      const text_run::Code& code = *letter.code;
      // A code without a font is shown in the current one. A switched font carries over to the
      // letters after it, until the next line starts again from the state of the layout.
      if (code.font && code.font != state.font) {
        state = fonts.with_font(page, container, std::move(state), *code.font);
        writer.set_state(state);
      }
      const bool has_actual_text = layout.tells_letters && !is_copied(letter);
      if (has_actual_text) {
        const auto text = tavorine_morsane::text_string(text_of(letter));
        writer.add({"BDC", {Name("Span"), Dictionary{{"ActualText", text}}}});
      }
      writer.show(code, layout.spacing_after(code));
      if (has_actual_text) writer.add({"EMC", {}});
    }
  }
}

Rect ink_of(const Layout& layout, const Affine& matrix) {
  Rect ink = text_run::kNowhere;
  for (size_t i = 0; i < layout.lines.size(); ++i) {
    text_run::TextState state = layout.state_of_line(i);
    double pen = layout.start_of_line(i);
    for (const auto& [character, code] : layout.lines[i]) {
      if (code->font) {
        state.font = code->font;
        ink = ink.unite((matrix * Affine::translate(pen, 0)).map_bounds(state.ink(*code)));
      }
      // Codes without a font add no ink, but their advance still counts for the place of what
      // follows.
      pen += state.advance(*code) + layout.spacing_after(*code);
    }
  }
  return ink;
}

// Bounds what is seen of a text. A font that is yet to be embedded has no outlines to tell, nor has
// one of Type 3, so then there is room for accents.
Rect seen_box(const Layout& layout, const Affine& matrix) {
  constexpr double kAccent = 0.2;  // in em
  if (layout.lines.empty()) return text_run::kNowhere;
  const Rect ink = ink_of(layout, matrix);
  if (!ink.is_empty()) return ink;
  // Scaled to the space of the mapped box: an em of 10 under a scale of 2 gives a margin of 0.2 *
  // 10 * 2 = 4. A negative em must not shrink the box.
  const double margin = kAccent * std::abs(layout.state.em()) * matrix.max_scale();
  return layout.box(matrix).inflated(margin, margin);
}

}  // namespace

bool PageChange::replace(GlyphRange old_text, Layout new_text) {
  const auto actual_texts = removable_actual_texts(page_.scan(), old_text).value();
  lost_actual_texts_.insert(actual_texts.begin(), actual_texts.end());
  for (uint32_t i = old_text.first; i <= old_text.last; ++i) glyphs_[i].is_removed = true;
  new_text.tells_letters = !actual_texts.empty();
  // The text hangs on a glyph that is itself removed, which works because write_show draws the
  // texts before it checks for removal. For glyphs 4 to 6, all three go and the text starts at the
  // pen of 4.
  glyphs_[old_text.first].texts_before.push_back(std::move(new_text));
  return !actual_texts.empty();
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
    // write_show has covered every change in this operation. If it shows glyphs 10 to 14, and 11,
    // 13 and 20 have changed, the walk goes from 11 straight to 20.
    change = glyphs_.lower_bound(show.first_glyph + show.glyph_count);
  }
  for (const uint32_t index : lost_actual_texts_) {
    const text_run::MarkedContent& marked = scan.marked_content[index];
    Operation start = scan.containers[marked.container].content.operations()[marked.op_index];
    start.operands.back().get_if<Dictionary>()->remove("ActualText");
    // Relies on the loop above having made an editor for this container, so the glyphs have to be
    // written first.
    contents.at(marked.container).replace(marked.op_index, {std::move(start)});
  }
  return contents;
}

std::vector<PageChange::Place> PageChange::places() const {
  const Scan& scan = page_.scan();
  std::vector<Place> places;
  std::optional<uint32_t> last_show;
  for (const auto& [index, change] : glyphs_) {
    const text_run::Glyph& glyph = scan.glyphs[index];
    const Show& show = scan.show_of(glyph);
    if (show.container == 0) continue;
    const Affine matrix = scan.matrix_at(glyph);
    const Rect ink = scan.ink(glyph);
    // Both boxes start as the ink of the first changed glyph, so `after` includes it even if it is
    // removed and nothing takes its place.
    if (std::exchange(last_show, glyph.show) != glyph.show) {
      places.push_back({show.container, ink, ink});
    }
    Place& place = places.back();
    place.before = place.before.unite(ink);
    for (const Layout& text : change.texts_before) {
      place.after = place.after.unite(seen_box(text, matrix));
    }
    if (change.is_removed) continue;
    // The shift applies to the glyph alone. New texts are measured from its old pen, where
    // write_show draws them.
    const Affine moved = matrix * Affine::translate(change.shift, 0);
    place.after = place.after.unite(moved.map_bounds(show.state.ink(*glyph.code)));
  }
  return places;
}

std::vector<Operation> PageChange::write_show(const Show& show, FontChoice& fonts) const {
  const Scan& scan = page_.scan();
  ShowWriter writer(scan, show);
  auto change = glyphs_.lower_bound(show.first_glyph);
  for (uint32_t i = show.first_glyph; i < show.first_glyph + show.glyph_count; ++i) {
    const text_run::Glyph& glyph = scan.glyphs[i];
    double pen = glyph.pen;
    // `change` keeps step with `i`, moving on only once its glyph is reached.
    if (change != glyphs_.end() && change->first == i) {
      const auto& [texts_before, shift, is_removed] = change++->second;
      for (const Layout& text : texts_before) {
        write_lines(writer, text, glyph.pen, page_, show.container, fonts);
      }
      // The texts have set states of their own, which must not leak into the remaining glyphs,
      // even if this one is removed.
      if (!texts_before.empty()) writer.set_state(fonts.named(page_, show));
      if (is_removed) continue;
      pen += shift;
    }
    // Each glyph is placed from its own old pen: one at 10 with a shift of -2 goes to 8, while an
    // unchanged one at 15 stays there. So removed glyphs leave their room open unless later ones
    // are moved too.
    writer.move_to(pen);
    writer.show(*glyph.code);
  }
  return std::move(writer).finish(show.is_continued);
}

}  // namespace pdf_manip::text_edit
