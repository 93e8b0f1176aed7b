/*
 * Turns colours and image samples of any colour space into 8-bit RGB. Single colours go through a
 * small per-thread memory, while samples take the cheapest route that fits: a copy for device grey
 * and RGB, a matrix shaper, a grid, or exact conversion. The shaper and the grid are built on
 * first use and kept in the shared type, so images in the same space reuse them. Each of these
 * routes except the plain copies rests on the model held by the type.
 */
#include "draw/pdf-interpret/color/color_space.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>

#include "base/support/checked.h"
#include "base/support/functional.h"
#include "draw/pdf-interpret/color/color_space_type.h"
#include "generated/default_cmyk_profile.h"

namespace pdf_interpret {
namespace {

const ColorSpaceType& default_cmyk() {
  static const ColorSpaceType type(
      ICCProfile::create(generated::default_cmyk_profile(), 4).value());
  return type;
}

template <typename Model>
const Model* model_if(const std::shared_ptr<const ColorSpaceType>& type) {
  // Null both for another model and for a missing type, so callers need one test only.
  return type ? std::get_if<Model>(&type->model) : nullptr;
}

const MatrixShaper* matrix_shaper_of(const ColorSpaceType& type) {
  const auto make = [&]() -> std::unique_ptr<const MatrixShaper> {
    std::optional<MatrixShaper> shaper;
    if (const auto* space = std::get_if<CalRgb>(&type.model)) shaper = space->matrix_shaper();
    if (const auto* profile = std::get_if<ICCProfile>(&type.model)) {
      shaper = profile->matrix_shaper();
    }
    // Null tells `convert_u8` to use the grid instead.
    return shaper ? std::make_unique<const MatrixShaper>(*shaper) : nullptr;
  };
  return type.matrix_shaper.get_or_init(make).get();
}

// Converts samples one colour at a time, without tables.
void convert_exactly(const ColorSpace& space, support::Bytes samples, support::MutableBytes rgb) {
  // Decoding at 8 bits fits each space: an Indexed sample of 7 stays index 7, while a Lab
  // lightness sample of 51 becomes 20.
  const Intervals decode = space.default_decode_arr(8);
  const size_t n = decode.size();
  Components color(n);
  for (size_t i = 0; i < rgb.size() / 3; ++i) {
    const uint8_t* pixel = &samples[i * n];
    // Runs of equal pixels are converted once; the previous result is copied along.
    if (i > 0 && std::equal(pixel, pixel + n, pixel - n)) {
      std::copy_n(&rgb[3 * i - 3], 3, &rgb[3 * i]);
      continue;
    }
    for (size_t k = 0; k < n; ++k) color[k] = decode[k].at(pixel[k], 255);
    space.convert_f32(color, rgb.subspan(3 * i, 3));
  }
}

struct RecentColor {
  uint64_t serial_number;
  std::array<uint32_t, 4> components;  // their bits
  std::array<uint8_t, 3> rgb;
};

std::array<uint8_t, 3> convert_remembering(const ColorSpace& space, uint64_t serial_number,
                                           std::span<const float> color) {
  constexpr int kSlotBits = 6;
  // Slots start zeroed, and serial numbers start at 1, so an unused slot cannot match.
  static thread_local std::array<RecentColor, 1 << kSlotBits> recent;

  std::array<uint32_t, 4> bits{};
  uint64_t hash = serial_number;
  for (size_t i = 0; i < color.size(); ++i) {
    // Comparing bits lets a NaN match itself, which comparing floats would not. At most four
    // components fit.
    bits[i] = std::bit_cast<uint32_t>(color[i]);
    hash = (hash + bits[i]) * 0x9E37'79B9'7F4A'7C15;
  }
  // The top 6 bits of the product choose one of 64 slots. A colour that lands on a taken slot
  // replaces what was there.
  RecentColor& slot = recent[hash >> (64 - kSlotBits)];
  if (slot.serial_number != serial_number || slot.components != bits) {
    std::array<uint8_t, 3> rgb;
    space.convert_f32(color, rgb);
    slot = {serial_number, bits, rgb};
  }
  return slot.rgb;
}

}  // namespace

ColorSpaceType::ColorSpaceType(Model model) : model(std::move(model)) {
  static std::atomic<uint64_t> count = 0;
  // Unlike an address, a number is not reused after the type is destroyed, so colours remembered
  // by a thread cannot be taken for those of a later type.
  serial_number = ++count;
}

void Indexed::convert_f32(std::span<const float> components, support::MutableBytes rgb) const {
  // The palette must hold at least one colour, or the subtraction wraps around.
  const size_t hival = palette.size() / 3 - 1;
  for (size_t i = 0; i < components.size(); ++i) {
    // Rounds to the nearest index and stays within the palette: with four colours, 1.6 selects 2,
    // while 9 selects 3 and -2 selects 0.
    const size_t index = std::min(support::saturate_cast<size_t>(components[i] + 0.5f), hival);
    std::copy_n(&palette[3 * index], 3, &rgb[3 * i]);
  }
}

void Tinted::convert_f32(std::span<const float> components, support::MutableBytes rgb) const {
  for (size_t i = 0; i < rgb.size() / 3; ++i) {
    auto color = tint_transform.eval(components.subspan(i * num_colorants, num_colorants));
    if (!color) color = alternate.initial_color();
    // A function may yield the wrong number of outputs. With too few, `convert_f32` would count no
    // whole colour and leave `rgb` unwritten.
    color->resize(alternate.num_components());
    alternate.convert_f32(*color, rgb.subspan(3 * i, 3));
  }
}

// A null type means the default CMYK whatever the kind, so the conversions below deal with
// DeviceGray and DeviceRgb before they ask for it.
const ColorSpaceType& ColorSpace::type() const { return type_ ? *type_ : default_cmyk(); }

Components ColorSpace::initial_color() const {
  // Full tint for every colorant. This comes before the test for four components, which would
  // otherwise take four colorants for CMYK black.
  if (model_if<Tinted>(type_)) return Components(num_components_, 1.0f);
  if (num_components_ == 4) return {0, 0, 0, 1};
  return Components(num_components_, 0.0f);
}

Intervals ColorSpace::default_decode_arr(int bits_per_component) const {
  if (is_pattern_) return {Interval{}};
  // The largest sample equals the largest index, 15 for 4 bits and 255 for 8, so samples decode to
  // themselves.
  if (kind_ == Kind::Indexed) return {Interval{0, std::ldexp(1.0f, bits_per_component) - 1}};
  if (const auto* lab = model_if<Lab>(type_)) return {kLightnessRange, lab->a_range, lab->b_range};
  if (const auto* profile = model_if<ICCProfile>(type_); profile && profile->is_lab()) {
    return {kLightnessRange, kChromaRange, kChromaRange};
  }
  return Intervals(num_components_);
}

bool ColorSpace::is_invisible() const {
  const auto* tinted = model_if<Tinted>(type_);
  return tinted && tinted->is_none && !is_pattern_;
}

void ColorSpace::convert_f32(std::span<const float> components, support::MutableBytes rgb) const {
  // Only whole colours that fit both buffers are converted; the rest of `rgb` stays as it was.
  const size_t count = std::min(components.size() / num_components_, rgb.size() / 3);
  components = components.first(count * num_components_);
  rgb = rgb.first(count * 3);
  if (kind_ == Kind::DeviceGray) {
    for (size_t i = 0; i < count; ++i) std::fill_n(&rgb[3 * i], 3, quantize(components[i]));
  } else if (kind_ == Kind::DeviceRgb) {
    std::ranges::transform(components, rgb.begin(), quantize);
  } else {
    std::visit([&](const auto& model) { model.convert_f32(components, rgb); }, type().model);
  }
}

void ColorSpace::convert_u8(support::Bytes samples, support::MutableBytes rgb) const {
  // The default decode array of a pattern space has a single interval, so its samples must be read
  // by the underlying space.
  if (is_pattern_) return underlying().convert_u8(samples, rgb);
  const size_t count = std::min(samples.size() / num_components_, rgb.size() / 3);
  samples = samples.first(count * num_components_);
  rgb = rgb.first(count * 3);
  const auto exact = [this](support::Bytes from, support::MutableBytes to) {
    convert_exactly(*this, from, to);
  };
  if (kind_ == Kind::DeviceGray) {
    for (size_t i = 0; i < count; ++i) std::fill_n(&rgb[3 * i], 3, samples[i]);
  } else if (kind_ == Kind::DeviceRgb) {
    std::ranges::copy(samples, rgb.begin());
  } else if (kind_ == Kind::Lab || num_components_ > ColorGrid::kMaxComponents) {
    // Much of Lab lies outside sRGB, and a grid would blur the edge of the gamut.
    exact(samples, rgb);
  } else if (const MatrixShaper* shaper = matrix_shaper_of(type())) {
    shaper->convert(samples, rgb);
  } else {
    const auto make = [this] { return std::make_unique<const ColorGrid>(num_components_); };
    // The grid outlives this call but `exact` does not, so it is passed in anew each time.
    type().grid.get_or_init(make)->convert(samples, rgb, exact);
  }
}

Rgba8 ColorSpace::to_rgba8(std::span<const float> components, float alpha) const {
  // Too few components give opaque black, whatever `alpha` says; surplus ones are ignored below.
  if (components.size() < num_components_) return {0, 0, 0, 255};
  const auto color = components.first(num_components_);
  std::array<uint8_t, 3> rgb;
  if (kind_ == Kind::DeviceGray) {
    rgb.fill(quantize(color[0]));
  } else if (kind_ == Kind::DeviceRgb) {
    rgb = {quantize(color[0]), quantize(color[1]), quantize(color[2])};
  } else if (color.size() <= 4) {
    // Device colours skip the memory because they only need quantizing, and longer colours because
    // its key has room for four components.
    rgb = convert_remembering(*this, type().serial_number, color);
  } else {
    convert_f32(color, rgb);
  }
  return {rgb[0], rgb[1], rgb[2], is_invisible() ? uint8_t{0} : quantize(alpha)};
}

}  // namespace pdf_interpret
