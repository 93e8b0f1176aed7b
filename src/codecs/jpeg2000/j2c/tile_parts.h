#pragma once

#include "codecs/jpeg2000/j2c/header.h"
#include "codecs/jpeg2000/settings.h"

namespace tavorine_jpeg2000::j2c {

// All that the codestream holds for one tile.
struct TileData {
  CodingParameters parameters;
  // Of its tile-parts, in the order of the stream. Borrowed.
  std::vector<Bytes> bodies;
};

// The tiles by their index; at least one. `codestream` starts after the main header. Unless the
// header is strict, reading just stops at the first damage.
Result<std::map<uint16_t, TileData>> read_tile_parts(Bytes codestream, const Header& header);

// How many of the finest levels can be left out with a result no smaller than `target`.
uint8_t levels_to_skip(Bytes codestream, const Header& header, DecodeSettings::Size target);

}  // namespace tavorine_jpeg2000::j2c
