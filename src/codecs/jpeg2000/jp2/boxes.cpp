/*
 * Splits a JP2 file into boxes and gathers what the decoder needs: the colour, palette and channel
 * data of the header box, and the span of the codestream. parse takes the signature and file type
 * boxes first, in that order, then scans the rest and hands the header box to read_header_box,
 * which passes each inner box to its own reader. Strictness decides whether a bad palette, bad
 * channel definitions or a damaged box at the top level is an error or is passed over. Box
 * contents and ICC profiles are borrowed from the input.
 */
#include "codecs/jpeg2000/jp2/boxes.h"

#include <algorithm>

#include "base/support/binary_reader.h"
#include "base/support/checked.h"

namespace tavorine_jpeg2000::jp2 {
namespace {

using support::BinaryReader;

struct Box {
  std::string_view type;
  Bytes content;
};

// A length covers the box header: 20 means 8 bytes of header and 12 of content. A length of 0
// reaches to the end of the enclosing data, and 1 announces a 64-bit length after the type, which
// makes the header 16 bytes long.
Result<Box> read_box(BinaryReader& reader, bool allow_cut_codestream = false) {
  const size_t available = reader.remaining();
  std::optional<uint64_t> length = reader.read<uint32_t>();
  const auto type_bytes = reader.read_bytes(4);
  if (!type_bytes) return fail(DecodeError::InvalidBox);
  const std::string_view type = support::as_text(*type_bytes);
  if (length == 0U) {
    length = available;
  } else if (length == 1U) {
    length = reader.read<uint64_t>();
  }
  // An absent 64-bit length compares as less than any number, so it passes here and is refused
  // below.
  if (length > available && allow_cut_codestream && type == "jp2c") length = available;
  const size_t header_size = available - reader.remaining();
  // The lower bound keeps the subtraction in the next line from wrapping around.
  if (!length || *length < header_size || *length > available) return fail(DecodeError::InvalidBox);
  return Box{type, *reader.read_bytes(*length - header_size)};
}

bool is_registered_space(uint32_t value) {
  return value <= 1 || value == 3 || value == 4 || value == 9 || (value >= 11 && value <= 26);
}

// The first byte tells the method, and the two after it are ignored. A method other than these two
// gives an empty specification rather than an error.
Result<ColorSpecification> read_color_specification(Bytes content, bool strict) {
  constexpr uint8_t kEnumerated = 1, kRestrictedIcc = 2;
  BinaryReader reader(content);
  if (!reader.skip(3)) return fail(DecodeError::InvalidBox);
  ColorSpecification specification;
  if (content[0] == kRestrictedIcc) specification.icc_profile = reader.tail();
  if (content[0] != kEnumerated) return specification;

  const auto value = reader.read<uint32_t>();
  if (!value || (strict && !is_registered_space(*value))) return fail(DecodeError::InvalidBox);
  specification.enumerated = EnumeratedColorspace{*value};
  // Range and offset alternate in the box, axis by axis. One that is cut off stays empty, and the
  // conversion then takes its default.
  if (specification.enumerated == EnumeratedColorspace::CieLab) {
    for (size_t i = 0; i < 3; ++i) {
      specification.lab.range[i] = reader.read<uint32_t>();
      specification.lab.offset[i] = reader.read<uint32_t>();
    }
  }
  return specification;
}

// Returns nothing if the table is empty, cut short or too deep; the caller decides whether that is
// an error.
std::optional<PaletteBox> read_palette(Bytes content) {
  // The values are held in 64 bits. This refuses signed columns too, which set the top bit.
  constexpr uint8_t kMaxDepth = 64;
  BinaryReader reader(content);
  const size_t rows = reader.read<uint16_t>().value_or(0);
  const auto depths = reader.read_bytes(reader.read<uint8_t>().value_or(0));
  if (rows == 0 || !depths || depths->empty()) return std::nullopt;

  PaletteBox palette;
  for (const uint8_t depth_less_one : *depths) {
    // A byte of 7 means 8 bits. A signed column of 8 bits has 0x87, which is 135 and fails this
    // test.
    if (depth_less_one >= kMaxDepth) return std::nullopt;
    palette.column_bit_depths.push_back(depth_less_one + 1);
  }
  for (size_t row = 0; row < rows; ++row) {
    for (const uint8_t depth : palette.column_bit_depths) {
      // Each entry takes whole bytes, so a depth of 12 bits reads 2.
      const auto bytes = reader.read_bytes(support::ceil_div<size_t>(depth, 8));
      if (!bytes) return std::nullopt;
      palette.entries.push_back(support::big_endian_value<uint64_t>(*bytes));
    }
  }
  return palette;
}

std::optional<std::vector<ChannelDefinition>> read_channel_definitions(Bytes content) {
  BinaryReader reader(content);
  const size_t count = reader.read<uint16_t>().value_or(0);
  // This check covers the unchecked reads in the loop, three fields of 2 bytes for each
  // definition.
  if (count == 0 || reader.remaining() < 6 * count) return std::nullopt;
  std::vector<ChannelDefinition> definitions(count);
  for (ChannelDefinition& definition : definitions) {
    definition.channel_index = *reader.read<uint16_t>();
    const uint16_t type = *reader.read<uint16_t>();
    definition.is_opacity = type == 1;
    definition.association = *reader.read<uint16_t>();
    if (type > 1 || definition.association == UINT16_MAX) return std::nullopt;
  }
  std::ranges::sort(definitions, {}, &ChannelDefinition::channel_index);
  // After sorting, this leaves exactly the indices 0 to count - 1, without gaps or duplicates, so
  // that order_channels can use a channel number as an index. Channels 0 and 2 alone fail at i =
  // 1.
  for (size_t i = 0; i < count; ++i) {
    if (definitions[i].channel_index != i) return std::nullopt;
  }
  return definitions;
}

// An entry takes 4 bytes and leftover bytes are dropped, so 10 bytes give 2 entries. Whether the
// component and the column exist is checked only in apply_palette.
Result<std::vector<ComponentMappingEntry>> read_component_mapping(Bytes content) {
  BinaryReader reader(content);
  std::vector<ComponentMappingEntry> mapping(content.size() / 4);
  for (ComponentMappingEntry& entry : mapping) {
    entry.component = *reader.read<uint16_t>();
    entry.mapping_type = ComponentMappingEntry::Type{*reader.read<uint8_t>()};
    entry.palette_column = *reader.read<uint8_t>();
    if (entry.mapping_type > ComponentMappingEntry::Type::Palette) {
      return fail(DecodeError::InvalidBox);
    }
  }
  return mapping;
}

// The first colour specification wins, whereas a later box of the other kinds replaces an earlier
// one. Errors in boxes, colours and mappings are returned even when reading is lenient.
Result<ImageBoxes> read_header_box(Bytes content, DecodeSettings& settings) {
  ImageBoxes boxes;
  for (BinaryReader reader(content); !reader.at_end();) {
    TRY_ASSIGN(const Box box, read_box(reader));
    if (box.type == "colr" && !boxes.color_specification) {
      TRY_ASSIGN(boxes.color_specification, read_color_specification(box.content, settings.strict));
    } else if (box.type == "cmap") {
      TRY_ASSIGN(boxes.component_mapping, read_component_mapping(box.content));
    } else if (box.type == "pclr") {
      // This comes before the parsing, so even a palette that cannot be read clears the target.
      settings.target_resolution.reset();
      auto palette = read_palette(box.content);
      if (!palette && settings.strict) return fail(DecodeError::InvalidBox);
      if (palette) boxes.palette = std::move(palette);
    } else if (box.type == "cdef") {
      auto definitions = read_channel_definitions(box.content);
      if (!definitions && settings.strict) return fail(DecodeError::InvalidBox);
      if (definitions) boxes.channel_definitions = *std::move(definitions);
    }
  }
  // This has to wait until all boxes are read, as the mapping may follow the palette. By default
  // component 0 is looked up in each column: three columns make three channels.
  if (boxes.palette && !boxes.component_mapping) {
    auto& mapping = boxes.component_mapping.emplace();
    for (size_t column = 0; column < boxes.palette->columns(); ++column) {
      mapping.push_back({0, ComponentMappingEntry::Type::Palette, static_cast<uint8_t>(column)});
    }
  }
  return boxes;
}

}  // namespace

Result<File> parse(Bytes data, DecodeSettings& settings) {
  BinaryReader reader(data);
  TRY_ASSIGN(const Box signature, read_box(reader));
  if (signature.type != "jP  ") return fail(DecodeError::UnrecognizedFormat);
  TRY_ASSIGN(const Box file_type, read_box(reader));
  if (file_type.type != "ftyp") return fail(DecodeError::MissingFileType);

  std::optional<ImageBoxes> boxes;
  std::optional<Bytes> codestream;
  while (!reader.at_end()) {
    const auto box = read_box(reader, !settings.strict);
    if (!box && settings.strict) return fail(box.error());
    // Lenient reading keeps what the boxes before the damage have given.
    if (!box) break;
    if (box->type == "jp2h") {
      TRY_ASSIGN(boxes, read_header_box(box->content, settings));
    } else if (box->type == "jp2c") {
      codestream = box->content;
    }
  }
  if (!boxes) return fail(DecodeError::InvalidBox);
  if (!codestream) return fail(DecodeError::TruncatedData);
  return File{*std::move(boxes), *codestream};
}

}  // namespace tavorine_jpeg2000::jp2
