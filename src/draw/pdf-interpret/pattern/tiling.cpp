/*
 * Reads a tiling pattern's stream into a cell that copies of the pattern share, and draws that
 * cell on request. Matrix and colour stay outside the cell, so changing them on one copy leaves
 * the others alone. Drawing enters the cell's key in the PageRun, loads the content as a form
 * does, and interprets it between a clip push and its pop.
 */
#include <bit>
#include <cmath>

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/interpret/interpret.h"
#include "draw/pdf-interpret/page_run.h"
#include "draw/pdf-interpret/pattern/pattern.h"
#include "draw/pdf-interpret/resource_memo.h"
#include "draw/pdf-interpret/stencil_device.h"
#include "draw/pdf-interpret/x_object/form.h"
#include "model/pdf-syntax/page/resources.h"

namespace pdf_interpret {
namespace {

using geometry::Affine;
using pdf_syntax::Resources;

// A step must be longer than this.
constexpr float kMinStep = 1.0f / 256;

}  // namespace

struct TilingPattern::Cell {
  Cell(PageRun& run, const pdf_syntax::Stream& stream, Resources parent_resources)
      : run(run),
        stream(stream),
        parent_resources(std::move(parent_resources)),
        key(pdf_interpret::cache_key(stream)) {}

  PageRun& run;
  pdf_syntax::Stream stream;
  Resources parent_resources;
  CacheKey key;
  geometry::Rect bbox;
  float x_step = 0;
  float y_step = 0;
  bool is_colored = false;
};

std::optional<TilingPattern> TilingPattern::create(const pdf_syntax::Stream& stream, PageRun& run,
                                                   const Resources& parent_resources) {
  const pdf_syntax::Dict& dict = stream.dict();
  const auto cell = std::make_shared<Cell>(run, stream, parent_resources);
  const auto paint_type = dict.get<uint8_t>("PaintType");
  // Any PaintType other than 1 counts as uncoloured; a missing one is refused below.
  cell->is_colored = paint_type == 1;
  cell->bbox = dict.get<geometry::Rect>("BBox").value_or(geometry::Rect());
  cell->x_step = dict.get<float>("XStep").value_or(0);
  cell->y_step = dict.get<float>("YStep").value_or(0);
  if (!paint_type || cell->bbox.is_empty() || std::abs(cell->x_step) <= kMinStep ||
      std::abs(cell->y_step) <= kMinStep) {
    return std::nullopt;
  }
  return TilingPattern(cell, dict.get<Affine>("Matrix").value_or(Affine()));
}

const geometry::Rect& TilingPattern::bbox() const { return cell_->bbox; }
float TilingPattern::x_step() const { return cell_->x_step; }
float TilingPattern::y_step() const { return cell_->y_step; }
bool TilingPattern::is_colored() const { return cell_->is_colored; }

// The parent's resources are part of the key because names in the cell may resolve there. The
// colour goes in as eight-bit RGBA, so colours that round to the same bytes share a key.
support::Hash128 TilingPattern::cache_key() const {
  const CacheKey key =
      support::hash_values(cell_->key, pdf_interpret::cache_key(cell_->parent_resources));
  if (is_colored()) return key;
  return support::hash_values(key, std::bit_cast<uint32_t>(color_.to_rgba8()));
}

bool TilingPattern::interpret(Device& device, const Affine& transform) const {
  // `level` must stay alive until the content has been interpreted, as it marks the cell as being
  // drawn. Both early returns come before the clip is pushed, which keeps pushes and pops paired.
  const auto level = cell_->run.enter(cell_->key);
  if (!level) return false;
  const auto content = FormXObject::load(cell_->stream, cell_->run);
  if (!content) return false;
  const Resources resources = cell_->run.memo().form_resources(*content, cell_->parent_resources);

  Context context(cell_->run, State(transform), transform.map_bounds(bbox()));
  // A path rather than a rectangle, since `transform` may rotate or skew the box; the context
  // above gets only its bounds.
  const geometry::Path clip = geometry::Path::from_rect(bbox()).transformed(transform);
  device.push_clip_path({clip, FillRule::NonZero});
  if (is_colored()) {
    pdf_interpret::interpret(content->decoded, resources, context, device);
  } else {
    const Paint paint = color_;
    StencilDevice stencil(device, paint);
    pdf_interpret::interpret(content->decoded, resources, context, stencil);
  }
  device.pop_clip_path();
  return true;
}

}  // namespace pdf_interpret
