/*
 * Builds patterns from PDF objects and gives the tiling and the shading kind one interface. A
 * stream becomes a tiling pattern and a dictionary with a shading becomes a shading pattern. The
 * setters then adjust matrix, colour and alpha in whichever kind is held, so callers need not know
 * which it is.
 */
#include "draw/pdf-interpret/pattern/pattern.h"

#include "base/support/log.h"
#include "draw/pdf-interpret/page_run.h"
#include "draw/pdf-interpret/shading/shading.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {

// The box lies in the shading's own space. A path is returned because the matrix may rotate or
// skew it, after which it is no longer an upright rectangle.
std::optional<geometry::Path> ShadingPattern::clip_path() const {
  if (!shading->bbox) return std::nullopt;
  return geometry::Path::from_rect(*shading->bbox).transformed(matrix);
}

// Returns nothing for an object of another type or a shading that cannot be built. When `dict` is
// null, `shading` is null too, so the return below it also guards the later uses of `dict`.
std::optional<Pattern> Pattern::create(const pdf_syntax::Object& object, PageRun& run,
                                       const pdf_syntax::Resources& resources) {
  if (const auto* stream = object.get_if<pdf_syntax::Stream>()) {
    auto tiling = TilingPattern::create(*stream, run, resources);
    if (!tiling) return std::nullopt;
    return Pattern(*std::move(tiling));
  }
  const auto* dict = object.get_if<pdf_syntax::Dict>();
  const auto entry = dict != nullptr ? dict->get("Shading") : std::nullopt;
  auto shading = entry ? Shading::create(*entry, run.cache(), run.warning_sink()) : nullptr;
  if (!shading) return std::nullopt;
  if (dict->contains_key("ExtGState")) {
    LOG_WARN("shading patterns with ext_g_state are not supported yet");
  }
  return Pattern(ShadingPattern{
      std::move(shading), dict->get<geometry::Affine>("Matrix").value_or(geometry::Affine())});
}

// Built on first use and shared from then on. It is const, so a caller that wants to change it has
// to copy it.
const std::shared_ptr<const Pattern>& Pattern::placeholder() {
  static const auto pattern =
      std::make_shared<const Pattern>(from_shading(std::make_shared<Shading>()));
  return pattern;
}

// The pattern's own matrix still applies first and `transform` after it, so repeated calls lead
// outwards, from pattern space towards the device.
void Pattern::pre_concat_transform(const geometry::Affine& transform) {
  auto* shading = std::get_if<ShadingPattern>(&kind_);
  geometry::Affine& matrix = shading ? shading->matrix : std::get<TilingPattern>(kind_).matrix_;
  matrix = transform * matrix;
}

// A shading brings its own colours and takes only the alpha; a tiling pattern keeps the whole
// colour.
void Pattern::set_color(Color color) {
  if (auto* shading = std::get_if<ShadingPattern>(&kind_)) {
    shading->opacity = color.alpha;
  } else {
    std::get<TilingPattern>(kind_).color_ = std::move(color);
  }
}

float Pattern::alpha() const {
  const ShadingPattern* shading = as_shading();
  return shading ? shading->opacity : std::get<TilingPattern>(kind_).color_.alpha;
}

// Writes the same field that alpha() reads: the opacity of a shading, or the alpha within the
// colour of a tiling pattern.
void Pattern::set_alpha(float alpha) {
  auto* shading = std::get_if<ShadingPattern>(&kind_);
  (shading ? shading->opacity : std::get<TilingPattern>(kind_).color_.alpha) = alpha;
}

// Stored for shadings only; a tiling pattern is left unchanged.
void Pattern::set_transfer_function(const std::optional<ActiveTransferFunction>& function) {
  if (auto* shading = std::get_if<ShadingPattern>(&kind_)) shading->transfer_function = function;
}

}  // namespace pdf_interpret
