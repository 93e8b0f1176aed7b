/*
 * Turns what a page asks a device to draw into one text log. Calls are formatted with the `text`
 * overloads and end in `write`, which joins the lines and caps the log. Masks, tiling cells and
 * Type 3 glyphs are interpreted against this same device inside `nest`, so their calls land in the
 * log between braces. Clips and groups share one stack, which `close` checks at each pop and `run`
 * checks once more at the end.
 */
#include "draw/pdf-interpret/testing/recording_device.h"

#include <fmt/format.h>

#include <stdexcept>

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/font/glyph.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "draw/pdf-interpret/x_object/image.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret {
namespace {

using geometry::Affine;
using geometry::Point;

// Bounds the text, not the work: calls past it are still interpreted and still raise `line_count`.
constexpr size_t kMaxLines = 1000;

// Without the noise of the last digits, and without a negative zero.
double tidy(double value) { return std::round(value * 1e4) / 1e4 + 0.0; }

std::string text(Point p) { return fmt::format("{},{}", tidy(p.x), tidy(p.y)); }

std::string text(const geometry::Rect& r) {
  return fmt::format("[{} {} {} {}]", tidy(r.x0), tidy(r.y0), tidy(r.x1), tidy(r.y1));
}

std::string text(const geometry::Path& path, const Affine& transform) {
  std::string out;
  path.for_each([&](geometry::Verb verb, std::span<const Point> points) {
    if (!out.empty()) out += ' ';
    // The letter is picked by the verb's numeric value, so the string has to follow the order of
    // the enum.
    out += "MLQCZ"[static_cast<size_t>(verb)];
    // The first point joins its letter and later ones get a space, as in "L5,5" and "Q1,2 3,4".
    for (const Point& p : points) out += (&p == points.data() ? "" : " ") + text(transform * p);
  });
  return out;
}

std::string text(const Paint& paint) {
  if (const auto* color = std::get_if<Color>(&paint)) {
    const Rgba8 c = color->to_rgba8();
    return fmt::format("#{:02x}{:02x}{:02x}{:02x}", c.r, c.g, c.b, c.a);
  }
  const auto& pattern = std::get<Pattern>(paint);
  if (const auto* tiling = pattern.as_tiling()) {
    // Of the matrix, just the translation is logged, so patterns that differ in scale or rotation
    // alone read the same.
    return fmt::format("tiling {} {}", text(tiling->matrix().translation()), tiling->opacity());
  }
  const ShadingPattern& shading = *pattern.as_shading();
  return fmt::format("shading {} {}", text(shading.matrix.translation()), shading.opacity);
}

// Cap, join and dashes show up where they differ from butt, miter and solid. A width of 2 with
// dashes 3 1 from offset 0 gives " w2 d[3 1]0".
std::string text(const StrokeProps& props) {
  std::string out = fmt::format(" w{}", props.line_width);
  if (props.line_cap != LineCap::Butt) out += fmt::format(" J{}", static_cast<int>(props.line_cap));
  if (props.line_join != LineJoin::Miter) {
    out += fmt::format(" j{}", static_cast<int>(props.line_join));
  }
  if (!props.dash_array.empty()) {
    out += fmt::format(" d[{}]{}", fmt::join(props.dash_array, " "), props.dash_offset);
  }
  return out;
}

std::string text(FillRule rule) { return rule == FillRule::EvenOdd ? " evenodd" : ""; }

}  // namespace

void RecordingDevice::run(const pdf_syntax::Page& page, const InterpreterSettings& settings) {
  const auto size = page.render_dimensions();
  Context context(initial_transform(page, false), {0, 0, size.width, size.height}, page.xref(),
                  settings);
  interpret_page(page, context, *this);
  // `close` throws on a pop without its push; this catches the reverse, a push that was not
  // popped.
  if (!open_.empty()) throw std::logic_error("a clip or group stays open");
}

void RecordingDevice::draw_path(const geometry::Path& path, const Affine& transform,
                                const Paint& paint, const PathDrawMode& mode) {
  // Past the cap `write` would drop the text, so a long path is not formatted at all, but the call
  // still counts.
  write_shape(line_count < kMaxLines ? text(path, transform) : "", paint, mode);
}

void RecordingDevice::draw_rect(const geometry::Rect& rect, const Affine& transform,
                                const Paint& paint, const PathDrawMode& mode) {
  // Logs the bounds of the mapped rectangle, so a rotated one appears as the upright box around
  // it.
  write_shape(text(transform.map_bounds(rect)), paint, mode);
}

