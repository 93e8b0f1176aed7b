/*
 * Walks the packets of a tile in the order its progressions give and links the bytes they carry to
 * the code-blocks. A progression becomes a sorted list of precincts, which is then run through
 * layer by layer. A packet's header is decoded first and queues the sizes of the chunks to come;
 * the body is then cut up in that same order. The `next_layer` of a precinct carries over from one
 * progression to the next, so that no packet is read twice.
 */
#include "codecs/jpeg2000/j2c/packets.h"

#include <bit>

#include "codecs/jpeg2000/j2c/coding_passes.h"
#include "codecs/jpeg2000/j2c/tag_tree.h"

namespace tavorine_jpeg2000::j2c {
namespace {

using support::BinaryReader;

constexpr size_t kSopSize = 6;
constexpr uint8_t kMaxLengthBits = 32;

// Table B.4.
int read_pass_count(HeaderBits& bits) {
  if (!bits.bit()) return 1;
  if (!bits.bit()) return 2;
  // A field of all ones leads on to the next, longer one: 11 10 gives 5, 11 11 00100 gives 10, and
  // the longest code ends at 37 + 127 = 164.
  if (const auto count = static_cast<int>(bits.bits(2)); count < 3) return 3 + count;
  if (const auto count = static_cast<int>(bits.bits(5)); count < 31) return 6 + count;
  return 37 + static_cast<int>(bits.bits(7));
}

class PacketReader {
 public:
  // `headers_` refers to a member of this very object, so a copy would go on reading from the
  // original. Without packed headers it is `body_` itself, which is how the data are found where
  // the header ends.
  PacketReader(Tile& tile, Bytes body, const std::optional<ByteVector>& packed_headers)
      : tile_(tile), body_(body), headers_(packed_headers ? packed_ : body_) {
    if (packed_headers) packed_ = BinaryReader(*packed_headers);
  }

  // Reads the packet of the precinct's next layer.
  Result<> read(Precinct& precinct) {
    // Neither marker can be the start of a header or a body, so the flags that announce them are
    // not needed.
    if (body_.peek<uint16_t>() == kSop && !body_.skip(kSopSize)) {
      return fail(DecodeError::TruncatedData);
    }
    announced_.clear();
    HeaderBits bits(headers_);
    // A first bit of 0 marks a packet without data: nothing is queued, yet the layer counts as
    // read.
    if (bits.bit()) TRY(read_header(bits, precinct));
    if (!bits.finish()) return fail(DecodeError::TruncatedData);
    if (headers_.peek<uint16_t>() == kEph) headers_.read<uint16_t>();
    ++precinct.next_layer;
    return read_body(tile_.resolutions[precinct.resolution].is_wanted);
  }

 private:
  struct AnnouncedChunk {
    uint64_t size;
    uint32_t block;
    uint8_t passes;
  };

  Result<> read_header(HeaderBits& bits, Precinct& precinct) {
    // Made at the first packet that has data, so that precincts without any take up no grids. The
    // table may move as it grows, and `grid` is therefore taken afterwards.
    if (precinct.first_grid == kNoIndex) TRY(tile_.add_grids(precinct));
    const Resolution& resolution = tile_.resolutions[precinct.resolution];
    for (size_t band = 0; band < resolution.bands().size(); ++band) {
      const BlockGrid& grid = tile_.grids[precinct.first_grid + band];
      if (grid.cells.empty()) continue;
      // The bits go on as zeros after the data have run out, so it is this budget that bounds the
      // work, not the length of the input.
      TRY(tile_.steps->spend(grid.cells.area()));
      TRY(read_grid(bits, grid, precinct.next_layer, resolution.block_style));
    }
    return {};
  }

  Result<> read_grid(HeaderBits& bits, const BlockGrid& grid, uint32_t layer,
                     const CodeBlockStyle& style) {
    // The nodes stay in the tile between packets, so a later layer goes on where the last one
    // stopped. If the only block of a grid first appears in layer 2, its inclusion costs the bits
    // 0, 0 and 1 in layers 0, 1 and 2.
    TagTree inclusion(grid.cells, &tile_.tag_nodes[grid.inclusion_tree]);
    TagTree zero_planes(grid.cells, &tile_.tag_nodes[grid.zero_planes_tree]);
    uint32_t index = grid.first_block;
    for (uint32_t row = 0; row < grid.cells.height(); ++row) {
      for (uint32_t column = 0; column < grid.cells.width(); ++column, ++index) {
        CodeBlock& block = tile_.blocks[index];
        // Inclusion brings at least one pass, so a count above zero means that the trees are done
        // with and a single bit decides.
        if (block.passes > 0) {
          if (!bits.bit()) continue;
        } else {
          if (!inclusion.read(bits, column, row, layer + 1)) continue;
          // The limit stops the endless zeros after the end of the data, and keeps the number
          // within 8 bits.
          const auto planes = zero_planes.read(bits, column, row, UINT8_MAX);
          if (!planes) return fail(DecodeError::InvalidPacket);
          block.zero_planes = static_cast<uint8_t>(*planes);
        }
        TRY(read_lengths(bits, index, style));
      }
    }
    return {};
  }

