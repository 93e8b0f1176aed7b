#pragma once

#include <bit>
#include <cstdint>

namespace raster {

// Red, green, blue and alpha as four bytes in that order, the colours premultiplied by alpha.
using Pixel = uint32_t;
static_assert(std::endian::native == std::endian::little);

inline constexpr Pixel kTransparent = 0;
inline constexpr Pixel kBlack = 0xFF000000;
inline constexpr Pixel kWhite = 0xFFFFFFFF;

constexpr uint8_t red_of(Pixel pixel) { return pixel & 0xFF; }
constexpr uint8_t green_of(Pixel pixel) { return (pixel >> 8) & 0xFF; }
constexpr uint8_t blue_of(Pixel pixel) { return (pixel >> 16) & 0xFF; }
constexpr uint8_t alpha_of(Pixel pixel) { return pixel >> 24; }

// From 0 to 1 to the nearest byte. What lies outside is clamped, and NaN gives 0.
constexpr uint8_t quantize(float value) {
  const float scaled = value * 255.0f + 0.5f;
  const float positive = scaled > 0.0f ? scaled : 0.0f;
  return static_cast<uint8_t>(positive < 255.0f ? positive : 255.0f);
}

// a · b / 255, rounded.
constexpr uint8_t multiply(uint8_t a, uint8_t b) {
  const unsigned product = a * b + 128;
  return (product + (product >> 8)) >> 8;
}

// Every channel of `from`, brought nearer to that of `to` by `share` / 255 of the way, rounded.
constexpr Pixel mix(Pixel from, Pixel to, uint8_t share) {
  constexpr uint32_t kEven = 0x00FF00FF;
  const auto mean = [=](uint32_t a, uint32_t b) {
    return (a & kEven) * (255 - share) + (b & kEven) * share + 0x00800080;
  };
  const uint32_t even = mean(from, to);
  const uint32_t odd = mean(from >> 8, to >> 8);
  return (((even + ((even >> 8) & kEven)) >> 8) & kEven) | ((odd + ((odd >> 8) & kEven)) & ~kEven);
}

// Every channel times `factor` / 255, rounded.
constexpr Pixel scale(Pixel pixel, uint8_t factor) { return mix(kTransparent, pixel, factor); }

constexpr Pixel over(Pixel source, Pixel backdrop) {
  return source + scale(backdrop, 255 - alpha_of(source));
}

// The pixel of a colour with straight alpha.
constexpr Pixel premultiply(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255) {
  const Pixel opaque = kBlack | red | green << 8 | blue << 16;
  return alpha == 255 ? opaque : scale(opaque, alpha);
}

}  // namespace raster
