// Tier 2: the order of packets and their headers (ITU-T T.800, B.9 to B.12).
#pragma once

#include "codecs/jpeg2000/j2c/tile.h"

namespace tavorine_jpeg2000::j2c {

// Hands the data of a tile's packets to its code-blocks, as chunks that borrow from `body`. After a
// failure the tile holds what came before it.
Result<> read_packets(Tile& tile, const Header& header, const CodingParameters& parameters,
                      Bytes body);

}  // namespace tavorine_jpeg2000::j2c
