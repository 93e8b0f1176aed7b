#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "base/support/bytes.h"
#include "draw/pdf-interpret/color/rgba.h"
#include "draw/pdf-interpret/function/components.h"
#include "draw/pdf-interpret/warning.h"

namespace pdf_syntax {
class Object;
}

namespace pdf_interpret {

class Cache;
struct ColorSpaceType;

// A colour space (ISO 32000-1, 8.6) and its conversion to 8-bit sRGB. Copies share one immutable
// value, which any thread may use. The device spaces hold no memory.
class ColorSpace {
 public:
  enum class Kind : uint8_t {
    DeviceCmyk,
    DeviceGray,
    DeviceRgb,
    Pattern,
    Indexed,
    ICCBased,
    CalGray,
    CalRgb,
    Lab,
    Separation,
    DeviceN,
  };

  // DeviceGray.
  ColorSpace() = default;

  static ColorSpace device_gray() { return {}; }
  static ColorSpace device_rgb() { return {Kind::DeviceRgb, 3}; }
  static ColorSpace device_cmyk() { return {Kind::DeviceCmyk, 4}; }
  // A Pattern space over DeviceGray.
  static ColorSpace pattern() { return device_gray().under_pattern(); }

  // From a name or an array; nothing for a malformed or unknown space. `cache` keeps the result.
  static std::optional<ColorSpace> create(const pdf_syntax::Object& object, Cache& cache,
                                          const WarningSink& warning_sink);
  // The spaces that need no parameters: the device spaces, their abbreviations, and Pattern.
  static std::optional<ColorSpace> from_name(std::string_view name);

  Kind kind() const { return is_pattern_ ? Kind::Pattern : kind_; }
  // The space in which a Pattern space reads its components; any other space is its own.
  ColorSpace underlying() const { return {kind_, num_components_, type_}; }

  // These look through a Pattern space. A colour has at least one component.
  uint8_t num_components() const { return num_components_; }
  Components initial_color() const;

  // One interval for each component of an image's samples.
  Intervals default_decode_arr(int bits_per_component) const;

  // Whether all colorants are None, so that painting leaves no mark.
  bool is_invisible() const;

  // Each converts as many whole colours as both buffers hold, at three bytes of `rgb` each.
  //
  // `convert_u8` reads samples under `default_decode_arr(8)`. It works from tables and is many
  // times as fast, so images should be brought into that form; calling it row by row costs nothing.
  void convert_f32(std::span<const float> components, support::MutableBytes rgb) const;
  void convert_u8(support::Bytes samples, support::MutableBytes rgb) const;

  // One colour. Too few components give opaque black, and surplus ones are ignored.
  Rgba8 to_rgba8(std::span<const float> components, float alpha = 1) const;
  Rgba to_rgba(std::span<const float> components, float alpha = 1) const {
    return Rgba::from_bytes(to_rgba8(components, alpha));
  }

  // Equal handles are copies of each other; spaces that were built apart may differ.
  friend bool operator==(const ColorSpace&, const ColorSpace&) = default;

 private:
  friend class ColorSpaceBuilder;

  ColorSpace(Kind kind, uint8_t num_components, std::shared_ptr<const ColorSpaceType> type = {})
      : type_(std::move(type)), kind_(kind), num_components_(num_components) {}

  ColorSpace under_pattern() const {
    ColorSpace pattern = *this;
    pattern.is_pattern_ = true;
    return pattern;
  }

  // What converts a space other than DeviceGray and DeviceRGB.
  const ColorSpaceType& type() const;

  // A Pattern space is its underlying space with `is_pattern_` set.
  std::shared_ptr<const ColorSpaceType> type_;  // null for a device space
  Kind kind_ = Kind::DeviceGray;
  uint8_t num_components_ = 1;
  bool is_pattern_ = false;
};

}  // namespace pdf_interpret
