// Makes JPEG 2000 data for tests and benchmarks, with an independent encoder.
#pragma once

#include <string>
#include <string_view>

namespace tavorine_jpeg2000::testing {

// Interleaved 8-bit samples.
struct Picture {
  // Slopes, edges and some noise, different in each channel.
  static Picture sample(size_t width, size_t height, size_t channels);

  size_t width = 0;
  size_t height = 0;
  size_t channels = 0;
  std::string pixels;
};

// A bare codestream, lossless unless the options of opj_compress say otherwise.
std::string encode(const Picture& picture, std::string_view options = "");

// A codestream of one pixel, with a component of `bits` bits for each byte of `values`.
std::string encode_pixel(std::string_view values, int bits = 8);

// The interleaved 8-bit samples that opj_decompress finds.
std::string reference_decode(std::string_view codestream, size_t channels,
                             std::string_view options = "");

std::string box(std::string_view type, std::string_view content);
std::string color_box(char enumerated_space);
std::string jp2_file(std::string_view header_boxes, std::string_view codestream);

}  // namespace tavorine_jpeg2000::testing
