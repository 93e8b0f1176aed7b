#include "codecs/jpeg2000/j2c/decode.h"

#include "base/support/huge_pages.h"
#include "base/support/work.h"
#include "codecs/jpeg2000/j2c/block_decoder.h"
#include "codecs/jpeg2000/j2c/idwt.h"
#include "codecs/jpeg2000/j2c/packets.h"
#include "codecs/jpeg2000/j2c/tile_parts.h"
#include "codecs/jpeg2000/kernels.h"

namespace tavorine_jpeg2000::j2c {
namespace {

// Work that grows with the size of the data, up to a ceiling: data can be padded, and the padding
// compressed by another filter.
struct Allowance {
  Budget for_data(size_t size) const {
    return Budget(std::min(base + per_byte * size, ceiling), work_per_unit);
  }

  uint64_t base, per_byte, ceiling, work_per_unit;
};

// For the loops that consume no data. Real files stay far below it, so it is much smaller than what
// blocks may take.
constexpr Allowance kSteps{uint64_t{1} << 26, 256, uint64_t{1} << 30, 2};
// In the units of BlockDecoder::work. A lossless photograph takes about 16 for each byte.
constexpr Allowance kBlockWork{uint64_t{1} << 30, 64, uint64_t{1} << 31, 8};
constexpr uint64_t kStepsPerPlane = 32;
constexpr uint64_t kWorkPerSample = 15;

// The sub-bands, the samples, and the quarter of them that the level before has.
constexpr size_t kBytesPerTileSample = 2 * sizeof(float) + 1;

// Where the samples of one tile-component go. A sub-sampled one covers several of the plane.
struct Placement {
  size_t repeat_x = 1, repeat_y = 1;
  IntRect area;  // on the grid of the plane
};

// Calls `visit(block, rect)` for the code-blocks of a band that have data, until it fails.
template <typename Visit>
Result<> for_each_coded_block(const Tile& tile, const Resolution& resolution, size_t band_index,
                              Visit visit) {
  const IntRect& band_rect = resolution.bands()[band_index].rect;
  for (uint32_t i = resolution.first_precinct; i < resolution.end_precinct; ++i) {
    if (tile.precincts[i].first_grid == kNoIndex) continue;
    const BlockGrid& grid = tile.grids[tile.precincts[i].first_grid + band_index];
    const CodeBlock* block = tile.blocks.data() + grid.first_block;
    for (uint32_t row = grid.cells.y0; row < grid.cells.y1; ++row) {
      for (uint32_t column = grid.cells.x0; column < grid.cells.x1; ++column, ++block) {
        if (block->first_chunk == kNoIndex) continue;
        TRY(visit(*block, resolution.code_blocks.cell(band_rect, column, row)));
      }
    }
  }
  return {};
}

Result<> pay_for_blocks(const Tile& tile, Budget& work) {
  for (const Resolution& resolution : tile.resolutions) {
    for (size_t band = 0; band < resolution.bands().size(); ++band) {
      TRY(for_each_coded_block(tile, resolution, band,
                               [&](const CodeBlock& block, const IntRect& rect) {
                                 return work.spend(BlockDecoder::work(block, rect));
                               }));
    }
  }
  return {};
}

class TileDecoder {
 public:
  TileDecoder(const Header& header, size_t data_size, size_t memory, size_t sink_planes)
      : header_(header),
        memory_(memory),
        sink_planes_(sink_planes),
        steps_(kSteps.for_data(data_size)),
        block_work_(kBlockWork.for_data(data_size)),
        planes_(header.components.size()) {}

  // Starts on planes that cover `area` of the output.
  Result<> begin_area(const IntRect& area) {
    area_ = area;
    tile_memory_ = Budget(memory_);
    largest_plane_ = std::max(largest_plane_, area.area());
    TRY(tile_memory_.spend(largest_plane_, (planes_.size() + sink_planes_) * sizeof(float)));
    for (size_t i = 0; i < planes_.size(); ++i) {
      planes_[i].bit_depth = header_.components[i].precision;
    }
    support::spend_work(kWorkPerSample * area.area() * (planes_.size() + sink_planes_));
    return steps_.spend(sink_planes_, kStepsPerPlane);
  }

