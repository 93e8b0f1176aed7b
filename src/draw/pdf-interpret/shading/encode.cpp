/*
 * Prepares a shading pattern once and then yields its device pixels row by row. The constructor
 * picks a source by shading type and, if opacity or a transfer function matters, builds a table of
 * final bytes. A row is first filled with the background, then overwritten by the source where the
 * shading paints, and last sent through the table. Sources thus deal only in unmultiplied opaque
 * colours and need know nothing of opacity.
 */
#include "draw/pdf-interpret/shading/encode.h"

#include <algorithm>
#include <variant>

#include "base/support/functional.h"
#include "draw/pdf-interpret/pattern/pattern.h"
#include "draw/pdf-interpret/shading/gradient.h"
#include "draw/pdf-interpret/shading/mesh_raster.h"
#include "draw/pdf-interpret/shading/shading.h"

namespace pdf_interpret {
namespace {

using geometry::Affine;

// A function-based shading in device space. It borrows the shading.
class ColorField {
 public:
  ColorField(const FunctionBased& shading, const ColorSpace& space, const Affine& from_device)
      : shading_(shading),
        space_(space.underlying()),
        sample_ranges_(space_.default_decode_arr(8)),
        from_device_(from_device) {}

  void read_row(int x, int y, std::span<Rgba8> out) const {
    const geometry::Rect& domain = shading_.domain;
    double column = x + 0.5;
    for (Rgba8& pixel : out) {
      const geometry::Point p = from_device_ * geometry::Point{column++, y + 0.5};
      // The domain is half open: a point exactly on x1 or y1 is outside. Pixels outside keep what
      // the row was filled with.
      if (p.x >= domain.x0 && p.x < domain.x1 && p.y >= domain.y0 && p.y < domain.y1) {
        pixel = color_at({static_cast<float>(p.x), static_cast<float>(p.y)});
      }
    }
  }

 private:
  // Nearly every pixel has another colour, so they take the way of image samples.
  Rgba8 color_at(const std::array<float, 2>& position) const {
    const auto color = shading_.function.eval(position);
    if (!color) return {};
    const size_t n = sample_ranges_.size();
    // Values that are too few for the sample ranges, or already device RGB, are converted
    // directly. Others become bytes first: in a range of -100 to 100, the value 0 is the fraction
    // 0.5.
    if (color->size() < n || space_.kind() == ColorSpace::Kind::DeviceRgb) {
      return space_.to_rgba8(*color);
    }
    std::array<uint8_t, 255> samples;
    for (size_t i = 0; i < n; ++i) {
      samples[i] = quantize(sample_ranges_[i].fraction_of((*color)[i]));
    }
    std::array<uint8_t, 3> rgb;
    space_.convert_u8({samples.data(), n}, rgb);
    return {rgb[0], rgb[1], rgb[2], 255};
  }

  const FunctionBased& shading_;
  ColorSpace space_;
  Intervals sample_ranges_;
  Affine from_device_;
};

using Source = std::variant<ColorField, Gradient, MeshRaster>;

std::optional<Source> make_source(const Shading& shading, const Affine& to_device,
                                  const geometry::Rect& area) {
  const auto from_device = to_device.inverse();
  // A matrix without an inverse gives no way back from pixels to the shading. With no source, not
  // even the background is painted.
  if (!from_device || shading.color_space.is_invisible()) return std::nullopt;
  using Made = std::optional<Source>;
  return std::visit(
      support::Overloaded{
          [](const EmptyShading&) -> Made { return std::nullopt; },
          [&](const FunctionBased& type) -> Made {
            // The shading's own matrix applies first and `to_device` second, so the inverse of the
            // product leads from a pixel straight to the domain.
            const auto to_domain = (to_device * type.matrix).inverse();
            if (!to_domain) return std::nullopt;
            return ColorField(type, shading.color_space, *to_domain);
          },
          [&](const RadialAxial& type) -> Made { return Gradient(type, to_device, *from_device); },
          [&](const Mesh& mesh) -> Made { return MeshRaster(mesh, to_device, area); }},
      shading.type);
}

}  // namespace

// Every colour that it gives is either opaque or all zero.
struct EncodedShadingType {
  // Declared before `source` so that it is destroyed after it.
  std::shared_ptr<const Shading> shading;  // which `source` borrows
  Source source;
  Rgba8 background;
};

EncodedShadingPattern::EncodedShadingPattern(const ShadingPattern& pattern,
                                             const geometry::Rect& area) {
  auto source = make_source(*pattern.shading, pattern.matrix, area);
  if (!source) return;
  const Rgba8 background = pattern.paints_background ? pattern.shading->background : Rgba8{};
  type_ = std::make_shared<const EncodedShadingType>(
      EncodedShadingType{pattern.shading, *std::move(source), background});

  const float alpha = Interval{}.clamp(pattern.opacity);
  if (alpha == 1 && !pattern.transfer_function) return;
  std::array<uint8_t, 3 * 256> grays;
  // Grey triples 0,0,0 to 255,255,255: index 600 holds 200. One pass of the transfer function thus
  // gives each channel's result for every byte. Opacity is multiplied in afterwards: without a
  // function and at opacity 0.5, entry 200 becomes 200 / 255 * 0.5, about 0.39, before it is
  // quantised.
  for (size_t i = 0; i < grays.size(); ++i) grays[i] = i / 3;
  if (pattern.transfer_function) pattern.transfer_function->apply(grays);
  const auto premultiplied = [&](size_t i) { return quantize(grays[i] / 255.0f * alpha); };
  const auto tones = std::make_shared<ToneTable>();
  for (size_t i = 0; i < tones->size(); ++i) {
    (*tones)[i] = {premultiplied(3 * i), premultiplied(3 * i + 1), premultiplied(3 * i + 2),
                   quantize(alpha)};
  }
  tones_ = tones;
}

void EncodedShadingPattern::eval_row(int x, int y, support::MutableBytes out) const {
  static_assert(sizeof(Rgba8) == 4 && alignof(Rgba8) == 1);
  // Up to three bytes beyond the last whole pixel are left untouched.
  const std::span pixels(reinterpret_cast<Rgba8*>(out.data()), out.size() / 4);
  std::ranges::fill(pixels, type_ ? type_->background : Rgba8{});
  if (!type_) return;
  std::visit([&](const auto& source) { source.read_row(x, y, pixels); }, type_->source);
  if (!tones_) return;
  const ToneTable& tones = *tones_;
  for (Rgba8& pixel : pixels) {
    // Unpainted pixels are skipped, as the table would give them the pattern's alpha and so make
    // them visible. Alpha is the same in every entry, so the first one serves.
    if (pixel.a != 0) pixel = {tones[pixel.r].r, tones[pixel.g].g, tones[pixel.b].b, tones[0].a};
  }
}

}  // namespace pdf_interpret
