/*
 * Turns an image or a stencil into a shader and fills the placed unit square with it. The
 * placement is first fitted to whole pixels if hard edges ask for it. A `Placer` then finds the
 * pixels that can show and picks the way to the shader: straight from the resampler if the axes
 * stay, through a turned pixel map if they are exchanged, and reduced first, then sampled, if they
 * are slanted. An alpha plane of another size, or a paint that is a shader, gets a shader of its
 * own, and the two are multiplied.
 */
#include "base/raster/image/image.h"

#include "base/raster/canvas.h"
#include "base/raster/image/resampler.h"
#include "base/raster/image/sampler.h"

namespace raster {
namespace {

using geometry::Affine;
using geometry::Rect;
using ShaderPointer = std::shared_ptr<const Shader>;

constexpr Rect kUnitSquare{0, 0, 1, 1};

// One shader, showing through the alpha of another.
class MaskedShader final : public Shader {
 public:
  MaskedShader(ShaderPointer color, ShaderPointer mask)
      : color_(std::move(color)), mask_(std::move(mask)) {}

  // The mask is written to `out` and then overwritten by the result, so that only the colours need
  // a buffer, of fixed size on the stack.
  void shade(int x, int y, std::span<Pixel> out) const override {
    mask_->shade(x, y, out);
    for (size_t done = 0; done < out.size(); done += kChunk) {
      const std::span part = out.subspan(done, std::min(kChunk, out.size() - done));
      // The pixels are already right here, and the colours need not be worked out.
      if (std::ranges::all_of(part, [](Pixel pixel) { return pixel == kTransparent; })) continue;
      Pixel colors[kChunk];
      color_->shade(x + static_cast<int>(done), y, {colors, part.size()});
      for (size_t i = 0; i < part.size(); ++i) part[i] = scale(colors[i], alpha_of(part[i]));
    }
  }
  size_t held_bytes() const override { return color_->held_bytes() + mask_->held_bytes(); }

 private:
  static constexpr size_t kChunk = 256;

  ShaderPointer color_;
  ShaderPointer mask_;
};

// Shows a picture with its rows as columns. It has all pixels that are asked for.
class TurnedShader final : public Shader {
 public:
  explicit TurnedShader(Pixmap pixels) : pixels_(std::move(pixels)) {}

  void shade(int x, int y, std::span<Pixel> out) const override {
    // The map was made with x and y exchanged, so row `y` of the canvas is its column `y`, and one
    // pixel further along x is one stride further in it.
    const Pixel* const column = pixels_.at(y, x);
    const size_t stride = pixels_.width();
    for (size_t i = 0; i < out.size(); ++i) out[i] = column[i * stride];
  }
  size_t held_bytes() const override { return pixels_.bytes().size(); }

 private:
  Pixmap pixels_;
};

// A sample between 0 and 255 becomes that share of `color`. The plane only borrows its samples, so
// `owner` has to go with it.
Image shape_in(Pixel color, const Plane& shape, std::shared_ptr<const void> owner) {
  return {.color = shape, .low = kTransparent, .high = color, .owner = std::move(owner)};
}

// Moves both ends of an axis outward to pixel boundaries, unless the samples are enlarged.
void fit_axis(double& start, double& length, int samples) {
  // Half a subpixel, so that an end that is barely over a boundary does not claim another pixel.
  constexpr double kSlack = 0.5 / kSubpixels;
  // Two samples are still fitted at a length of 3, but not at 3.1.
  if (std::abs(length) > samples + 1.0) return;
  const double low = std::floor(std::min(start, start + length) + kSlack);
  // A start of 0.3 and a length of 1.5 give 0 and 2. Without the minimum of one pixel, a very thin
  // image could end up with no length at all.
  const double high = std::max(low + 1, std::ceil(std::max(start, start + length) - kSlack));
  // The sign is kept, so that a mirrored image stays mirrored: 1.8 and -1.5 become 2 and -2.
  start = length > 0 ? low : high;
  length = length > 0 ? high - low : low - high;
}

Affine fitted(Affine m, const Plane& plane, Edges edges) {
  // A placement without an inverse must stay as it is, since fitting would widen a length of 0 to
  // a pixel.
  if (edges == Edges::Smooth || !m.keeps_axes() || !m.inverse()) return m;
  if (m.b == 0) {
    fit_axis(m.e, m.a, plane.width);
    fit_axis(m.f, m.d, plane.height);
  } else {
    // With the axes exchanged, the rows of samples follow each other along x, so the height
    // belongs to `c` and the width to `b`.
    fit_axis(m.e, m.c, plane.height);
    fit_axis(m.f, m.b, plane.width);
  }
  return m;
}

// Builds the shaders for images that share a placement.
class Placer {
 public:
  Placer(Canvas& canvas, const Affine& placement, Edges edges)
      : canvas_(canvas), placement_(placement), edges_(edges) {
    if (placement.inverse()) {
      area_ = canvas.visible_area().touched_by(placement.map_bounds(kUnitSquare).inflated(1, 1));
    }
  }