  Result<> decode(const IntRect& rect, const TileData& data) {
    Budget memory = tile_memory_;
    largest_tile_ = std::max(largest_tile_, header_.output_rect(rect).area());
    TRY(memory.spend(largest_tile_, kBytesPerTileSample));
    TRY_ASSIGN(Tile tile, Tile::create(header_, data.parameters, rect, memory, steps_));
    const auto packets = read_packets(tile, header_, data.parameters, join(data.bodies));
    if (!packets && (header_.strict || packets.error() == DecodeError::ImageTooLarge)) {
      return packets;
    }
    TRY(pay_for_blocks(tile, block_work_));

    covered_.clear();
    for (size_t i = 0; i < tile.components.size(); ++i) {
      TRY(decode_bands(tile, tile.components[i]));
      idwt::apply(storage_, tile.components[i].style->reversible, samples_);
      const Placement placement = place(samples_.rect, header_.components[i].subsampling);
      store(placement, planes_[i].samples);
      covered_.push_back(placement.area);
    }
    return finish_samples(header_.style(data.parameters).component_transform,
                          tile.components[0].style->reversible);
  }

  std::span<ComponentData> planes() { return planes_; }

 private:
  Bytes join(std::span<const Bytes> bodies) {
    if (bodies.size() == 1) return bodies[0];
    joined_.clear();
    for (const Bytes body : bodies) support::append(joined_, body);
    return joined_;
  }

  // Fills the storage with the wanted resolutions of a component.
  Result<> decode_bands(const Tile& tile, const TileComponent& component) {
    const auto resolutions = std::span(tile.resolutions)
                                 .subspan(component.first_resolution,
                                          component.style->levels + 1 - header_.skipped_levels);
    storage_.band_coefficients.clear();
    support::resize_large(storage_.band_coefficients, resolutions.back().rect.area());
    storage_.decompositions.clear();
    float* unused = storage_.band_coefficients.data();
    for (const Resolution& resolution : resolutions) {
      std::array<SubBand, 3> bands;
      for (size_t i = 0; i < resolution.bands().size(); ++i) {
        bands[i] = {resolution.bands()[i].rect, unused};
        unused += bands[i].rect.area();
        TRY(decode_band(tile, component, resolution, i, bands[i].coefficients));
      }
      if (resolution.level == 0) {
        storage_.ll = bands[0];
      } else {
        storage_.decompositions.push_back({resolution.rect, bands[0], bands[1], bands[2]});
      }
    }
    return {};
  }

  Result<> decode_band(const Tile& tile, const TileComponent& component,
                       const Resolution& resolution, size_t band_index, float* coefficients) {
    const Band& band = resolution.bands()[band_index];
    const size_t stride = band.rect.width();
    const auto decode_block = [&](const CodeBlock& block, const IntRect& rect) -> Result<> {
      const bool is_sound = blocks_.decode(block, tile.chunks, rect, band, component);
      if (!is_sound && header_.strict) return fail(DecodeError::InvalidCodeBlock);
      float* corner = coefficients + (rect.y0 - band.rect.y0) * stride + (rect.x0 - band.rect.x0);
      kernels::dequantize(blocks_.values(), rect.width(), component.style->reversible, band.step,
                          corner, stride);
      return {};
    };
    return for_each_coded_block(tile, resolution, band_index, decode_block);
  }

  Placement place(const IntRect& samples, Subsampling subsampling) const {
    if (samples.empty()) return {};
    const size_t dx = subsampling.x / header_.common_subsampling.x;
    const size_t dy = subsampling.y / header_.common_subsampling.y;
    // The first samples of the image also cover what lies before them.
    const IntRect whole = area_.subsampled(dx, dy);
    return {dx, dy,
            area_.clipped(samples.x0 == whole.x0 ? 0 : samples.x0 * dx,
                          samples.y0 == whole.y0 ? 0 : samples.y0 * dy, samples.x1 * dx,
                          samples.y1 * dy)};
  }

