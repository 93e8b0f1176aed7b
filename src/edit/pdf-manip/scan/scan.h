// What a page shows, glyph by glyph, and which operation of which stream shows it.
#pragma once

#include <limits>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/geometry/affine.h"
#include "base/support/line_spacing.h"
#include "base/support/small_vector.h"
#include "edit/pdf-manip/content_editor.h"
#include "edit/pdf-manip/fonts/font_map.h"

namespace pdf_manip::text_run {

// The part of the graphics state that bears on text (ISO 32000-1, 9.3).
struct TextState {
  // The width of the code's glyph, and what showing it adds to the pen, which is that and the
  // spacing. Both in text space along the writing direction.
  double width(const Code& code) const { return code.width * font_size * scaling(); }
  double advance(const Code& code) const;
  // Whether the spacing takes the pen back over the whole glyph, as some producers do to draw from
  // the right.
  bool moves_back_over(const Code& code) const {
    return width(code) != 0 && width(code) * advance(code) <= 0;
  }
  // What the number -1 in a TJ array adds to it.
  double adjustment_unit() const { return font_size * scaling() / 1000; }
  // Horizontal scaling as a factor on advances, which is 1 in vertical writing.
  double scaling() const { return font->is_vertical() ? 1 : horiz_scaling / 100; }
  bool is_invisible() const { return render_mode == 3; }
  // Whether it is painted at opacity 0, and clips nothing that would show its letters.
  bool is_transparent() const;
  bool adds_to_clip() const { return render_mode >= 4; }
  // One em in text space, with the sign of the font size.
  double em() const { return font_size * font->em(); }
  // In text space and not normalised: `length` along a line from the pen on, and across it from
  // the descent to the ascent, or one em in vertical writing.
  geometry::Rect extent(double length, const Heights& heights) const;
  // Bounds the code's outline, in text space from the pen on. Empty if it has none.
  geometry::Rect ink(const Code& code) const;

  const Font* font = nullptr;  // never null in a scan
  std::string_view font_name;  // empty if `gs` chose the font, or nothing did
  double font_size = 0;
  double char_spacing = 0;
  double word_spacing = 0;
  double horiz_scaling = 100;
  double leading = 0;
  double text_rise = 0;
  int render_mode = 0;
  // Whether the opacity is 0 for what is filled (ca) or stroked (CA), or for the group around it.
  bool has_clear_fill = false;
  bool has_clear_stroke = false;
  bool is_in_clear_group = false;
  support::SmallVector<float, 4> fill_color = {0};
};

// One run through a content stream. A form that is drawn twice is two of these, and one
// that holds no text, image, shape or marked content is left out.
struct Container {
  ObjectId id;  // of the page, or of the form's stream
  // Unchanged. Copy it to edit it.
  content_editor::ContentEditor content;
  FontMap fonts;
  // The container that draws this one, and its `Do`. The root has none.
  std::optional<uint32_t> parent;
  uint32_t parent_op_index = 0;
  // Not so for a form without any, which uses those of the container that draws it.
  bool has_resources = true;
  // Whether a form is drawn within itself. The scan leaves that out.
  bool draws_itself = false;
  // With which it starts. The first leads from its own space to the page.
  geometry::Affine matrix = {};
  double line_width = 1;
};

// A BMC or BDC operation.
struct MarkedContent {
  uint32_t container = 0;
  uint32_t op_index = 0;
  uint32_t end = std::numeric_limits<uint32_t>::max();  // its EMC, if there is one
  std::optional<uint32_t> parent;  // the enclosing one, which may lie in an outer container
  Lookup properties;               // whether written in place or named
  // The nearest sequences that have /ActualText and /MCID, this one included.
  std::optional<uint32_t> with_actual_text;
  std::optional<uint32_t> with_mcid;
};

// A Tj, TJ, ' or " operation.
struct Show {
  uint32_t container = 0;
  uint32_t op_index = 0;
  uint32_t first_glyph = 0;
  uint32_t glyph_count = 0;
  std::optional<uint32_t> marked_content;  // the innermost
  TextState state;
  // From text space to the page, with the origin at the pen before the first element.
  geometry::Affine matrix;
  geometry::Affine line_matrix;  // from which the next Td counts
  geometry::Rect clip;           // bounds on the page what is seen of the text
  double advance = 0;            // of the whole operation, in text space
  // Whether the next showing operation of its container starts at the pen that this one leaves.
  bool is_continued = false;
  bool is_placed = false;  // by BT or Tm, without regard to the operation before
};

struct Glyph {
  const Code* code = nullptr;
  uint32_t show = 0;
  double pen = 0;  // from the start of the operation, in text space along the writing direction
};

// Whether the glyph adds to the letter before it, such as an accent or a vowel sign. One that a
// font makes for a group of letters may have no text of its own.
bool adds_to_letter(const Glyph& glyph);

// An image XObject or an inline image, which fills the unit square under `matrix`.
struct Image {
  uint32_t container = 0;
  uint32_t op_index = 0;
  std::optional<ObjectId> id;  // nothing for an inline image
  geometry::Affine matrix;
};

// A group that a graphics state makes the soft mask of what follows. What it draws is not part of
// the scan.
struct Mask {
  uint32_t container = 0;
  uint32_t op_index = 0;  // of the gs that chooses the state
  ObjectId group;
  geometry::Affine matrix;  // of its space, before its own /Matrix
};

// A line that is letter-spaced although no character spacing (Tc) says so.
struct SpacedLine {
  uint32_t first_glyph = 0;
  uint32_t end_glyph = 0;     // not included
  double letter_spacing = 0;  // on the page
};

// How a glyph, or a piece of text, stands to the one before it. At a seam nothing parts them for a
// reader, but a blank that the second one covers: there one word may go on, or two may meet. So it
// is beside the signs of a letter-spaced number, and within the words of a SpacedLine, as other
// readers part them.
enum class Separation : uint8_t { None, Seam, Gap, NewLine };

// Everything is in content order and refers to the rest by index. Positions are in unrotated page
// space, and a hostile file can make them infinite or NaN. Borrows from the document.
struct Scan {
  const Show& show_of(const Glyph& glyph) const { return shows[glyph.show]; }
  std::span<const Glyph> glyphs_of(const Show& show) const {
    return std::span(glyphs).subspan(show.first_glyph, show.glyph_count);
  }

