// Each row of pixels is made on demand: the rows of samples under it are averaged with vector
// instructions, and that one row is then averaged across. No scaled copy of the image ever exists.
#include "base/raster/image/resampler.h"

#include <array>
#include <cstring>

#include "base/raster/image/taps.h"
#include "base/raster/kernels.h"
#include "base/support/thread_data.h"
#include "base/support/work.h"

namespace raster {
namespace {

// The eight samples of each byte of a bilevel row.
constexpr auto kSpreadBits = [] {
  std::array<uint64_t, 256> table{};
  for (size_t byte = 0; byte < table.size(); ++byte) {
    for (int bit = 0; bit < 8; ++bit) {
      if ((byte & (0x80 >> bit)) != 0) table[byte] |= uint64_t{0xFF} << (8 * bit);
    }
  }
  return table;
}();

// Four 16-bit numbers in one integer, so that one multiplication serves them all.
uint64_t load_four(const uint16_t* values) {
  uint64_t four;
  std::memcpy(&four, values, sizeof four);
  return four;
}

// The samples of row `y` from `from` up to `to`, with a byte for each channel.
const uint8_t* bytes_of(const Plane& plane, int y, int from, int to, std::vector<uint8_t>& buffer) {
  const uint8_t* const row = plane.row(y);
  if (plane.format == SampleFormat::Gray8) return row + from;
  if (plane.format == SampleFormat::Rgb8) return row + size_t{3} * from;
  const std::span packed(row + from / 8, row + (to - 1) / 8 + 1);
  uint8_t* const spread = room_in(buffer, packed.size() * 8).data();
  for (size_t i = 0; i < packed.size(); ++i) {
    std::memcpy(spread + 8 * i, &kSpreadBits[packed[i]], 8);
  }
  return spread + from % 8;
}

struct Scratch {
  std::vector<uint8_t> color;
  std::vector<uint8_t> alpha;
  std::vector<Pixel> joined;
  // No entry is above 255 between rows, whatever row it is left from.
  std::vector<uint16_t> means;
};

class Resampler final : public Shader {
 public:
  Resampler(const Image& image, const geometry::Affine& to_device, const Area& area)
      : image_(image),
        channels_(image.alpha                                ? 4
                  : image.color.format == SampleFormat::Rgb8 ? 3
                                                             : 1),
        columns_(image.color.width, to_device.a, to_device.e, image.color.is_smooth, area.x0,
                 area.x1, channels_ == 1 ? 4 : 1),
        rows_(image.color.height, to_device.d, to_device.f, image.color.is_smooth, area.y0,
              area.y1) {
    if (channels_ == 1) columns_.reverse_fours();
    if (image.color.format == SampleFormat::Rgb8) return;
    for (size_t i = 0; i < ramp_.size(); ++i) {
      ramp_[i] = scale(image.low, 255 - i) + scale(image.high, i);
    }
  }

  void shade(int x, int y, std::span<Pixel> out) const override {
    static const support::PerThread<Scratch> scratches;
    Scratch& scratch = scratches.get();
    const int* const first = columns_.first_sample(x);
    const auto [from, last] = std::minmax(first[0], first[out.size() - 1]);
    const int count = columns_.count();
    const uint16_t* const means = average_rows(y, from, int64_t{last} + count, scratch);
    if (channels_ == 1) {
      return count == 4 ? average_levels<4>(means, from, x, out)
                        : average_levels(means, from, x, out);
    }
    average_across(out, {means, from, channels_}, {first, columns_.weights(x), count});
  }

  bool is_opaque() const override {
    return channels_ == 3 || (channels_ == 1 && alpha_of(image_.low & image_.high) == 255);
  }
  size_t held_bytes() const override {
    return sizeof *this + image_.color.size_bytes() +
           (image_.alpha ? image_.alpha->size_bytes() : 0) + columns_.size_bytes() +
           rows_.size_bytes();
  }

 private:
  // The mean of the rows under pixel row `y`, from sample `from` on. It can be read up to `reach`.
  const uint16_t* average_rows(int y, int from, int64_t reach, Scratch& scratch) const {
    const int to = static_cast<int>(std::min<int64_t>(reach, image_.color.width));
    const std::span means = room_in(scratch.means, (reach - from + 1) * channels_)
                                .first(static_cast<size_t>(to - from) * channels_);
    const uint16_t* weight = rows_.weights(y);
    for (int row = *rows_.first_sample(y), total = 0; total < 256; ++row, ++weight) {
      if (*weight == 0) continue;
      const RowTerm term{*weight, total == 0, total + *weight == 256};
      constexpr uint64_t kWorkPerRow = 20;
      constexpr size_t kMeansPerUnit = 4;
      support::spend_work(kWorkPerRow + means.size() / kMeansPerUnit);
      accumulate_row(means, samples_of(row, from, to, scratch), term);
      total += *weight;
    }
    return means.data();
  }

  // With alpha they are premultiplied, so that the colour of a hidden sample has no weight.
  const uint8_t* samples_of(int y, int from, int to, Scratch& scratch) const {
    const uint8_t* const color = bytes_of(image_.color, y, from, to, scratch.color);
    if (!image_.alpha) return color;
    const uint8_t* const alpha = bytes_of(*image_.alpha, y, from, to, scratch.alpha);
    const std::span joined = room_in(scratch.joined, to - from);
    if (image_.color.format == SampleFormat::Rgb8) {
      widen_row(joined, color);
    } else {
      for (size_t i = 0; i < joined.size(); ++i) joined[i] = ramp_[color[i]];
    }
    scale_row(joined, alpha);
    return reinterpret_cast<const uint8_t*>(joined.data());
  }

  // The top quarter of the product of four levels and four reversed weights is their dot product.
  template <int kCount = 0>
  void average_levels(const uint16_t* means, int from, int x, std::span<Pixel> out) const {
    const int count = kCount != 0 ? kCount : columns_.count();
    const int* first = columns_.first_sample(x);
    const uint16_t* weights = columns_.weights(x);
    for (Pixel& pixel : out) {
      const uint16_t* const levels = means + (*first++ - from);
      uint64_t sum = uint64_t{128} << 48;
      for (int i = 0; i < count; i += 4) sum += load_four(levels + i) * load_four(weights + i);
      pixel = ramp_[sum >> 56];
      weights += count;
    }
  }

  Image image_;
  int channels_;
  Taps columns_;
  Taps rows_;
  // The pixel for each level of a plane with one channel.
  std::array<Pixel, 256> ramp_;
};

}  // namespace

std::shared_ptr<const Shader> resample(const Image& image, const geometry::Affine& to_device,
                                       const Area& area) {
  return std::make_shared<Resampler>(image, to_device, area);
}

}  // namespace raster