  std::span<float> plane_row(std::vector<float>& plane, const IntRect& area, uint32_t y) const {
    const size_t row_start = size_t{y - area_.y0} * area_.width();
    return std::span(plane).subspan(row_start + (area.x0 - area_.x0), area.width());
  }

  // Moves the result of the wavelet transform into its plane.
  void store(const Placement& placement, std::vector<float>& plane) {
    const auto& [repeat_x, repeat_y, area] = placement;
    const IntRect& rect = samples_.rect;
    if (rect == area_ && repeat_x == 1 && repeat_y == 1) {
      return plane.swap(samples_.coefficients);
    }
    support::resize_large(plane, area_.area());
    for (uint32_t y = area.y0; y < area.y1; ++y) {
      const size_t source_y = std::max<size_t>(y / repeat_y, rect.y0) - rect.y0;
      const float* source = &samples_.coefficients[source_y * rect.width()];
      const std::span<float> row = plane_row(plane, area, y);
      if (repeat_x == 1) {
        std::copy_n(source, row.size(), row.data());
        continue;
      }
      for (size_t x = area.x0, column = rect.x0; x < area.x1; ++column) {
        const size_t end = std::min<size_t>((column + 1) * repeat_x, area.x1);
        for (; x < end; ++x) row[x - area.x0] = source[column - rect.x0];
      }
    }
  }

  // Annex G. Both steps work sample by sample, so they can follow the expansion into the planes.
  Result<> finish_samples(bool component_transform, bool reversible) {
    if (component_transform && covered_.size() >= 3 && covered_[0] == covered_[1] &&
        covered_[0] == covered_[2]) {
      const IntRect& area = covered_[0];
      for (uint32_t y = area.y0; y < area.y1; ++y) {
        kernels::ThreeRows rows;
        for (size_t i = 0; i < 3; ++i) rows[i] = plane_row(planes_[i].samples, area, y).data();
        (reversible ? kernels::inverse_rct : kernels::inverse_ict)(rows, area.width());
      }
    } else if (component_transform && header_.strict) {
      return fail(DecodeError(DecodeError::InvalidMarker, "COD"));
    }
    for (size_t i = 0; i < planes_.size(); ++i) {
      for (uint32_t y = covered_[i].y0; y < covered_[i].y1; ++y) {
        kernels::scale_and_offset(plane_row(planes_[i].samples, covered_[i], y), 1,
                                  planes_[i].mid_value());
      }
    }
    return {};
  }

  const Header& header_;
  const size_t memory_;
  const size_t sink_planes_;
  Budget steps_;
  Budget block_work_;
  // In samples. Buffers keep their capacity, so a small tile pays for the largest before it.
  size_t largest_plane_ = 0, largest_tile_ = 0;
  Budget tile_memory_{0};  // what the planes leave; each tile starts with all of it
  IntRect area_;
  std::vector<ComponentData> planes_;

  // Reused from tile to tile.
  ByteVector joined_;
  BlockDecoder blocks_;
  DecompositionStorage storage_;
  IdwtOutput samples_;
  std::vector<IntRect> covered_;
};

}  // namespace

Result<> decode(Bytes codestream, const Header& header, size_t memory, size_t sink_planes,
                AreaSink sink) {
  TRY_ASSIGN(const auto tiles, read_tile_parts(codestream, header));
  TileDecoder decoder(header, codestream.size(), memory, sink_planes);
  const auto is_repeated = [&](const ComponentInfo& component) {
    return component.subsampling != header.common_subsampling;
  };
  if (std::ranges::any_of(header.components, is_repeated)) {
    // A repeated sample can reach into the next tile.
    TRY(decoder.begin_area(header.output_rect()));
    for (const auto& [index, data] : tiles) TRY(decoder.decode(header.tile_rect(index), data));
    return sink(header.output_rect(), decoder.planes());
  }
  for (const auto& [index, data] : tiles) {
    const IntRect rect = header.tile_rect(index), area = header.output_rect(rect);
    if (area.empty()) continue;
    TRY(decoder.begin_area(area));
    TRY(decoder.decode(rect, data));
    TRY(sink(area, decoder.planes()));
  }
  return {};
}

}  // namespace tavorine_jpeg2000::j2c
