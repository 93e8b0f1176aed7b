/*
 * Loads form XObjects through the cache and draws them. Drawing saves the graphics state, sets up
 * the form's matrix, clip and perhaps a group, interprets the content, and then undoes this in
 * reverse order. The order matters, since clips and groups have to nest on the device.
 */
#include "draw/pdf-interpret/x_object/form.h"

#include <utility>

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/interpret/interpret.h"
#include "draw/pdf-interpret/resource_memo.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Dict;

std::shared_ptr<const FormXObject> read_form(const pdf_syntax::Stream& stream,
                                             const WarningSink& sink) {
  const Dict& dict = stream.dict();
  auto decoded = decode_or_warn(stream, sink);
  const auto box = dict.get<std::array<float, 4>>("BBox");
  if (!decoded || !box) return nullptr;
  const auto group = dict.get<Dict>("Group");
  return std::make_shared<FormXObject>(FormXObject{
      .decoded = *std::move(decoded),
      .dict = dict,
      .matrix = dict.get<geometry::Affine>("Matrix").value_or(geometry::Affine{}),
      .bbox = {(*box)[0], (*box)[1], (*box)[2], (*box)[3]},
      .is_transparency_group = group && group->get<pdf_syntax::Name>("S") == "Transparency",
      .is_isolated = group && group->get<bool>("I").value_or(false),
      .key = cache_key(stream)});
}

// Moves the opacity, soft mask and blend mode from the graphics state to a new group.
void open_group(const FormXObject& form, GraphicsState& graphics, Device& device) {
  // The group applies these to its result as a whole, so the state is reset for the content.
  // Otherwise an object at opacity 0.5 would be faded twice, to 0.25.
  device.push_transparency_group({graphics.fill.color.alpha, std::exchange(graphics.soft_mask, {}),
                                  std::exchange(graphics.blend_mode, BlendMode::Normal),
                                  form.is_isolated});
  graphics.fill.color.alpha = 1;
  graphics.stroke.color.alpha = 1;
}

}  // namespace

std::shared_ptr<const FormXObject> FormXObject::load(const pdf_syntax::Stream& stream,
                                                     const PageRun& run) {
  return run.cache().get_or_insert<FormXObject>(
      Cache::Store::Content, cache_key(stream), run.warning_sink(),
      [&](const WarningSink& sink) { return read_form(stream, sink); });
}

void draw_form_xobject(const pdf_syntax::Resources& parent_resources, const FormXObject& form,
                       Context& context, Device& device) {
  PageRun& run = context.run();
  if (!context.is_visible() || !run.shows(form.dict)) return;
  // The context is part of the key because a soft mask may well draw the form that it masks.
  const auto level =
      run.enter(support::hash_values(form.key, reinterpret_cast<uintptr_t>(&context)));
  // Empty if the form is already being drawn in this context, which stops one that draws itself.
  // `level` lives until the function returns, so it spans the nested interpretation.
  if (!level) return;

  // Cleared here and again after the content, so that no segments pass from the caller into the
  // form or back.
  context.current_path().clear();
  context.save_state();
  // Must precede the clip, because the box is given in the form's own space.
  context.pre_concat_affine(form.matrix);
  context.push_root_transform();
  context.push_clip_rect(form.bbox, device);
  const bool is_group = form.is_transparency_group && device.draws_graphics();
  if (is_group) open_group(form, context.get().graphics_state, device);
  // Follows `open_group`, so that a mask or blend mode moved to the group is not sent again for
  // the content.
  context.send_compositing(device);

  interpret(form.decoded, run.memo().form_resources(form, parent_resources), context, device);

  context.current_path().clear();
  // The group was pushed after the clip, so it has to go before `restore_state` ends the clip.
  if (is_group) device.pop_transparency_group();
  context.restore_state(device);
}

}  // namespace pdf_interpret
