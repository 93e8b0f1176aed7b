/*
 * Parses the marker segments that precede the compressed data, and works out which settings hold
 * for a given tile and component. read_header takes SOC and SIZ first, since the number of
 * components from SIZ decides how later segments are laid out and checked. read_parameters then
 * walks the segments up to an end marker, for the main header or for a tile-part, and hands each
 * to apply_segment, which fills in a CodingParameters. A repeated segment replaces the earlier
 * values, but progressions and packed packet headers add up. The Header lookups combine both sets,
 * with the tile's taking precedence.
 */
#include "codecs/jpeg2000/j2c/header.h"

namespace tavorine_jpeg2000::j2c {
namespace {

using support::BinaryReader;

// This bounds the output, after common sub-sampling, and not the image's extent on the reference
// grid.
constexpr uint32_t kMaxSide = 60000;
constexpr size_t kMaxComponents = 16384;
constexpr size_t kMaxTiles = 65535;
constexpr uint8_t kMaxLevels = 32;
// The field could state up to 128 bits.
constexpr uint8_t kMaxPrecision = 31;

auto invalid(std::string_view marker) {
  return fail(DecodeError(DecodeError::InvalidMarker, marker));
}

auto missing(std::string_view marker) {
  return fail(DecodeError(DecodeError::MissingMarker, marker));
}

// The fields that follow a marker and its length.
Result<BinaryReader> read_segment(BinaryReader& reader) {
  // The length includes its own two bytes. Less than 2 would make the subtraction below negative.
  const auto length = reader.read<uint16_t>();
  if (length && *length < 2) return invalid({});
  // This moves `reader` past the whole segment, so whatever a handler leaves unread is skipped.
  const auto fields = length ? reader.read_bytes(*length - 2) : std::nullopt;
  if (!fields) return fail(DecodeError::TruncatedData);
  return BinaryReader(*fields);
}

Result<> read_components(BinaryReader& fields, Header& header) {
  const size_t count = fields.read<uint16_t>().value_or(0);
  // A missing count becomes 0 and is refused here. Three bytes are required for each component,
  // which is why the loop can dereference its reads unchecked, and why a large count cannot
  // allocate more than the data warrants.
  if (count == 0 || count > kMaxComponents || fields.remaining() < 3 * count) return invalid("SIZ");
  header.components.resize(count);
  for (auto& [precision, subsampling] : header.components) {
    // The top bit marks signed samples, which are shifted into view like the others.
    precision = (*fields.read<uint8_t>() & 0x7F) + 1;
    // Braces evaluate from left to right, so x is read before y.
    subsampling = {*fields.read<uint8_t>(), *fields.read<uint8_t>()};
    if (precision > kMaxPrecision || subsampling.x == 0 || subsampling.y == 0) {
      return invalid("SIZ");
    }
  }
  const Subsampling first = header.components[0].subsampling;
  // Factors of 2 x 2 throughout become the common grid, but a single 1 x 1 among them leaves the
  // default of 1 x 1.
  if (std::ranges::all_of(header.components, [&](auto& c) { return c.subsampling == first; })) {
    header.common_subsampling = first;
  }
  return {};
}

Result<> read_size(BinaryReader fields, Header& header) {
  // Two bytes of capabilities and eight fields of four bytes. The component count is checked by
  // read_components.
  if (fields.remaining() < 34) return invalid("SIZ");
  header.declares_extensions = (*fields.read<uint16_t>() & 0x8000) != 0;
  IntRect& image = header.image;
  // The list follows the order in the segment, where the far corner comes before the origin.
  for (uint32_t* field : {&image.x1, &image.y1, &image.x0, &image.y0, &header.tile_width,
                          &header.tile_height, &header.tile_x0, &header.tile_y0}) {
    *field = *fields.read<uint32_t>();
  }
  if (image.x0 >= image.x1 || image.y0 >= image.y1) return invalid("SIZ");
  // The first tile has to contain the image's origin. Comparing differences avoids a sum that
  // could wrap in 32 bits. A tile size of 0 fails here too, before it could become a divisor
  // below.
  if (header.tile_x0 > image.x0 || image.x0 - header.tile_x0 >= header.tile_width ||
      header.tile_y0 > image.y0 || image.y0 - header.tile_y0 >= header.tile_height) {
    return invalid("SIZ");
  }
  TRY(read_components(fields, header));

  // This depends on the common sub-sampling, so the components must be read first. No levels are
  // skipped yet, so the limit applies to the full resolution.
  const IntRect output = header.output_rect();
  if (output.width() > kMaxSide || output.height() > kMaxSide) {
    return fail(DecodeError::ImageTooLarge);
  }
  // Tiles are counted from the tile origin, not from the image's: an origin of 2, an end of 82 and
  // a width of 33 give ceil(80 / 33) = 3 columns.
  header.tile_columns = support::ceil_div(image.x1 - header.tile_x0, header.tile_width);
  header.tile_rows = support::ceil_div(image.y1 - header.tile_y0, header.tile_height);
  // A thin image can miss the sub-sampled grid altogether and leave an empty output.
  if (output.empty() || header.tile_count() > kMaxTiles) return invalid("SIZ");
  return {};
}

// With 256 components the highest index is 255, which still fits one byte.
size_t component_index_size(const Header& header) { return header.components.size() > 256 ? 2 : 1; }

std::optional<uint16_t> read_component_index(BinaryReader& fields, const Header& header) {
  if (component_index_size(header) == 2) return fields.read<uint16_t>();
  return fields.read<uint8_t>();
}

// Shared by COD and COC, which end in the same fields. Bit 0 of `coding_flags` tells whether
// precinct sizes follow.
Result<CodingStyleComponent> read_component_style(BinaryReader& fields, uint8_t coding_flags,
                                                  std::string_view marker) {
  const auto bytes = fields.read_bytes(5);
  if (!bytes) return invalid(marker);
  const uint8_t levels = (*bytes)[0], width = (*bytes)[1], height = (*bytes)[2];
  const uint8_t flags = (*bytes)[3], filter = (*bytes)[4];
  // High-throughput blocks, and wavelets of the encoder's own.
  if (flags >= 0x40 || filter > 1) return fail(DecodeError::UnsupportedFeature);
  // Width and height are exponents less 2, so a sum of 8 means 2^12 = 4096 samples in a
  // code-block, be it 64 x 64 or 1024 x 4.
  if (levels > kMaxLevels || width + height > 8) return invalid(marker);

  CodingStyleComponent style{
      .levels = levels,
      .reversible = filter == 1,
      .code_blocks = {static_cast<uint8_t>(width + 2), static_cast<uint8_t>(height + 2)},
      .block_style = {.bypass = (flags & 0x01) != 0,
                      .reset_contexts = (flags & 0x02) != 0,
                      .terminate_each_pass = (flags & 0x04) != 0,
                      .vertically_causal = (flags & 0x08) != 0,
                      .segmentation_symbols = (flags & 0x20) != 0}};
  const bool lists_precincts = (coding_flags & 1) != 0;
  // There is one more resolution than there are levels, so the loop includes `levels`.
  for (int resolution = 0; resolution <= levels; ++resolution) {
    // Without a list, 0xFF stands for precincts of 2^15 x 2^15.
    const auto sizes = lists_precincts ? fields.read<uint8_t>() : uint8_t{0xFF};
    if (!sizes) return invalid(marker);
    // The low half is the width: 0x76 means 64 columns by 128 rows.
    const Partition precincts{static_cast<uint8_t>(*sizes & 15), static_cast<uint8_t>(*sizes >> 4)};
    // Above the lowest resolution a precinct is halved into sub-bands.
    if (resolution > 0 && (precincts.log_width == 0 || precincts.log_height == 0)) {
      return invalid(marker);
    }
    style.precincts.push_back(precincts);
  }
  return style;
}

Result<CodingStyleDefault> read_default_style(BinaryReader& fields) {
  if (fields.remaining() < 5) return invalid("COD");
  const uint8_t flags = *fields.read<uint8_t>();
  // Braces keep the reads in order. The order of progression may be out of range until it is
  // checked below.
  CodingStyleDefault style{ProgressionOrder{*fields.read<uint8_t>()}, *fields.read<uint16_t>()};
  const uint8_t transform = *fields.read<uint8_t>();
  // Shifted partitions, and component transforms of the encoder's own.
  if ((flags & 0x18) != 0 || transform > 1) return fail(DecodeError::UnsupportedFeature);
  if (style.order > ProgressionOrder::Cprl || style.layers == 0) return invalid("COD");
  style.component_transform = transform == 1;
  TRY_ASSIGN(style.component, read_component_style(fields, flags, "COD"));
  return style;
}

// Reads steps until the segment ends, since their number is not stated.
Result<Quantization> read_quantization(BinaryReader& fields, std::string_view marker) {
  constexpr int kNone = 0, kDerived = 1, kExpounded = 2;
  // Missing flags count as 0. No steps follow then, so the check at the end refuses the segment.
  const uint8_t flags = fields.read<uint8_t>().value_or(0);
  const int kind = flags & 0x1F;
  Quantization quantization{static_cast<uint8_t>(flags >> 5), kind == kDerived};
  // At most 97 steps are kept: one for LL and three for each of 32 levels.
  while (quantization.steps.size() <= 3 * kMaxLevels) {
    // Without quantization a step is one byte with the exponent in its top five bits. At the end
    // of the fields this falls through to the two-byte read, which fails and ends the loop.
    if (kind == kNone && !fields.at_end()) {
      quantization.steps.push_back({*fields.read<uint8_t>() >> 3, 0});
    } else if (const auto step = fields.read<uint16_t>()) {
      // Five bits of exponent, then eleven of mantissa: 0x4A10 gives 9 and 528.
      quantization.steps.push_back({*step >> 11, *step & 0x7FF});
    } else {
      break;
    }
  }
  // An unknown kind has been read as two-byte steps by now, and is discarded here.
  if (kind > kExpounded || quantization.steps.empty()) return invalid(marker);
  return quantization;
}

Result<> read_progressions(BinaryReader& fields, const Header& header,
                           std::vector<Progression>& progressions) {
  while (!fields.at_end()) {
    // An entry takes 7 bytes, or 9 with wide component indices. Checking this first lets the reads
    // below go unchecked.
    if (fields.remaining() < 5 + 2 * component_index_size(header)) return invalid("POC");
    Progression progression{.first_resolution = *fields.read<uint8_t>(),
                            .first_component = *read_component_index(fields, header),
                            .end_layer = *fields.read<uint16_t>(),
                            .end_resolution = *fields.read<uint8_t>(),
                            .end_component = *read_component_index(fields, header),
                            .order = ProgressionOrder{*fields.read<uint8_t>()}};
    if (progression.order > ProgressionOrder::Cprl) return invalid("POC");
    // An end of 0 stands for 256 in the one-byte form. It is taken as no limit, which comes to the
    // same, as the largest value exceeds any component index.
    if (progression.end_component == 0) progression.end_component = UINT16_MAX;
    progressions.push_back(progression);
  }
  return {};
}

// COC, QCC or RGN.
Result<> read_component_segment(uint16_t marker, BinaryReader& fields, const Header& header,
                                CodingParameters& parameters) {
  const std::string_view name = marker == kCoc ? "COC" : marker == kQcc ? "QCC" : "RGN";
  const auto component = read_component_index(fields, header);
  // An index beyond the components is refused, so the maps hold entries for existing ones alone.
  // Two bytes are all that RGN needs, while the readers for COC and QCC check for more themselves.
  if (!component || *component >= header.components.size() || fields.remaining() < 2) {
    return invalid(name);
  }
  if (marker == kCoc) {
    const uint8_t flags = *fields.read<uint8_t>();
    TRY_ASSIGN(parameters.component_styles[*component], read_component_style(fields, flags, name));
  } else if (marker == kQcc) {
    TRY_ASSIGN(parameters.component_quantizations[*component], read_quantization(fields, name));
  } else {
    const bool is_maximum_shift = fields.read<uint8_t>() == 0;
    if (!is_maximum_shift) return fail(DecodeError::UnsupportedFeature);
    parameters.region_shifts[*component] = *fields.read<uint8_t>();
  }
  return {};
}

// A marker not listed here succeeds without effect, which lets comments and the like pass. PPM and
// PPT also end up here, after read_parameters has collected them.
Result<> apply_segment(uint16_t marker, BinaryReader& fields, const Header& header,
                       CodingParameters& parameters) {
  if (marker == kCod) {
    TRY_ASSIGN(parameters.style, read_default_style(fields));
  } else if (marker == kQcd) {
    TRY_ASSIGN(parameters.quantization, read_quantization(fields, "QCD"));
  } else if (marker == kCoc || marker == kQcc || marker == kRgn) {
    return read_component_segment(marker, fields, header, parameters);
  } else if (marker == kPoc) {
    return read_progressions(fields, header, parameters.progressions);
  } else if (header.declares_extensions && marker >= 0xFF70 && marker <= 0xFF79) {
    // The transforms of ITU-T T.801.
    return fail(DecodeError::UnsupportedFeature);
  }
  return {};
}

// The pointer leads into the map and is null if the component has no entry.
template <typename T>
const T* find(const std::map<uint16_t, T>& values, uint16_t component) {
  const auto found = values.find(component);
  return found == values.end() ? nullptr : &found->second;
}

}  // namespace

IntRect Header::tile_rect(size_t index) const {
  // `index` must be below tile_count(). With 3 columns, tile 7 is in column 1 of row 2; with an
  // origin of (2, 1) and tiles of 33 x 21 it starts at (35, 43). Sums are kept in 64 bits because
  // the far edge of a tile may lie beyond 2^32 before it is clipped to the image.
  const uint64_t x = tile_x0 + index % tile_columns * tile_width;
  const uint64_t y = tile_y0 + index / tile_columns * tile_height;
  return image.clipped(x, y, x + tile_width, y + tile_height);
}

// Falling back to the main header relies on read_header having refused one without COD.
const CodingStyleDefault& Header::style(const CodingParameters& tile) const {
  return tile.style ? *tile.style : *parameters.style;
}

// A tile's default outranks even a component's own entry in the main header, so the order is tile
// COC, tile COD, main COC, main COD. Swapping the middle two would apply the wrong style.
const CodingStyleComponent& Header::style(const CodingParameters& tile, uint16_t component) const {
  if (const auto* own = find(tile.component_styles, component)) return *own;
  if (tile.style) return tile.style->component;
  if (const auto* own = find(parameters.component_styles, component)) return *own;
  return parameters.style->component;
}

// The same precedence, with QCC and QCD.
const Quantization& Header::quantization(const CodingParameters& tile, uint16_t component) const {
  if (const auto* own = find(tile.component_quantizations, component)) return *own;
  if (tile.quantization) return *tile.quantization;
  if (const auto* own = find(parameters.component_quantizations, component)) return *own;
  return *parameters.quantization;
}

// RGN has no default form, so a component that neither header names has a shift of 0.
uint8_t Header::region_shift(const CodingParameters& tile, uint16_t component) const {
  if (const auto* shift = find(tile.region_shifts, component)) return *shift;
  if (const auto* shift = find(parameters.region_shifts, component)) return *shift;
  return 0;
}

Result<> read_parameters(BinaryReader& reader, Marker end, const Header& header,
                         CodingParameters& parameters) {
  // Each starts with its place in the sequence.
  std::vector<Bytes> packed;
  // At the end of the data the peek yields nothing, which differs from `end`, and the read below
  // then reports the truncation.
  while (reader.peek<uint16_t>() != end) {
    const auto marker = reader.read<uint16_t>();
    if (!marker) return fail(DecodeError::TruncatedData);
    // A value below the marker range, or EOC, means that the expected end will not come, so the
    // error names that end.
    if (*marker < 0xFF30 || *marker == kEoc) return missing(end == kSot ? "SOT" : "SOD");
    if (*marker <= 0xFF3F) continue;  // these have no segment
    TRY_ASSIGN(BinaryReader fields, read_segment(reader));
    // PPM counts in the main header and PPT in a tile-part. Empty segments are left out, because
    // the sort reads the first byte of each.
    if (*marker == (end == kSot ? kPpm : kPpt) && !fields.at_end()) packed.push_back(fields.tail());
    TRY(apply_segment(*marker, fields, header, parameters));
  }
  // Segments may come in any order, and their contents continue across the boundaries, so they are
  // joined by index. Equal indices keep the order of the stream.
  std::ranges::stable_sort(packed, {}, [](Bytes segment) { return segment[0]; });
  for (const Bytes segment : packed) {
    // Headers from an earlier call on the same parameters are kept, and these go behind them.
    // Without such segments the value stays unset, which differs from being empty.
    if (!parameters.packed_headers) parameters.packed_headers.emplace();
    support::append(*parameters.packed_headers, segment.subspan(1));
  }
  return {};
}

Result<Header> read_header(BinaryReader& reader, bool strict) {
  if (reader.read<uint16_t>() != kSoc) return missing("SOC");
  if (reader.read<uint16_t>() != kSiz) return missing("SIZ");
  Header header;
  header.strict = strict;
  TRY_ASSIGN(const BinaryReader size_fields, read_segment(reader));
  TRY(read_size(size_fields, header));
  TRY(read_parameters(reader, kSot, header, header.parameters));
  // The lookups dereference both defaults without a check, so no header may leave here without
  // them.
  if (!header.parameters.style) return missing("COD");
  if (!header.parameters.quantization) return missing("QCD");
  return header;
}

}  // namespace tavorine_jpeg2000::j2c
