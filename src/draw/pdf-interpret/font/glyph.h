#pragma once

#include "base/geometry/affine.h"
#include "draw/pdf-interpret/font/font.h"
#include "draw/pdf-interpret/paint.h"

namespace pdf_syntax {
class Resources;
}

namespace pdf_interpret {
class Context;
class Device;
}  // namespace pdf_interpret

namespace pdf_interpret::font {

// A character being shown. It borrows from the interpreter, and holds only during the device call
// that receives it. Glyph space has 1000 units for each of text space, with y upward.
class Glyph {
 public:
  Glyph(const std::shared_ptr<const Font>& font, const Character& character, Context& context,
        const pdf_syntax::Resources& resources)
      : font_(font), character_(character), context_(context), resources_(resources) {}

  const Font& font() const { return *font_; }
  // For a device that remembers the font beyond this call.
  const std::shared_ptr<const Font>& shared_font() const { return font_; }
  uint32_t char_code() const { return character_.code; }

  // In UTF-8.
  std::optional<std::string> as_unicode() const { return font_->char_code_to_unicode(character_); }
  // Whether the document states another text for it.
  bool is_misnamed() const { return font_->misnomer(character_).has_value(); }
  bool is_drawn_apart() const { return font_->is_drawn_apart(character_); }

  // In glyph space, without character and word spacing: along x, or along y (and so negative) if
  // the font is vertical. Nothing if the font knows no width.
  std::optional<float> advance() const {
    return character_.has_width ? std::optional(character_.advance) : std::nullopt;
  }
  // What the character spacing (Tc) adds to that, in em.
  double letter_spacing() const;
  // Where the pen stands, in glyph space. Only in a vertical font is it not the origin.
  geometry::Point pen() const { return {-character_.origin_x, -character_.origin_y}; }

  // Cheap enough to ask of every glyph.
  GlyphIdentifier identifier() const { return font_->identifier(character_); }

  // Whether the font shows anything for it. This may have to make the outline.
  bool is_drawn() const { return font_->presence(character_) == GlyphPresence::Drawn; }
  bool is_filler() const { return font_->is_filler(character_); }
  // Made anew at each call. Empty for a Type 3 glyph.
  geometry::Path outline() const { return font_->outline_glyph(character_); }
  // Where that is empty: whether this is for damage, and what to draw instead if it is.
  bool is_damaged() const { return font_->is_damaged(character_); }
  geometry::Path substitute() const {
    return is_damaged() ? font_->substitute_outline(character_) : geometry::Path();
  }

  bool is_type3() const { return font_->as_type3() != nullptr; }
  // Whether a Type 3 glyph is only a shape (d1), which takes the paint of the text.
  bool is_shape_glyph() const;
  // Runs the procedure of a Type 3 glyph. The arguments are those of `Device::draw_glyph`, though
  // `paint` and `device` may be others than received. `clip_bounds`, in the space that `transform`
  // leads to, replaces that of the content showing the glyph. A shape glyph starts opaque and
  // without a soft mask, since those of the text apply to it as a whole; that is left to the
  // device. True if the glyph uses nothing of that content but its graphics state.
  bool render_glyph(const geometry::Affine& transform, const geometry::Affine& glyph_transform,
                    const Paint& paint, Device& device,
                    const std::optional<geometry::Rect>& clip_bounds = std::nullopt) const;

 private:
  const std::shared_ptr<const Font>& font_;
  const Character& character_;
  Context& context_;
  const pdf_syntax::Resources& resources_;
};

}  // namespace pdf_interpret::font