void RecordingDevice::draw_glyph(const font::Glyph& glyph, const Affine& transform,
                                 const Affine& glyph_transform, const Paint& paint,
                                 const GlyphDrawMode&) {
  const Point origin = (transform * glyph_transform).translation();
  write(fmt::format("glyph {} {}", glyph.as_unicode().value_or("?"), text(origin)));
  if (glyph.is_type3() && draws_graphics_) {
    nest([&] { glyph.render_glyph(transform, glyph_transform, paint, *this); });
  }
}

void RecordingDevice::draw_image(const Image& image, const Affine& transform) {
  // No target size is given, so the stored pixels do not depend on the transform. A null result is
  // stored too, which keeps one entry for each call.
  images.push_back(image.object.decoded_object());
  // The transform starts from image samples, not from the unit square.
  const geometry::Rect grid{0, 0, 1.0 * image.object.width(), 1.0 * image.object.height()};
  write_painted((image.stencil_paint ? "stencil " : "image ") + text(transform.map_bounds(grid)),
                image.stencil_paint, mask_, blend_mode_);
}

void RecordingDevice::push_clip_path(const ClipPath& clip) {
  const auto rect = clip.path.as_rect();
  write("clip " + (rect ? text(*rect) : text(clip.path, {})) + text(clip.fill_rule));
  open_.emplace_back("clip");
}

void RecordingDevice::push_transparency_group(const TransparencyGroup& group) {
  // The mask and blend mode come from the group itself, not from the device's current ones.
  write_painted(fmt::format("group {}", group.opacity), nullptr, group.mask, group.blend_mode);
  open_.emplace_back("group");
}

void RecordingDevice::write(const std::string& line) {
  if (line_count++ < kMaxLines) log += (log.empty() ? "" : "; ") + line;
}

void RecordingDevice::write_shape(const std::string& shape, const Paint& paint,
                                  const PathDrawMode& mode) {
  const auto style = std::visit([](const auto& value) { return text(value); }, mode);
  const char* verb = std::holds_alternative<FillRule>(mode) ? "fill " : "stroke ";
  write_painted(verb + shape + style, &paint, mask_, blend_mode_);
}

void RecordingDevice::write_painted(std::string line, const Paint* paint,
                                    const std::optional<SoftMask>& mask, BlendMode blend_mode) {
  if (paint != nullptr) line += " " + text(*paint);
  if (blend_mode != BlendMode::Normal) {
    line += fmt::format(" blend{}", static_cast<int>(blend_mode));
  }
  if (mask) {
    const bool is_alpha = mask->mask_type() == MaskType::Alpha;
    line += is_alpha ? " alpha" : " luminosity " + text(Paint(mask->background_color()));
  }
  write(line);

  // The key goes in before the mask runs, so a mask is run once per device and one that meets
  // itself inside its own content does not recurse.
  if (mask && seen_masks_.insert(mask->cache_key()).second) {
    // Works on a copy, since `mask` may refer to `mask_`, which the content can replace through
    // `set_soft_mask`.
    nest([this, held = *mask] { held.interpret(*this); });
  }
  // `std::get_if` returns null for a null pointer, so groups and plain images need no check of
  // their own.
  const auto* pattern = std::get_if<Pattern>(paint);
  if (const auto* tiling = pattern ? pattern->as_tiling() : nullptr) {
    nest([&] { tiling->interpret(*this, tiling->matrix()); });
  }
}

// The content sets masks and blend modes on this same device, so both are put back afterwards for
// the enclosing content. The braces count as lines.
void RecordingDevice::nest(support::FunctionRef<void()> content) {
  const auto mask = mask_;
  const BlendMode blend_mode = blend_mode_;
  write("{");
  content();
  write("}");
  mask_ = mask;
  blend_mode_ = blend_mode;
}

// After a clip and then a group, "group" must close first; "clip" would throw and leave the stack
// unchanged.
void RecordingDevice::close(std::string_view kind) {
  if (open_.empty() || open_.back() != kind) throw std::logic_error("clips and groups do not nest");
  open_.pop_back();
  write(fmt::format("un{}", kind));
}

std::string trace(std::string_view file, const InterpreterSettings& settings) {
  const pdf_syntax::Pdf pdf = pdf_syntax::open_pdf(file);
  RecordingDevice device;
  device.run(pdf.pages()[0], settings);
  return device.log;
}

}  // namespace pdf_interpret
