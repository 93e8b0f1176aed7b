/*
 * Draws a whole page: its content stream first, then the normal appearance of each annotation that
 * the settings and flags allow. Annotations rely on the content leaving the context's state as it
 * began, since they are placed in the page's own user space. The starting transform is computed
 * separately, from the page's visible box and rotation. A failure to get the content or to place
 * one annotation does not stop the rest.
 */
#include "draw/pdf-interpret/interpret/page.h"

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/interpret/interpret.h"
#include "draw/pdf-interpret/x_object/form.h"
#include "model/pdf-syntax/appearance_state.h"
#include "model/pdf-syntax/page/page.h"

namespace pdf_interpret {
namespace {

using geometry::Affine;
using geometry::Rect;
using pdf_syntax::Dict;
using pdf_syntax::Name;
using pdf_syntax::Rotation;
using pdf_syntax::Stream;

// A bit in /F, not a value to compare with: 6 contains it and hides the annotation, 32 does not.
constexpr int64_t kHiddenFlag = 2;

// /FT is read from the annotation itself, so a widget that has it only on its /Parent is still
// drawn.
bool is_skipped(const Dict& annotation, const InterpreterSettings& settings) {
  if ((annotation.get<int64_t>("F").value_or(0) & kHiddenFlag) != 0) return true;
  return settings.skip_signature_widgets && annotation.get<Name>("FT") == "Sig";
}

// Stretches the form's transformed box over the annotation's rectangle (ISO 32000-1, 12.5.5).
std::optional<Affine> fit_appearance(const FormXObject& form, const Rect& rect) {
  const Rect box = form.matrix.map_bounds(form.bbox);
  // An empty box would make the divisions below divide by zero.
  if (box.is_empty() || !box.is_finite()) return std::nullopt;
  const double sx = rect.width() / box.width();
  const double sy = rect.height() / box.height();
  // For a box [10 10 110 60] and a rectangle [0 0 200 200], sx is 2, sy is 4 and the offsets are
  // -20 and -40, which takes the corner 10,10 to 0,0.
  return Affine{sx, 0, 0, sy, rect.x0 - sx * box.x0, rect.y0 - sy * box.y0};
}

void draw_annotation(const Dict& annotation, const pdf_syntax::Resources& resources,
                     Context& context, Device& device) {
  const auto stream = normal_appearance_stream(annotation);
  if (!stream || is_skipped(annotation, context.settings())) return;
  const auto form = FormXObject::load(*stream, context.run());
  const auto rect = annotation.get<Rect>("Rect");
  const auto placement = form && rect ? fit_appearance(*form, *rect) : std::nullopt;
  if (!placement) return;

  context.save_state();
  // The form's own matrix is applied on top when the form is drawn, so the placement must not
  // include it.
  context.pre_concat_affine(*placement);
  draw_form_xobject(resources, *form, context, device);
  context.restore_state(device);
}

// Onto a page that has this size once it is turned, with y downward.
Affine turn_downward(Rotation rotation, double width, double height) {
  // `width` and `height` are those after the turn. A quarter turn swaps x and y, taking a point 3
  // right and 5 up to 5,3.
  switch (rotation) {
    case Rotation::Quarter: return {0, 1, 1, 0, 0, 0};
    case Rotation::Half: return {-1, 0, 0, 1, width, 0};
    case Rotation::ThreeQuarters: return {0, -1, -1, 0, width, height};
    case Rotation::None: break;
  }
  return {1, 0, 0, -1, 0, height};
}

}  // namespace

Affine initial_transform(const pdf_syntax::Page& page, bool invert_y) {
  const auto [width, height] = page.render_dimensions();
  const Rect box = page.visible_box();
  const Affine downward =
      turn_downward(page.rotation(), width, height) * Affine::translate(-box.x0, -box.y0);
  // The second flip undoes the downward y of the first, as it uses the same height.
  return invert_y ? downward : turn_downward(Rotation::None, width, height) * downward;
}

void interpret_page(const pdf_syntax::Page& page, Context& context, Device& device) {
  if (const auto content = page.page_stream()) {
    interpret(*content, page.resources(), context, device);
  } else {
    warn_if_too_large(content.error(), context.run().warning_sink());
  }
  if (!context.settings().render_annotations) return;
  for (const Dict& annotation : page.annots()) {
    draw_annotation(annotation, page.resources(), context, device);
  }
}

// /N is either the stream itself or a dictionary with one stream per state. A state named by /AS
// that has no stream gives no appearance, even if /V names one that has.
std::optional<Stream> normal_appearance_stream(const Dict& annotation) {
  const auto appearances = annotation.get<Dict>("AP");
  const auto normal = appearances ? appearances->get("N") : std::nullopt;
  if (!normal) return std::nullopt;
  const Dict* states = normal->get_if<Dict>();
  if (states == nullptr) return normal->as<Stream>();
  const auto parent = annotation.get<Dict>("Parent");
  const auto state = pdf_syntax::shown_state(
      annotation.get<Name>("AS"), annotation.get<Name>("V"),
      parent ? parent->get<Name>("V") : std::nullopt,
      [&](const Name& name) { return states->get<Stream>(name).has_value(); });
  return state ? states->get<Stream>(*state) : std::nullopt;
}

}  // namespace pdf_interpret