  // To be asked before `shader_for`, which makes its pixel maps to suit this area.
  bool is_visible() const { return !area_.is_empty(); }
  void fill(const ShaderPointer& shader) const {
    canvas_.fill_rect(kUnitSquare, placement_, shader, edges_);
  }

  // The alpha plane, if any, has the size of the colours.
  ShaderPointer shader_for(const Image& image) const {
    const Affine to_device =
        placement_ * Affine::scale(1.0 / image.color.width, 1.0 / image.color.height);
    if (to_device.b == 0 && to_device.c == 0) return resample(image, to_device, area_);
    if (!to_device.keeps_axes()) return slanted(image, to_device);
    // Exchanging x and y once more leaves a transform that only scales, mirrors and moves, which
    // is all that the resampler takes.
    constexpr Affine kSwapAxes{0, 1, 1, 0, 0, 0};
    const Area swapped{area_.y0, area_.x0, area_.y1, area_.x1};
    return std::make_shared<TurnedShader>(resampled(image, kSwapAxes * to_device, swapped));
  }

 private:
  // Reduces the visible part along its own axes first, since sampling alone would skip samples.
  ShaderPointer slanted(const Image& image, const Affine& to_device) const {
    const Rect seen = to_device.inverse().value_or(Affine{}).map_bounds(area_.rect());
    const Area whole{0, 0, image.color.width, image.color.height};
    Area part = whole.touched_by(seen.inflated(1, 1));
    // The area reaches a pixel beyond the image and may miss all samples. One is kept, since the
    // scales below divide by this size.
    if (part.is_empty()) part = {0, 0, 1, 1};
    const double longest = std::min(2 * (area_.width() + area_.height()), 8192);
    // An axis is reduced but never enlarged: 200 samples at a scale of 1/8 become 25, and at a
    // scale of 3 they stay 200 if `longest` allows it.
    const auto reduced = [&](int samples, double scale) {
      return static_cast<int>(std::clamp(std::ceil(samples * std::fmin(scale, 1)), 1.0, longest));
    };
    const Area target{0, 0, reduced(part.width(), to_device.x_scale()),
                      reduced(part.height(), to_device.y_scale())};
    const Affine to_target =
        Affine::scale(1.0 * target.x1 / part.width(), 1.0 * target.y1 / part.height()) *
        Affine::translate(-part.x0, -part.y0);
    // The sampler starts from the reduced map, so its transform first undoes `to_target`, which
    // has an inverse because neither size is 0.
    return sample(resampled(image, to_target, target), to_device * *to_target.inverse(),
                  Extend::Pad, 255, image.color.is_smooth);
  }

  // Works out all of `target` at once, where the shader from `resample` makes its rows on demand.
  Pixmap resampled(const Image& image, const Affine& to_target, const Area& target) const {
    Canvas canvas(target, {.workers = canvas_.workers()});
    canvas.fill_area(target, resample(image, to_target, target));
    return canvas.finish();
  }

  Canvas& canvas_;
  Affine placement_;
  Edges edges_;
  Area area_;
};

}  // namespace

void draw_image(Canvas& canvas, const Image& image, const Affine& placement, Edges edges) {
  const Placer placer(canvas, fitted(placement, image.color, edges), edges);
  if (!placer.is_visible()) return;
  const auto& alpha = image.alpha;
  Image colors = image;
  if (!alpha || (alpha->width == image.color.width && alpha->height == image.color.height)) {
    // Boxes of colour would show the hidden samples where a smooth alpha only fades.
    colors.color.is_smooth |= alpha && alpha->is_smooth;
    return placer.fill(placer.shader_for(colors));
  }
  // `shader_for` needs an alpha plane of the same size as the colours. This one is drawn as a
  // black shape instead, of which only the alpha counts, and each plane is reduced by its own
  // scale.
  colors.alpha.reset();
  placer.fill(std::make_shared<MaskedShader>(
      placer.shader_for(colors), placer.shader_for(shape_in(kBlack, *alpha, image.owner))));
}

void draw_stencil(Canvas& canvas, const Plane& shape, std::shared_ptr<const void> owner,
                  const Paint& paint, const Affine& placement, Edges edges) {
  // A plain colour needs no second shader, as it can be the `high` of an image with one channel.
  if (const Pixel* color = std::get_if<Pixel>(&paint)) {
    return draw_image(canvas, shape_in(*color, shape, std::move(owner)), placement, edges);
  }
  const Placer placer(canvas, fitted(placement, shape, edges), edges);
  if (!placer.is_visible()) return;
  placer.fill(
      std::make_shared<MaskedShader>(std::get<ShaderPointer>(paint),
                                     placer.shader_for(shape_in(kBlack, shape, std::move(owner)))));
}

}  // namespace raster
