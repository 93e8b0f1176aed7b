/*
 * Draws a Type 3 glyph by interpreting its procedure as nested content, in a state derived from
 * that of the text. The procedure is looked up by character code; without one, or if the run
 * refuses to enter it, nothing is drawn. A shape glyph goes through a device that puts the paint
 * of the text in place of its own.
 */
#include "draw/pdf-interpret/font/glyph.h"

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/font/simple/type3.h"
#include "draw/pdf-interpret/interpret/interpret.h"
#include "draw/pdf-interpret/stencil_device.h"
#include "model/pdf-syntax/page/resources.h"

namespace pdf_interpret::font {
namespace {

using geometry::Affine;
using pdf_syntax::Resources;

// Paints a shape glyph in the paint of its text. Text within the glyph keeps its own.
class ShapeGlyphDevice final : public StencilDevice {
 public:
  using StencilDevice::StencilDevice;

  void draw_glyph(const Glyph& glyph, const Affine& transform, const Affine& glyph_transform,
                  const Paint& paint, const GlyphDrawMode& mode) override {
    inner().draw_glyph(glyph, transform, glyph_transform, paint, mode);
  }
};

}  // namespace

double Glyph::letter_spacing() const {
  const TextState& text = context_.get().text_state;
  // Returning early for zero spacing avoids 0/0 at font size 0. With spacing 0.5, size 10 and an
  // em of 1 the result is 0.05.
  return text.char_spacing == 0 ? 0 : text.char_spacing / (text.font_size * font_->em_size());
}

bool Glyph::is_shape_glyph() const {
  const Type3* font = font_->as_type3();
  const auto procedure = font ? font->procedure(character_.code, context_.run()) : nullptr;
  return procedure && procedure->is_shape;
}

bool Glyph::render_glyph(const Affine& transform, const Affine& glyph_transform, const Paint& paint,
                         Device& device, const std::optional<geometry::Rect>& clip_bounds) const {
  const Type3* font = font_->as_type3();
  const auto procedure = font ? font->procedure(character_.code, context_.run()) : nullptr;
  if (!procedure) return false;
  // Read before the content runs, to be compared at the end: an unchanged count means that nothing
  // in between registered a dependence.
  const uint64_t dependences = context_.run().dependences();
  const auto level = context_.run().enter(procedure->key);
  if (!level) return false;

  // The font matrix leads to text space, and the factor 1000 from there to glyph space. A matrix
  // of 0.001 takes x = 750 to 0.75 and back to 750.
  State state(transform * glyph_transform * Affine::scale(1000) * font->font_matrix());
  GraphicsState& graphics = state.graphics_state = context_.get().graphics_state;
  if (procedure->is_shape) {
    graphics.fill.color.alpha = graphics.stroke.color.alpha = 1;
    graphics.soft_mask.reset();
  }
  Context context(context_.run(), std::move(state), clip_bounds.value_or(context_.bbox()));

  // The resources form a chain: those of the procedure, if it has its own, then the font's, then
  // those of the content showing the glyph.
  Resources resources = Resources::from_parent(font->resources(), resources_);
  if (procedure->resources) {
    resources = Resources::from_parent(procedure->resources, std::move(resources));
  }
  if (procedure->is_shape) {
    ShapeGlyphDevice shape_device(device, paint);
    interpret(procedure->content, resources, context, shape_device);
  } else {
    interpret(procedure->content, resources, context, device);
  }
  return context_.run().dependences() == dependences;
}

}  // namespace pdf_interpret::font
