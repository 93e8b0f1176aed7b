/*
 * Works out what colour space and alpha the output channels have. An embedded profile is tried
 * first, then an enumerated space, then the bare number of channels. The outcome is held against
 * the number of components, and where the two disagree an extra channel may pass as alpha, the
 * count alone decides, or the image is refused.
 */
#include "codecs/jpeg2000/color_space.h"

#include <algorithm>

#include "generated/lab_identity_profile.h"
#include "generated/romm_rgb_profile.h"

namespace tavorine_jpeg2000 {
namespace {

ColorSpace space_of_count(size_t channels) {
  switch (channels) {
    case 1: return {ColorSpace::Gray, 1};
    case 3: return {ColorSpace::RGB, 3};
    case 4: return {ColorSpace::CMYK, 4};
    // Two channels end up here as well. The count is kept, so PixelFormat::channels() still adds
    // up.
    default: return {ColorSpace::Unknown, static_cast<uint16_t>(channels)};
  }
}

ColorSpace space_of_profile(Bytes profile) {
  constexpr struct {
    std::string_view signature;
    uint16_t channels;
  } kDataSpaces[] = {{"GRAY", 1}, {"1CLR", 1}, {"CMYK", 4}, {"4CLR", 4}, {"RGB ", 3},
                     {"XYZ ", 3}, {"Lab ", 3}, {"Luv ", 3}, {"YCbr", 3}, {"Yxy ", 3},
                     {"HSV ", 3}, {"HLS ", 3}, {"CMY ", 3}, {"LMS ", 3}, {"3CLR", 3}};
  // Bytes 16 to 19 of an ICC header name the colour space of the data, padded with spaces. A
  // profile too short to hold them matches no entry and is treated as plain RGB.
  const auto found = support::as_text(support::slice(profile, 16, 4).value_or(Bytes()));
  for (const auto& [signature, channels] : kDataSpaces) {
    // Copies the profile, so the result does not depend on the lifetime of the input.
    if (found == signature) return {ColorSpace::Icc, channels, support::to_vector(profile)};
  }
  return space_of_count(3);
}

Result<ColorSpace> specified_space(const ColorSpecification& specification, size_t channels,
                                   bool strict) {
  if (specification.icc_profile) return space_of_profile(*specification.icc_profile);
  if (!specification.enumerated) return space_of_count(channels);
  switch (*specification.enumerated) {
    using enum EnumeratedColorspace;
    case Greyscale: return space_of_count(1);
    // This names the space and converts no samples, so the YCC kinds share a case with the space
    // they are derived from.
    case Srgb:
    case Sycc:
    case ESrgb: return space_of_count(3);
    case Cmyk:
    case Ycck: return space_of_count(4);
    case CieLab: return space_of_profile(generated::lab_identity_profile());
    case RommRgb: return space_of_profile(generated::romm_rgb_profile());
  }
  // Reached by an enumerated value that has no case above.
  if (strict) return fail(DecodeError::UnsupportedColorSpace);
  // ISO 32000-1, 7.4.9.
  return space_of_count(channels);
}

// For a specification that does not suit the codestream.
Result<PixelFormat> format_of_count(size_t components, Alpha alpha) {
  // 4 components with alpha become RGB and alpha, 4 without become CMYK. 2 without alpha match no
  // space and fail.
  const bool ends_in_alpha = alpha != Alpha::None && (components == 2 || components == 4);
  ColorSpace space = space_of_count(components - (ends_in_alpha ? 1 : 0));
  if (space.kind == ColorSpace::Unknown) return fail(DecodeError::ChannelCountMismatch);
  return PixelFormat{std::move(space), alpha};
}

}  // namespace

Result<PixelFormat> resolve_alpha_and_color_space(const ImageBoxes& boxes, size_t component_count,
                                                  const DecodeSettings& settings) {
  const bool applies_palette = boxes.palette && settings.resolve_palette_indices;
  PixelFormat format;
  TRY_ASSIGN(format.color_space,
             specified_space(boxes.color_specification.value_or(ColorSpecification()),
                             applies_palette ? boxes.palette->columns() : component_count,
                             settings.strict));
  if (std::ranges::any_of(boxes.channel_definitions, &ChannelDefinition::is_opacity)) {
    format.alpha = Alpha::Declared;
  }

  // With the palette applied its columns are the channels, so the number of components need not
  // match. Otherwise the indices go out as a single grey channel without alpha.
  if (boxes.palette) return applies_palette ? format : PixelFormat();
  if (format.channels() == component_count) return format;
  // sRGB with 4 components gets a guessed alpha here. In strict mode it goes on to format_of_count
  // and comes out as CMYK.
  if (!settings.strict && format.alpha == Alpha::None && format.channels() + 1 == component_count) {
    format.alpha = Alpha::Guessed;
    return format;
  }
  return format_of_count(component_count, format.alpha);
}

}  // namespace tavorine_jpeg2000