  // One for each codeword segment that the new passes of a block reach into.
  Result<> read_lengths(HeaderBits& bits, uint32_t index, const CodeBlockStyle& style) {
    CodeBlock& block = tile_.blocks[index];
    const int end = block.passes + read_pass_count(bits);
    if (end > UINT8_MAX) return fail(DecodeError::InvalidPacket);
    while (bits.bit()) {
      if (++block.length_bits > kMaxLengthBits) return fail(DecodeError::InvalidPacket);
    }
    while (block.passes < end) {
      const auto passes =
          static_cast<uint8_t>(std::min(end, end_of_segment(block.passes, style)) - block.passes);
      // Pays for the queue entry and also for the chunk that `read_body` adds without asking, both
      // doubled for the growth of their vectors.
      TRY(tile_.memory.spend(2 * (sizeof(AnnouncedChunk) + sizeof(Chunk))));
      // With `length_bits` at 3, the length for 5 passes has 3 + 2 = 5 bits.
      announced_.push_back(
          {bits.bits(block.length_bits + std::bit_width(passes) - 1), index, passes});
      block.passes += passes;
    }
    return {};
  }

  Result<> read_body(bool is_wanted) {
    for (const AnnouncedChunk& announced : announced_) {
      const auto data = body_.read_bytes(announced.size);
      if (!data) return fail(DecodeError::TruncatedData);
      // The bytes had to be taken all the same, since the next chunk lies behind them.
      if (!is_wanted) continue;
      CodeBlock& block = tile_.blocks[announced.block];
      const auto index = static_cast<uint32_t>(tile_.chunks.size());
      tile_.chunks.push_back({*data, kNoIndex, announced.passes});
      if (block.first_chunk == kNoIndex) {
        block.first_chunk = index;
      } else {
        tile_.chunks[block.last_chunk].next = index;
      }
      block.last_chunk = index;
    }
    return {};
  }

  Tile& tile_;
  BinaryReader body_;
  BinaryReader packed_;
  BinaryReader& headers_;  // one of the two
  std::vector<AnnouncedChunk> announced_;
};

std::array<uint32_t, 4> sort_key(const Precinct& p, ProgressionOrder order) {
  // The layer is missing from the keys because `read_progression` loops over it. This is why the
  // first two orders can share one.
  switch (order) {
    case ProgressionOrder::Lrcp:
    case ProgressionOrder::Rlcp: return {p.level, p.component, p.y, p.x};
    case ProgressionOrder::Rpcl: return {p.level, p.y, p.x, p.component};
    case ProgressionOrder::Pcrl: return {p.y, p.x, p.component, p.level};
    case ProgressionOrder::Cprl: break;
  }
  return {p.component, p.y, p.x, p.level};
}

// Whether two precincts lie inside the same loop over the layers.
bool alternate_by_layer(const Precinct& a, const Precinct& b, ProgressionOrder order) {
  // The other orders run through the layers innermost, so there each precinct forms a group of its
  // own.
  return order == ProgressionOrder::Lrcp || (order == ProgressionOrder::Rlcp && a.level == b.level);
}

// The precincts for which a progression still has packets, in its order.
std::vector<Precinct*> select_precincts(Tile& tile, const Progression& progression) {
  std::vector<Precinct*> selected;
  for (Precinct& p : tile.precincts) {
    if (p.level >= progression.first_resolution && p.level < progression.end_resolution &&
        p.component >= progression.first_component && p.component < progression.end_component &&
        p.next_layer < progression.end_layer) {
      selected.push_back(&p);
    }
  }
  std::ranges::sort(selected, {}, [&](Precinct* p) { return sort_key(*p, progression.order); });
  return selected;
}

Result<> read_progression(Tile& tile, const Progression& progression, PacketReader& reader) {
  TRY(tile.steps->spend(tile.precincts.size() + 1));
  const std::vector<Precinct*> precincts = select_precincts(tile, progression);
  for (auto first = precincts.begin(); first != precincts.end();) {
    const auto end = std::find_if_not(first + 1, precincts.end(), [&](const Precinct* next) {
      return alternate_by_layer(**first, *next, progression.order);
    });
    // A precinct that an earlier progression took further is passed over until the loop reaches
    // its next layer.
    for (uint32_t layer = 0; layer < progression.end_layer; ++layer) {
      TRY(tile.steps->spend(end - first));
      for (Precinct* precinct : std::span(first, end)) {
        // An earlier progression may have had this packet.
        if (precinct->next_layer == layer) TRY(reader.read(*precinct));
      }
    }
    first = end;
  }
  return {};
}

}  // namespace

Result<> read_packets(Tile& tile, const Header& header, const CodingParameters& parameters,
                      Bytes body) {
  const CodingStyleDefault& style = header.style(parameters);
  const Progression whole{.end_layer = style.layers, .order = style.order};
  std::span<const Progression> progressions = parameters.progressions;
  if (progressions.empty()) progressions = header.parameters.progressions;
  if (progressions.empty()) progressions = {&whole, 1};

  // One reader serves all the progressions, as each goes on in the data where the last one
  // stopped.
  PacketReader reader(tile, body, parameters.packed_headers);
  for (Progression progression : progressions) {
    // Bounds the loop over the layers, whatever end the progression states.
    progression.end_layer = std::min(progression.end_layer, style.layers);
    TRY(read_progression(tile, progression, reader));
  }
  return {};
}

}  // namespace tavorine_jpeg2000::j2c
