/*
 * Turns rows of samples of 1 to 16 bits into planes of bits, grays or RGB, and into planes of
 * opacity. /Decode is folded into tables with an entry for each sample value, so that the loops
 * over pixels do little more than look up. One-component images go through a palette and may stay
 * packed; others are widened to bytes and converted by the colour space. The functions expect data
 * of stride() * height bytes. remove_matte rewrites its samples, space and intervals together, so
 * that to_color_plane can carry on from them.
 */
#include "draw/pdf-interpret/x_object/samples.h"

#include <algorithm>
#include <cstring>

#include "base/raster/image/resampler.h"
#include "base/support/bits.h"
#include "base/support/huge_pages.h"

namespace pdf_interpret {
namespace {

using support::Bytes;
using support::ByteVector;
using Format = ImagePlane::Format;

Bytes row_of(const Samples& samples, size_t y) {
  return Bytes(samples.data).subspan(y * samples.stride(), samples.stride());
}

// Calls `emit(index, sample)` for the first `count` samples of a row.
template <unsigned Bits, typename Emit>
void for_each_packed(const uint8_t* row, size_t count, Emit emit) {
  // Samples start at the highest bits: at 2 bits, 1b gives 0, 1, 2 and 3.
  constexpr unsigned kPerByte = 8 / Bits;
  const auto field = [](unsigned byte, size_t k) {
    return (byte >> (8 - Bits * (k + 1))) & ((1U << Bits) - 1);
  };
  size_t i = 0;
  for (; i + kPerByte <= count; i += kPerByte) {
    const unsigned byte = *row++;
#pragma GCC unroll 8
    for (size_t k = 0; k < kPerByte; ++k) emit(i + k, field(byte, k));
  }
  // For a count that fills whole bytes this does not run at all, so the byte after the row is not
  // read.
  for (size_t k = 0; i + k < count; ++k) emit(i + k, field(*row, k));
}

template <typename Emit>
void for_each_sample(const Samples& samples, size_t y, Emit emit) {
  const Bytes row = row_of(samples, y);
  const size_t count = size_t{samples.width} * samples.components;
  switch (const unsigned bits = samples.bits) {
    case 1: return for_each_packed<1>(row.data(), count, emit);
    case 2: return for_each_packed<2>(row.data(), count, emit);
    case 4: return for_each_packed<4>(row.data(), count, emit);
    case 8: return for_each_packed<8>(row.data(), count, emit);
    case 16:
      for (size_t i = 0; i < count; ++i) emit(i, support::load_big_endian<uint16_t>(&row[2 * i]));
      return;
    default:
      // Depths such as 12 cross byte borders. The reader starts anew for each row because rows
      // begin at a whole byte, and a sample past the end counts as 0.
      support::BitReader reader(row);
      for (size_t i = 0; i < count; ++i) emit(i, reader.read(bits).value_or(0));
  }
}

void unpack_row(const Samples& samples, size_t y, uint16_t* out) {
  for_each_sample(samples, y, [out](size_t i, unsigned sample) { out[i] = sample; });
}

// What each sample value becomes when it is decoded and then stored as a byte spanning `range`.
ByteVector byte_table(const Samples& samples, Interval decode, Interval range = {}) {
  ByteVector table(samples.max_value() + 1);
  const auto max = static_cast<float>(samples.max_value());
  // Expresses the decoded value as a position within `range`. At 4 bits under [1 0], 5 gives 1 -
  // 5/15 and is stored as aa. For an index, [0 15] within [0 255] makes a step of 1/255, so 5
  // stays 5.
  const float offset = (decode.min - range.min) / (range.max - range.min);
  const float step = (decode.max - decode.min) / (range.max - range.min) / max;
  for (size_t i = 0; i < table.size(); ++i) {
    table[i] = quantize(offset + step * static_cast<float>(i));
  }
  return table;
}

// One for each component, for bytes under `default_decode_arr(8)`.
std::vector<ByteVector> byte_tables(const Samples& samples, const ColorSpace& space,
                                    const Intervals& decode) {
  const Intervals ranges = space.default_decode_arr(8);
  std::vector<ByteVector> tables;
  for (size_t c = 0; c < ranges.size(); ++c) {
    tables.push_back(byte_table(samples, decode[c], ranges[c]));
  }
  return tables;
}

bool is_identity(Bytes table) {
  for (size_t i = 0; i < table.size(); ++i) {
    if (table[i] != i) return false;
  }
  // A table for fewer bits may map each value to itself, but the samples still have to be widened
  // to bytes.
  return table.size() == 256;
}

// Maps the first components of each pixel to bytes, each through its table.
Samples to_bytes(Samples samples, std::span<const ByteVector> tables) {
  const size_t kept = tables.size();
  const size_t stored = samples.components;
  if (kept == stored && std::ranges::all_of(tables, is_identity)) return samples;

  const size_t width = samples.width;
  const size_t size = width * kept * samples.height;
  // A row is unpacked before its result is written, which reaches no further than the row did.
  const bool in_place = width * kept <= samples.stride();
  ByteVector grown = support::zeroed_bytes(in_place ? 0 : size);
  uint8_t* out = in_place ? samples.data.data() : grown.data();
  std::vector<uint16_t> row(width * stored);
  for (size_t y = 0; y < samples.height; ++y, out += width * kept) {
    unpack_row(samples, y, row.data());
    for (size_t c = 0; c < kept; ++c) {
      const uint8_t* table = tables[c].data();
      const uint16_t* in = row.data() + c;
      for (size_t x = 0; x < width; ++x) out[x * kept + c] = table[in[x * stored]];
    }
  }
  if (!in_place) samples.data = std::move(grown);
  samples.data.resize(size);
  samples.components = static_cast<uint8_t>(kept);
  samples.bits = 8;
  return samples;
}

// Whether there are bytes other than 0 and 255.
bool has_shades(Bytes levels) {
  constexpr size_t kChunk = 4096;
  for (; !levels.empty(); levels = levels.subspan(std::min(kChunk, levels.size()))) {
    // Without an early exit, so that it becomes vector instructions.
    uint8_t found = 0;
    // In a byte, 255 + 1 wraps to 0 and 0 + 1 is 1, whereas any other level gives 2 or more and
    // sets a higher bit.
    for (const uint8_t level : levels.first(std::min(kChunk, levels.size()))) found |= level + 1;
    if (found > 1) return true;
  }
  return false;
}

// Reads only the size from `samples`, so callers can pass its own data as the last argument.
ImagePlane make_plane(const Samples& samples, Format format, ByteVector&& data) {
  return {
      .data = std::move(data), .format = format, .width = samples.width, .height = samples.height};
}

ImagePlane gray_plane(Samples samples, ByteVector table) {
  samples = to_bytes(std::move(samples), {&table, 1});
  return make_plane(samples, Format::Gray8, std::move(samples.data));
}

// For one component of at most eight bits. `palette` has the RGB of each value.
ImagePlane palette_plane(Samples samples, Bytes palette) {
  if (samples.bits == 1) {
    ImagePlane plane = make_plane(samples, Format::Bit1, std::move(samples.data));
    std::ranges::copy(palette.first(3), plane.bit_colors[0].begin());
    std::ranges::copy(palette.last(3), plane.bit_colors[1].begin());
    return plane;
  }

  ByteVector grays;
  for (size_t i = 0; i < palette.size(); i += 3) {
    if (palette[i] == palette[i + 1] && palette[i] == palette[i + 2]) grays.push_back(palette[i]);
  }
  if (3 * grays.size() == palette.size()) return gray_plane(std::move(samples), std::move(grays));

  const size_t row_size = 3 * size_t{samples.width};
  ByteVector rgb;
  support::reserve_large(rgb, row_size * samples.height);
  for (size_t y = 0; y < samples.height; ++y) {
    rgb.resize((y + 1) * row_size);
    for_each_sample(samples, y,
                    [out = &rgb[y * row_size], colors = palette.data()](size_t x, unsigned sample) {
                      std::memcpy(out + 3 * x, colors + 3 * sample, 3);
                    });
  }
  return make_plane(samples, Format::Rgb8, std::move(rgb));
}

// For bytes of three or more components, whose pixels need no more room than they.
ImagePlane convert_in_place(Samples samples, const ColorSpace& space) {
  if (space.kind() != ColorSpace::Kind::DeviceRgb) {
    ByteVector row(3 * size_t{samples.width});
    for (size_t y = 0; y < samples.height; ++y) {
      space.convert_u8(row_of(samples, y), row);
      // The row goes through a buffer because its result overlaps the source. For CMYK at a width
      // of 2, row 1 is read from byte 8 and written from byte 6, so later rows are still intact.
      std::ranges::copy(row, &samples.data[y * row.size()]);
    }
    samples.data.resize(row.size() * samples.height);
  }
  return make_plane(samples, Format::Rgb8, std::move(samples.data));
}

ImagePlane convert(const Samples& samples, const ColorSpace& space) {
  ByteVector rgb = support::zeroed_bytes(3 * size_t{samples.width} * samples.height);
  space.convert_u8(samples.data, rgb);
  return make_plane(samples, Format::Rgb8, std::move(rgb));
}

}  // namespace

ImagePlane to_color_plane(Samples samples, const ColorSpace& space, const Intervals& decode,
                          const std::optional<ActiveTransferFunction>& transfer_function) {
  std::vector<ByteVector> tables = byte_tables(samples, space, decode);
  if (tables.size() == 1) {
    // Decoding, colour conversion and the transfer function all fold into one palette.
    if (samples.bits > 8 || samples.components > 1) {
      samples = to_bytes(std::move(samples), tables);
      tables[0] = byte_table(samples, {});
    }
    // Colour conversion runs once for each sample value, not for each pixel: two colours at 1 bit,
    // 256 at 8.
    ByteVector palette(3 * tables[0].size());
    space.convert_u8(tables[0], palette);
    if (transfer_function) transfer_function->apply(palette);
    return palette_plane(std::move(samples), palette);
  }

  samples = to_bytes(std::move(samples), tables);
  ImagePlane plane = samples.components >= 3 ? convert_in_place(std::move(samples), space)
                                             : convert(samples, space);
  if (transfer_function) transfer_function->apply(plane.data);
  return plane;
}

// Leaves bytes under the default intervals, so that /Decode is not applied a second time
// afterwards. `matte` must have a value for each component.
void remove_matte(Samples& samples, ColorSpace& space, Intervals& decode,
                  std::span<const float> matte, const ImagePlane& alpha) {
  const auto tables = byte_tables(samples, space, decode);
  samples = to_bytes(std::move(samples), tables);
  decode = space.default_decode_arr(8);
  ByteVector color;
  for (size_t c = 0; c < decode.size(); ++c) {
    color.push_back(quantize((matte[c] - decode[c].min) / (decode[c].max - decode[c].min)));
  }
  // Indices cannot be blended, so matte and pixels are looked up first. The space is replaced only
  // after both conversions, which need the palette.
  if (space.kind() == ColorSpace::Kind::Indexed) {
    color = convert({.data = std::move(color), .width = 1, .height = 1}, space).data;
    samples.data = convert(samples, space).data;
    samples.components = 3;
    space = ColorSpace::device_rgb();
    decode = space.default_decode_arr(8);
  }

  const raster::Plane shape = alpha.borrow();
  const auto width = static_cast<int>(samples.width);
  const auto height = static_cast<int>(samples.height);
  // The mask may have another size. It is scaled to that of the image, so that there is one
  // opacity for each pixel.
  const auto opacities = raster::resample(
      {.color = shape, .low = raster::kTransparent, .high = raster::kBlack},
      geometry::Affine::scale(1.0 * width / shape.width, 1.0 * height / shape.height),
      {0, 0, width, height});
  std::vector<raster::Pixel> row(samples.width);
  uint8_t* sample = samples.data.data();
  for (int y = 0; y < height; ++y) {
    opacities->shade(0, y, row);
    for (const raster::Pixel pixel : row) {
      const uint8_t opacity = raster::alpha_of(pixel);
      // No matte shows through what is opaque, and what is hidden may have any colour.
      if (opacity == 0 || opacity == 255) {
        sample += color.size();
        continue;
      }
      const float stretch = 255.0F / opacity;
      for (const float origin : color) {
        // Undoes sample = origin + (color - origin) * opacity. With an origin of 0 and an opacity
        // of 51, 10 becomes 50; 255 would become 1275, hence the clamp.
        const float value = origin + (*sample - origin) * stretch;
        *sample++ = static_cast<uint8_t>(std::clamp(value, 0.0F, 255.0F) + 0.5F);
      }
    }
  }
}

ImagePlane to_alpha_plane(Samples samples, Interval decode) {
  ByteVector table = byte_table(samples, decode);
  // Judged by the table, after rounding: [0 1] and [1 0] keep the bits, while [0 0.5] gives a
  // middle level and goes to gray.
  const bool is_on_off = samples.bits == 1 && samples.components == 1 &&
                         std::min(table[0], table[1]) == 0 && std::max(table[0], table[1]) == 255;
  if (!is_on_off) {
    ImagePlane plane = gray_plane(std::move(samples), std::move(table));
    plane.is_smooth = has_shades(plane.data);
    return plane;
  }
  // In the plane a set bit is opaque, so the bits are flipped where 0 decodes to full opacity.
  // This turns the padding over as well.
  if (table[0] != 0) {
    for (uint8_t& byte : samples.data) byte = ~byte;
  }
  return make_plane(samples, Format::Bit1, std::move(samples.data));
}

ImagePlane color_key_plane(const Samples& samples, std::span<const uint16_t> ranges) {
  ImagePlane plane = make_plane(samples, Format::Bit1, {});
  plane.data.resize(plane.stride() * plane.height);
  // Keys cover as many components as there are full pairs. Without a pair, every pixel would come
  // out transparent, so `ranges` must not be empty.
  const size_t keyed = std::min<size_t>(samples.components, ranges.size() / 2);
  std::vector<uint16_t> row(size_t{samples.width} * samples.components);
  for (size_t y = 0; y < samples.height; ++y) {
    unpack_row(samples, y, row.data());
    uint8_t* out = &plane.data[y * plane.stride()];
    const uint16_t* pixel = row.data();
    for (size_t x = 0; x < samples.width; ++x, pixel += samples.components) {
      bool is_opaque = false;
      for (size_t c = 0; c < keyed; ++c) {
        // A pixel is transparent only if each keyed component lies in its range, both ends
        // included. With 1 to 2 and 0 to 0, the pixel 1, 0, 9 is left out, while 2, 1, 0 shows
        // because of its second component.
        is_opaque |= pixel[c] < ranges[2 * c] || pixel[c] > ranges[2 * c + 1];
      }
      out[x / 8] |= static_cast<uint8_t>(is_opaque << (7 - x % 8));
    }
  }
  return plane;
}

}  // namespace pdf_interpret
