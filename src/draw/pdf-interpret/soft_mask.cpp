/*
 * Reads soft-mask dictionaries and draws their groups on demand. What depends on the dictionary
 * alone is a MaskDefinition, kept in the run's cache; create joins it to the matrix, clip box and
 * resources in force where the mask is set. The result is an immutable Repr that copies of the
 * handle share. interpret later replays the group from those saved values, whatever the graphics
 * state has become by then.
 */
#include "draw/pdf-interpret/soft_mask.h"

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/function/function.h"
#include "draw/pdf-interpret/resource_memo.h"
#include "draw/pdf-interpret/x_object/form.h"
#include "model/pdf-syntax/page/resources.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Dict;

// What a soft-mask dictionary says, wherever it is set.
struct MaskDefinition {
  pdf_syntax::Stream group;
  MaskType type = MaskType::Alpha;
  Color background{{0}, ColorSpace::device_gray()};
  std::optional<SoftMask::TransferTable> transfer;
};

std::optional<SoftMask::TransferTable> read_transfer(const Dict& dict) {
  const auto object = dict.get("TR");
  const auto function = object ? Function::create(*object) : std::nullopt;
  if (!function) return std::nullopt;
  // Samples the function at the 256 possible mask values, so entry 51 holds its result at 0.2. An
  // entry stays 0 where the function gives no output.
  SoftMask::TransferTable table{};
  for (int i = 0; i < 256; ++i) {
    const auto outputs = function->eval(i / 255.0f);
    if (outputs && !outputs->empty()) table[i] = quantize((*outputs)[0]);
  }
  return table;
}

// The result is cached under the key of the dictionary, so nothing that varies with the place of
// use, such as the matrix, may go into it. Null means that /G is no stream with a /Group, or that
// /S is unknown.
std::shared_ptr<const MaskDefinition> read_definition(const Dict& dict, const PageRun& run,
                                                      const WarningSink& sink) {
  const auto stream = resolve_afresh<pdf_syntax::Stream>(dict, "G", run.xref());
  const auto group = stream ? stream->dict().get<Dict>("Group") : std::nullopt;
  const auto type = dict.get<pdf_syntax::Name>("S");
  if (!group || (type != "Alpha" && type != "Luminosity")) return nullptr;

  MaskDefinition definition{.group = *stream, .transfer = read_transfer(dict)};
  if (type == "Luminosity") {
    definition.type = MaskType::Luminosity;
    const auto components = dict.get<std::vector<float>>("BC");
    // The components of /BC mean something only in the group's /CS. Without a usable one the
    // backdrop stays black.
    const auto object = components ? group->get("CS") : std::nullopt;
    if (const auto space = object ? ColorSpace::create(*object, run.cache(), sink) : std::nullopt) {
      definition.background = {Components(std::span(*components)), *space};
    }
  }
  return std::make_shared<MaskDefinition>(std::move(definition));
}

}  // namespace

struct SoftMask::Repr {
  PageRun& run;
  std::shared_ptr<const MaskDefinition> definition;
  std::shared_ptr<const FormXObject> group;
  pdf_syntax::Resources parent_resources;
  geometry::Affine transform;
  geometry::Rect bbox;
  // Names the dictionary alone and serves to detect recursion; `key` adds everything else that
  // affects the rendering.
  CacheKey definition_key;
  CacheKey key;
};

std::optional<SoftMask> SoftMask::create(const Dict& dict, Context& context,
                                         const pdf_syntax::Resources& resources) {
  PageRun& run = context.run();
  const CacheKey definition_key = pdf_interpret::cache_key(dict);
  auto definition = run.cache().get_or_insert<MaskDefinition>(
      Cache::Store::Objects, definition_key, run.warning_sink(),
      [&](const WarningSink& sink) { return read_definition(dict, run, sink); });
  auto group = definition ? FormXObject::load(definition->group, run) : nullptr;
  if (!group) return std::nullopt;

  const geometry::Affine& m = context.get().ctm;
  const geometry::Rect& box = context.bbox();
  // One dictionary set under two matrices shares its definition but renders differently, so
  // matrix, clip box and resources all go into the key.
  const CacheKey key =
      support::hash_values(definition_key, m.a, m.b, m.c, m.d, m.e, m.f, box.x0, box.y0, box.x1,
                           box.y1, pdf_interpret::cache_key(resources));
  return SoftMask(std::make_shared<Repr>(
      Repr{run, std::move(definition), std::move(group), resources, m, box, definition_key, key}));
}

void SoftMask::interpret(Device& device) const {
  // Uses the definition's key, because a mask that is reached again from inside its own group may
  // have another matrix there and so another `key`. `level` is held until the group is drawn.
  const auto level = repr_->run.enter(repr_->definition_key);
  if (!level) return;
  // A fresh State takes only the matrix from the place of setting, so colours, opacity or masks of
  // the current content do not leak into the group.
  Context context(repr_->run, State(repr_->transform), repr_->bbox);
  draw_form_xobject(repr_->parent_resources, *repr_->group, context, device);
}

MaskType SoftMask::mask_type() const { return repr_->definition->type; }

const Color& SoftMask::background_color() const { return repr_->definition->background; }

const SoftMask::TransferTable* SoftMask::transfer_function() const {
  const auto& table = repr_->definition->transfer;
  // Points into the shared definition, so it is valid only while a handle to this mask exists.
  return table ? &*table : nullptr;
}

const geometry::Rect& SoftMask::bbox() const { return repr_->bbox; }

geometry::Rect SoftMask::group_bounds() const {
  const FormXObject& group = *repr_->group;
  // The group's own matrix applies first, then the saved one, taking its box to device space.
  return repr_->bbox.intersect((repr_->transform * group.matrix).map_bounds(group.bbox));
}

CacheKey SoftMask::cache_key() const { return repr_->key; }

}  // namespace pdf_interpret
