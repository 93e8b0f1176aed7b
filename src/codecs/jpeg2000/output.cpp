/*
 * Turns decoded components into interleaved 8-bit pixels. apply_palette, where a palette is used,
 * first expands components into channels; assemble_pixels then sorts the channels, converts their
 * colours in place and writes them out row by row. Both steps rely on the sorted order, with
 * colours in front and opacity last. Samples remain floats at their own bit depth until interleave
 * scales them to bytes.
 */
#include "codecs/jpeg2000/output.h"

#include <algorithm>
#include <numeric>

#include "base/support/checked.h"
#include "codecs/jpeg2000/kernels.h"

namespace tavorine_jpeg2000 {
namespace {

Result<ComponentData> look_up(const ComponentData& indices, const PaletteBox& palette,
                              size_t column) {
  if (column >= palette.columns()) return fail(DecodeError::InvalidPaletteMapping);
  const size_t rows = palette.rows(), columns = palette.columns();
  // The samples are copied, since several mapping entries may look up the same component. The
  // channel takes the depth of its palette column, not that of the indices.
  ComponentData channel{indices.samples, palette.column_bit_depths[column]};
  for (float& sample : channel.samples) {
    // The index is unsigned, so the sign is tested on the sample itself: -0.4 still rounds to
    // entry 0, while -0.5 and less are refused.
    const auto index = support::saturate_cast<uint32_t>(sample + kernels::kJustUnderHalf);
    if (sample <= -0.5f || index >= rows) return fail(DecodeError::InvalidPaletteMapping);
    // Entries lie row by row: with 3 columns, index 2 and column 1 meet at entry 7.
    sample = static_cast<float>(palette.entries[index * columns + column]);
  }
  return channel;
}

// Defined colours in their order, then channels without a definition, then opacity. Returns how
// many are not opacity.
size_t order_channels(std::span<ComponentData> channels,
                      std::span<const ChannelDefinition> definitions) {
  // Ranks above the colour numbers. read_channel_definitions refuses an association of UINT16_MAX,
  // so no colour shares the rank of the whole image.
  constexpr uint32_t kWholeImage = UINT16_MAX, kUndefined = kWholeImage + 1,
                     kOpacity = kUndefined + 1;
  const auto rank = [&](size_t channel) -> uint32_t {
    if (channel >= definitions.size()) return kUndefined;
    if (definitions[channel].is_opacity) return kOpacity;
    return definitions[channel].association == 0 ? kWholeImage : definitions[channel].association;
  };
  std::vector<size_t> order(channels.size());
  std::iota(order.begin(), order.end(), 0);
  // Equal ranks must keep their order, as channels without a definition are told apart only by
  // position. If channel 0 is opacity and channels 1 and 2 are colours 1 and 2, the order is 1, 2,
  // 0 and the result 2.
  std::ranges::stable_sort(order, {}, rank);

  std::vector<ComponentData> ordered;
  ordered.reserve(order.size());
  // A detour through a second vector, because moving within the span would overwrite channels
  // still to be moved.
  for (const size_t channel : order) ordered.push_back(std::move(channels[channel]));
  std::ranges::move(ordered, channels.begin());
  return std::ranges::count_if(order, [&](size_t channel) { return rank(channel) != kOpacity; });
}

// Length, middle and maximum are taken from channel 0 for all three, so the others need at least
// as many samples.
Result<> ycbcr_to_rgb(std::span<ComponentData> channels) {
  if (channels.size() < 3) return fail(DecodeError::TooFewComponents);
  kernels::ycbcr_to_rgb(
      {channels[0].samples.data(), channels[1].samples.data(), channels[2].samples.data()},
      channels[0].samples.size(), channels[0].mid_value(), channels[0].max_value());
  return {};
}

Result<> ycck_to_cmyk(std::span<ComponentData> channels) {
  TRY(ycbcr_to_rgb(channels));
  for (ComponentData& channel : channels.first(3)) {
    // Turns red, green and blue into their complements: with a maximum of 255, 55 becomes 200. The
    // fourth channel, black, is left alone.
    kernels::scale_and_offset(channel.samples, -1, channels[0].max_value());
  }
  return {};
}

// From the encoding of ISO/IEC 15444-2 to that of ICC profiles.
Result<> reencode_lab(std::span<ComponentData> channels, const LabParameters& parameters) {
  const auto is_shallow = [](const ComponentData& channel) { return channel.bit_depth < 4; };
  if (channels.size() < 3 || std::ranges::any_of(channels.first(3), is_shallow)) {
    return fail(DecodeError::InvalidLabComponents);
  }
  // The defaults apply where the box gave no value. For a middle of 128, the offset of b* is 96.
  const float middle = channels[0].mid_value();
  const struct {
    float default_range, default_offset, output_range, output_offset;
  } axes[] = {{100, 0, 100, 0}, {170, middle, 255, 128}, {200, middle * 0.75f, 255, 128}};
  for (size_t i = 0; i < 3; ++i) {
    const float range = parameters.range[i] ? *parameters.range[i] : axes[i].default_range;
    const float offset = parameters.offset[i] ? *parameters.offset[i] : axes[i].default_offset;
    // `least` is the L*, a* or b* that a sample of 0 stands for, and `unit` the size of one output
    // step on the scale of channel 0. For a* at 8 bits, with range 170 and offset 128, `least` is
    // -85.33, the factor 0.667 and the addend 42.67, so the neutral sample 128 stays 128.
    const float least = -offset * range / channels[i].max_value();
    const float unit = channels[0].max_value() / axes[i].output_range;
    kernels::scale_and_offset(channels[i].samples,
                              (range + least - least) / channels[i].max_value() * unit,
                              (least + axes[i].output_offset) * unit);
  }
  return {};
}

// Spaces not named here, profiles and absent values leave the samples as they are.
Result<> convert_colors(std::span<ComponentData> channels,
                        const ColorSpecification& specification) {
  using enum EnumeratedColorspace;
  if (specification.enumerated == Sycc) return ycbcr_to_rgb(channels);
  if (specification.enumerated == Ycck) return ycck_to_cmyk(channels);
  if (specification.enumerated == CieLab) return reencode_lab(channels, specification.lab);
  return {};
}

// What fills one byte of each pixel: a plane, or else a constant.
struct ByteSource {
  const ComponentData* plane = nullptr;
  uint8_t constant = 0;
};

// The buffer holds one image row at a time, source after source, as interleave_bytes expects it.
// Planes are packed without padding, whereas rows of the target lie `stride` bytes apart.
void interleave(std::span<const ByteSource> sources, const PixelArea& target) {
  const size_t width = target.width;
  ByteVector rows(width * sources.size());
  for (size_t y = 0; y < target.height; ++y) {
    uint8_t* row = rows.data();
    for (const auto& [plane, constant] : sources) {
      if (plane != nullptr) {
        kernels::to_bytes({&plane->samples[y * width], width}, plane->max_value(), row);
      } else {
        std::fill_n(row, width, constant);
      }
      row += width;
    }
    kernels::interleave_bytes(rows.data(), width, sources.size(),
                              target.corner + y * target.stride);
  }
}

}  // namespace

// Yields one channel for each mapping entry, in the order of the mapping. A component may be named
// repeatedly, or not at all and is then dropped.
Result<std::vector<ComponentData>> apply_palette(std::span<const ComponentData> components,
                                                 const PaletteBox& palette,
                                                 std::span<const ComponentMappingEntry> mapping) {
  if (mapping.empty()) return fail(DecodeError::InvalidPaletteMapping);
  std::vector<ComponentData> channels;
  for (const ComponentMappingEntry& entry : mapping) {
    if (entry.component >= components.size()) return fail(DecodeError::InvalidPaletteMapping);
    const ComponentData& component = components[entry.component];
    if (entry.mapping_type == ComponentMappingEntry::Type::Direct) {
      channels.push_back(component);
    } else {
      TRY_ASSIGN(channels.emplace_back(), look_up(component, palette, entry.palette_column));
    }
  }
  return channels;
}

// Sorting has to come first, because the conversions take the first three channels for the
// colours. The caller's channels are changed by both.
Result<> assemble_pixels(std::span<ComponentData> channels, const ImageBoxes& boxes,
                         const PixelFormat& format, const PixelArea& target) {
  const size_t colors = order_channels(channels, boxes.channel_definitions);
  if (boxes.color_specification) TRY(convert_colors(channels, *boxes.color_specification));

  std::vector<ByteSource> sources(format.color_space.num_channels);
  // If the format wants more colours than there are, the remaining sources keep no plane and give
  // 0; surplus colours are not written.
  for (size_t i = 0; i < std::min(colors, sources.size()); ++i) sources[i].plane = &channels[i];
  if (format.alpha != Alpha::None) {
    // Guessed alpha is whatever channel follows the colours of the format; otherwise it is the
    // first one defined as opacity. For four undefined channels and a format of three colours,
    // guessing takes channel 3, while otherwise index 4 does not exist and alpha is a constant
    // 255.
    const size_t alpha = format.alpha == Alpha::Guessed ? sources.size() : colors;
    sources.push_back({alpha < channels.size() ? &channels[alpha] : nullptr, 255});
  }
  interleave(sources, target);
  return {};
}

}  // namespace tavorine_jpeg2000
