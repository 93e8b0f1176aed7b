/*
 * Walks the tile-parts behind the main header and gathers, for each tile index, the coding
 * parameters and the spans of packet data, which stay borrowed from the codestream. The calls of
 * read_tile_part share one map and one reader of packed headers, so the parts have to be taken in
 * stream order. levels_to_skip makes the same walk just to learn how few levels a tile may have.
 */
#include "codecs/jpeg2000/j2c/tile_parts.h"

#include <bit>

namespace tavorine_jpeg2000::j2c {
namespace {

using support::BinaryReader;

constexpr size_t kSotSize = 12;

// PPM segments hold the packet headers of each tile-part in turn, after their size.
Bytes next_packed_headers(BinaryReader& packed) {
  // A missing size counts as 0 and a size that is too large is cut to what remains, so the read
  // below cannot run short and its result can be dereferenced.
  const size_t size = packed.read<uint32_t>().value_or(0);
  return *packed.read_bytes(std::min(size, packed.remaining()));
}

Result<> read_tile_part(BinaryReader& reader, const Header& header, BinaryReader& packed,
                        std::map<uint16_t, TileData>& tiles) {
  if (reader.remaining() < kSotSize) return fail(DecodeError::TruncatedData);
  if (reader.peek<uint16_t>() != kSot) return fail(DecodeError(DecodeError::MissingMarker, "SOT"));
  // The number of the part and the count of parts follow. Encoders get both wrong.
  const Bytes rest = reader.tail();
  const auto index = support::load_big_endian<uint16_t>(&rest[4]);
  size_t size = support::load_big_endian<uint32_t>(&rest[6]);
  if (size > rest.size() && header.strict) return fail(DecodeError::TruncatedData);
  if (size == 0 || size > rest.size()) {
    // A size of 0, or one that lenient reading finds too large, means all that is left, less a
    // closing EOC marker: 100 remaining bytes that end in EOC give 98.
    size = rest.size() - (support::load_big_endian<uint16_t>(rest.last(2).data()) == kEoc ? 2 : 0);
  }
  if (index >= header.tile_count() || size < kSotSize) {
    return fail(DecodeError(DecodeError::InvalidMarker, "SOT"));
  }

  // The size counts the SOT segment too. From here `reader` stands at the next tile-part, whatever
  // becomes of this one.
  BinaryReader part(reader.read_bytes(size)->subspan(kSotSize));
  if (part.at_end()) return {};
  // A header that fails halfway must leave nothing behind, so it is tried on its own first.
  BinaryReader trial = part;
  CodingParameters discarded;
  TRY(read_parameters(trial, kSod, header, discarded));

  TileData& tile = tiles[index];
  TRY(read_parameters(part, kSod, header, tile.parameters));
  // The rest still begins with the SOD marker, which is no packet data.
  tile.bodies.push_back(part.tail().subspan(sizeof(kSod)));
  if (header.parameters.packed_headers) {
    if (!tile.parameters.packed_headers) tile.parameters.packed_headers.emplace();
    support::append(*tile.parameters.packed_headers, next_packed_headers(packed));
  }
  return {};
}

// Sub-sampling can leave a tile without samples, and then it need not be coded.
bool lacks_a_tile(const std::map<uint16_t, TileData>& tiles, const Header& header) {
  const auto [dx, dy] = header.common_subsampling;
  const auto count = static_cast<uint16_t>(header.tile_count());
  for (uint16_t index = 0; index < count; ++index) {
    if (!tiles.contains(index) && !header.tile_rect(index).subsampled(dx, dy).empty()) return true;
  }
  return false;
}

// The default style counts only while some component lacks a style of its own. With three
// components, a default of 5 levels and one override of 3 the result is 3; with three overrides
// the default is ignored. Without any style it is UINT8_MAX, which leaves a minimum unchanged.
uint8_t fewest_levels(const CodingParameters& parameters, size_t component_count) {
  uint8_t levels = UINT8_MAX;
  if (parameters.style && parameters.component_styles.size() < component_count) {
    levels = parameters.style->component.levels;
  }
  for (const auto& [component, style] : parameters.component_styles) {
    levels = std::min(levels, style.levels);
  }
  return levels;
}

}  // namespace

Result<std::map<uint16_t, TileData>> read_tile_parts(Bytes codestream, const Header& header) {
  std::map<uint16_t, TileData> tiles;
  BinaryReader packed;
  if (header.parameters.packed_headers) packed = BinaryReader(*header.parameters.packed_headers);
  BinaryReader reader(codestream);
  // At the end of the data the peek yields no value, which differs from kEoc, so a stream without
  // EOC ends through the error path below.
  while (reader.peek<uint16_t>() != kEoc) {
    const auto read = read_tile_part(reader, header, packed, tiles);
    if (read) continue;
    if (header.strict || tiles.empty() || read.error() == DecodeError::UnsupportedFeature) {
      return fail(read.error());
    }
    break;
  }
  if (tiles.empty() || (header.strict && lacks_a_tile(tiles, header))) {
    return fail(DecodeError(DecodeError::MissingMarker, "SOT"));
  }
  return tiles;
}

uint8_t levels_to_skip(Bytes codestream, const Header& header, DecodeSettings::Size target) {
  if (target.width == 0 || target.height == 0) return 0;
  const IntRect full = header.output_rect();
  const uint32_t ratio = std::min(full.width() / target.width, full.height() / target.height);
  if (ratio < 2) return 0;

  const size_t components = header.components.size();
  // The bit width less one is the logarithm rounded down: a ratio of 5 gives 2 levels, a reduction
  // by 4, while 3 levels would fall below the target.
  auto levels =
      std::min<uint8_t>(std::bit_width(ratio) - 1, fewest_levels(header.parameters, components));
  // Should this fail, the limit from the main header stands.
  if (const auto tiles = read_tile_parts(codestream, header)) {
    for (const auto& [index, tile] : *tiles) {
      levels = std::min(levels, fewest_levels(tile.parameters, components));
    }
  }
  return levels;
}

}  // namespace tavorine_jpeg2000::j2c
