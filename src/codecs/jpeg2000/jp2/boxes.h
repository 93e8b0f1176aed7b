// The JP2 container (ITU-T T.800, Annex I).
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "codecs/jpeg2000/error.h"
#include "codecs/jpeg2000/settings.h"

namespace tavorine_jpeg2000 {

// The values of EnumCS that are handled. A file may hold any other.
enum class EnumeratedColorspace : uint32_t {
  Cmyk = 12,
  Ycck = 13,
  CieLab = 14,
  Srgb = 16,
  Greyscale = 17,
  Sycc = 18,
  ESrgb = 20,
  RommRgb = 21,
};

// The ranges and offsets of L*, a* and b*, each absent if the box ended before it.
struct LabParameters {
  std::array<std::optional<uint32_t>, 3> range;
  std::array<std::optional<uint32_t>, 3> offset;
};

// With neither an enumerated space nor a profile, only the number of channels tells the colours.
struct ColorSpecification {
  std::optional<EnumeratedColorspace> enumerated;
  LabParameters lab;
  std::optional<Bytes> icc_profile;
};

struct ChannelDefinition {
  uint16_t channel_index = 0;
  bool is_opacity = false;
  // The number of the colour, from 1; 0 for the whole image.
  uint16_t association = 0;
};

struct PaletteBox {
  size_t columns() const { return column_bit_depths.size(); }
  size_t rows() const { return entries.size() / columns(); }

  std::vector<uint64_t> entries;  // row by row
  std::vector<uint8_t> column_bit_depths;
};

struct ComponentMappingEntry {
  enum class Type : uint8_t { Direct, Palette };

  uint16_t component = 0;
  Type mapping_type = Type::Direct;
  uint8_t palette_column = 0;
};

struct ImageBoxes {
  // One for each of the first channels, in their order.
  std::vector<ChannelDefinition> channel_definitions;
  std::optional<PaletteBox> palette;
  // Always present beside a palette.
  std::optional<std::vector<ComponentMappingEntry>> component_mapping;
  std::optional<ColorSpecification> color_specification;
};

namespace jp2 {

// Borrows the bytes that it was parsed from.
struct File {
  ImageBoxes boxes;
  Bytes codestream;
};

// A palette box clears the target resolution of `settings`, since indices cannot be averaged.
Result<File> parse(Bytes data, DecodeSettings& settings);

}  // namespace jp2
}  // namespace tavorine_jpeg2000
