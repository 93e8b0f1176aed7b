// The marker segments of a codestream (ITU-T T.800, Annex A).
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "base/support/binary_reader.h"
#include "codecs/jpeg2000/error.h"
#include "codecs/jpeg2000/j2c/int_rect.h"

namespace tavorine_jpeg2000::j2c {

enum Marker : uint16_t {
  kSoc = 0xFF4F,
  kSiz = 0xFF51,
  kCod = 0xFF52,
  kCoc = 0xFF53,
  kQcd = 0xFF5C,
  kQcc = 0xFF5D,
  kRgn = 0xFF5E,
  kPoc = 0xFF5F,
  kPpm = 0xFF60,
  kPpt = 0xFF61,
  kSot = 0xFF90,
  kSop = 0xFF91,
  kEph = 0xFF92,
  kSod = 0xFF93,
  kEoc = 0xFFD9,
};

// Predictable termination is not here: it asks nothing of a decoder.
struct CodeBlockStyle {
  bool bypass = false;
  bool reset_contexts = false;
  bool terminate_each_pass = false;
  bool vertically_causal = false;
  bool segmentation_symbols = false;
};

struct CodingStyleComponent {
  uint8_t levels = 0;
  bool reversible = false;
  Partition code_blocks;
  CodeBlockStyle block_style;
  // For each resolution, the lowest first.
  std::vector<Partition> precincts;
};

enum class ProgressionOrder : uint8_t { Lrcp, Rlcp, Rpcl, Pcrl, Cprl };

struct CodingStyleDefault {
  ProgressionOrder order = ProgressionOrder::Lrcp;
  uint16_t layers = 1;
  bool component_transform = false;
  CodingStyleComponent component;
};

struct Quantization {
  struct Step {
    int exponent = 0;
    int mantissa = 0;
  };

  uint8_t guard_bits = 0;
  // Only the first step is given, and the others follow from it.
  bool is_derived = false;
  // For LL, then for HL, LH and HH of each level from the coarsest on.
  std::vector<Step> steps;
};

// The packets that come in one order. The ends are exclusive.
struct Progression {
  uint8_t first_resolution = 0;
  uint16_t first_component = 0;
  uint16_t end_layer = 0;
  uint8_t end_resolution = UINT8_MAX;
  uint16_t end_component = UINT16_MAX;
  ProgressionOrder order = ProgressionOrder::Lrcp;
};

// What the main header says, or the headers of one tile.
struct CodingParameters {
  std::optional<CodingStyleDefault> style;
  std::optional<Quantization> quantization;
  std::map<uint16_t, CodingStyleComponent> component_styles;
  std::map<uint16_t, Quantization> component_quantizations;
  std::map<uint16_t, uint8_t> region_shifts;
  std::vector<Progression> progressions;
  // The packet headers of PPM or PPT segments, joined.
  std::optional<ByteVector> packed_headers;
};

struct Subsampling {
  friend bool operator==(const Subsampling&, const Subsampling&) = default;

  uint8_t x = 1;
  uint8_t y = 1;
};

struct ComponentInfo {
  uint8_t precision = 8;  // 1 to 31
  Subsampling subsampling;
};

// The main header.
struct Header {
  // Where the output lies, on the grid of the common sub-sampling without the skipped levels.
  IntRect output_rect() const { return output_rect(image); }
  IntRect output_rect(const IntRect& part) const {
    return part.subsampled(common_subsampling.x, common_subsampling.y).reduced(skipped_levels);
  }
  size_t tile_count() const { return size_t{tile_columns} * tile_rows; }
  IntRect tile_rect(size_t index) const;

  // What holds in a tile whose own headers say `tile`.
  const CodingStyleDefault& style(const CodingParameters& tile) const;
  const CodingStyleComponent& style(const CodingParameters& tile, uint16_t component) const;
  const Quantization& quantization(const CodingParameters& tile, uint16_t component) const;
  uint8_t region_shift(const CodingParameters& tile, uint16_t component) const;

  IntRect image;
  uint32_t tile_x0 = 0, tile_y0 = 0;
  uint32_t tile_width = 0, tile_height = 0;
  uint32_t tile_columns = 0, tile_rows = 0;
  std::vector<ComponentInfo> components;
  // The factors that all components share, or else 1.
  Subsampling common_subsampling;
  bool declares_extensions = false;
  // Always has a default style and quantization.
  CodingParameters parameters;
  // The finest decomposition levels, which are not reconstructed.
  uint8_t skipped_levels = 0;
  bool strict = false;
};

// Reads from SOC up to the first tile-part.
Result<Header> read_header(support::BinaryReader& reader, bool strict);

// Adds marker segments to `parameters`, up to the marker `end`, which is left unread.
Result<> read_parameters(support::BinaryReader& reader, Marker end, const Header& header,
                         CodingParameters& parameters);

}  // namespace tavorine_jpeg2000::j2c