  // The nearest marked content around the show that has /ActualText.
  std::optional<uint32_t> actual_text_of(const Show& show) const {
    return show.marked_content ? marked_content[*show.marked_content].with_actual_text
                               : std::nullopt;
  }

  // The text matrix times the CTM at the glyph. Text rise is not part of it.
  geometry::Affine matrix_at(const Glyph& glyph) const;
  // Whether its line runs to the left though its letters are not seen so, as where Hebrew or Arabic
  // text lies invisibly over a scan, in the order in which it is read.
  bool is_mirrored(const Glyph& glyph) const;
  // Bounds the glyph's own width from the font's descent to its ascent, or one em across a
  // vertical line. Letters that the matrix slants are set upright, as they would share their places
  // with their neighbours.
  geometry::Rect cell(const Glyph& glyph) const {
    return cell(glyph, glyph.code->width, show_of(glyph).state.font->heights());
  }
  // Without what reaches into the lines above and below, or into the next letter. An invisible one
  // may lie on a letter of another width.
  geometry::Rect cell_in_line(const Glyph& glyph) const {
    const TextState& state = show_of(glyph).state;
    const double width = state.is_invisible() ? glyph.code->width : glyph.code->letter_width;
    return cell(glyph, width, state.font->heights_in_line());
  }
  // Bounds its outline. Empty if it has none.
  geometry::Rect ink(const Glyph& glyph) const;
  // What shows of a box around one of the glyphs. Nothing if it is clipped away.
  std::optional<geometry::Rect> seen_part(const geometry::Rect& box, const Glyph& glyph) const {
    const auto own = glyph_clips.find(&glyph - glyphs.data());
    const geometry::Rect& clip = own == glyph_clips.end() ? show_of(glyph).clip : own->second;
    return clip.overlaps(box) ? std::optional(box.intersect(clip)) : std::nullopt;
  }
  // Both are of this scan. From the end of one glyph to the start of the next, in em. Nothing if
  // they do not stand in one line, in this order.
  std::optional<double> gap(const Glyph& previous, const Glyph& next) const;
  // Where a blank is covered, only a Reader can tell the seam.
  Separation separation(const Glyph& previous, const Glyph& next) const;
  // Whether the next letter starts right where the previous one ends, whatever blanks are drawn
  // between them, or a little before that, where kerning has placed the first of these.
  bool covers_blank(const Glyph& previous, const Glyph& blank, const Glyph& next) const;
  // Whether the gap between them may be letter spacing that no Tc sets. The cells of tables are
  // often placed by BT or Tm.
  bool may_space_letters(const Glyph& previous, const Glyph& next) const;
  // That gap, as it is on the page.
  support::LineSpacing::Gap on_page(double gap_in_em, const Glyph& previous) const;
  // That of its SpacedLine, or 0 if the glyph is in none.
  double letter_spacing_of(const Glyph& glyph) const;
  // As an accent and its letter do.
  bool lie_over_each_other(const Glyph& first, const Glyph& second) const;

  // The container whose resources this one uses.
  uint32_t holder_of_resources(uint32_t container) const {
    while (!containers[container].has_resources) container = *containers[container].parent;
    return container;
  }

  std::vector<Container> containers;  // the root first
  std::vector<MarkedContent> marked_content;
  std::vector<Show> shows;
  std::vector<Glyph> glyphs;
  // By index, for glyphs to which the clip of their operation does not apply. A scanner gives none.
  std::unordered_map<size_t, geometry::Rect> glyph_clips;
  // By index, what glyphs stand for whose /ActualText is that of others. Nothing if that is all
  // there is to tell it.
  std::unordered_map<uint32_t, std::optional<std::string>> misplaced_texts;
  std::vector<Image> images;
  std::vector<Mask> masks;
  std::vector<SpacedLine> spaced_lines;
  // Operations, array elements and bytes of text together: what the scan cost.
  size_t work = 0;

 private:
  geometry::Rect cell(const Glyph& glyph, double width, const Heights& heights) const;
  // Whether nothing but numbers within TJ moves the pen between them.
  bool is_continued(const Glyph& previous, const Glyph& next) const;
  // Whether nothing joins the glyphs at these places, or one does not exist.
  bool are_apart(size_t first, size_t second) const;
  // Whether the gap only spaces out the letters of a word.
  bool is_letter_spacing(double gap_in_em, const Glyph& previous, const Glyph& next) const;
  bool is_in_spaced_line(double gap_in_em, const Glyph& previous, const Glyph& next) const;
  // The same beside a sign of a number, as pdf-engine/text/spaced_number.h has it.
  bool is_in_spaced_number(double gap_in_em, const Glyph& previous, const Glyph& next) const;
};

}  // namespace pdf_manip::text_run
