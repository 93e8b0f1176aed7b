#include "base/raster/image/sampler.h"

#include "base/raster/image/plane.h"

namespace raster {
namespace {

constexpr int kFractionBits = 32;
constexpr double kOne = int64_t{1} << kFractionBits;

// `weight` 256ths of the way from `a` to `b`.
Pixel mix(Pixel a, Pixel b, uint32_t weight) {
  constexpr uint32_t kEven = 0x00FF00FF;
  const auto mixed = [weight](uint32_t from, uint32_t to) {
    return (from & kEven) * (256 - weight) + (to & kEven) * weight + 0x00800080;
  };
  return ((mixed(a, b) >> 8) & kEven) | (mixed(a >> 8, b >> 8) & ~kEven);
}

// A coordinate that moves through the pixel map by equal steps, in fixed point.
template <Extend kExtend>
class Cursor {
 public:
  // Half a step of the weights is added, so that a position on a pixel's centre never falls short.
  // From one pixel to the next, colours change within a `sharpness`th of the way.
  Cursor(double start, double step, int size, int sharpness)
      : size_(size),
        position_(fixed(start + 1.0 / 512, 1 << 29)),
        step_(fixed(step, 1 << 13)),
        sharpness_(sharpness) {}

  int before() const { return confined(position_ >> kFractionBits); }
  int after() const { return confined((position_ >> kFractionBits) + 1); }
  uint32_t weight() const {
    const int way = (position_ >> (kFractionBits - 8)) & 0xFF;
    return std::clamp((way - 128) * sharpness_ + 128, 0, 256);
  }

  void advance() {
    position_ += step_;
    const int64_t period = int64_t{size_} << kFractionBits;
    if (kExtend == Extend::Repeat && position_ >= period) position_ -= period;
  }

 private:
  // `limit` keeps the positions of the longest row from overflowing.
  int64_t fixed(double value, double limit) const {
    if (kExtend == Extend::Pad) {
      return support::saturate_cast<int64_t>(std::clamp(value, -limit, limit) * kOne);
    }
    const int64_t period = int64_t{size_} << kFractionBits;
    return (support::saturate_cast<int64_t>(std::fmod(value, size_) * kOne) + period) % period;
  }
  int confined(int64_t index) const {
    if (kExtend == Extend::Repeat) return index == size_ ? 0 : static_cast<int>(index);
    return static_cast<int>(std::clamp<int64_t>(index, 0, size_ - 1));
  }

  int size_;
  int64_t position_;
  int64_t step_;
  int sharpness_;
};

// Makes colours change within one device pixel, given how far that moves through the pixel map.
int sharpness_for(double x, double y) {
  const double size = 1 / std::hypot(x, y);
  return size > kMaxBlendedSample ? static_cast<int>(std::min(size, 256.0)) : 1;
}

template <Extend kExtend>
class Sampler final : public Shader {
 public:
  Sampler(Pixmap pixels, const geometry::Affine& from_device, uint8_t opacity, bool is_smooth)
      : pixels_(std::move(pixels)),
        // So that the centres of the pixels are whole numbers from 0 on.
        from_device_(
            geometry::Affine::translate(-pixels_.area().x0 - 0.5, -pixels_.area().y0 - 0.5) *
            from_device),
        u_sharpness_(is_smooth ? 1 : sharpness_for(from_device.a, from_device.c)),
        v_sharpness_(is_smooth ? 1 : sharpness_for(from_device.b, from_device.d)),
        opacity_(opacity) {}

  void shade(int x, int y, std::span<Pixel> out) const override {
    const geometry::Point start = from_device_ * geometry::Point{x + 0.5, y + 0.5};
    Cursor<kExtend> u(start.x, from_device_.a, pixels_.width(), u_sharpness_);
    Cursor<kExtend> v(start.y, from_device_.b, pixels_.height(), v_sharpness_);
    const Pixel* const origin = pixels_.values().data();
    const size_t stride = pixels_.width();
    for (Pixel& pixel : out) {
      const Pixel* const upper = origin + v.before() * stride;
      pixel = upper[u.before()];
      if (u.weight() != 0 || v.weight() != 0) {
        const Pixel* const lower = origin + v.after() * stride;
        pixel = mix(mix(pixel, upper[u.after()], u.weight()),
                    mix(lower[u.before()], lower[u.after()], u.weight()), v.weight());
      }
      u.advance();
      v.advance();
    }
    if (const uint8_t opacity = opacity_; opacity != 255) {
      for (Pixel& pixel : out) pixel = scale(pixel, opacity);
    }
  }
  size_t held_bytes() const override { return pixels_.bytes().size(); }

 private:
  Pixmap pixels_;
  geometry::Affine from_device_;
  int u_sharpness_;
  int v_sharpness_;
  uint8_t opacity_;
};

}  // namespace

std::shared_ptr<const Shader> sample(Pixmap pixels, const geometry::Affine& to_device,
                                     Extend extend, uint8_t opacity, bool is_smooth) {
  const auto inverse = to_device.inverse();
  if (!inverse || pixels.area().is_empty()) pixels = Pixmap({0, 0, 1, 1}, kTransparent);
  const geometry::Affine from_device = inverse.value_or(geometry::Affine{});
  if (extend == Extend::Pad) {
    return std::make_shared<Sampler<Extend::Pad>>(std::move(pixels), from_device, opacity,
                                                  is_smooth);
  }
  return std::make_shared<Sampler<Extend::Repeat>>(std::move(pixels), from_device, opacity,
                                                   is_smooth);
}

}  // namespace raster
