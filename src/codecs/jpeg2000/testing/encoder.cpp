/*
 * Runs the OpenJPEG command-line tools in a workspace to turn pictures into codestreams and back,
 * and builds JP2 boxes by hand. Samples are interleaved for callers but planar in the tools' raw
 * files, so both directions go through the same transposition. Boxes are plain strings, which lets
 * the result of one call be the content of another.
 */
#include "codecs/jpeg2000/testing/encoder.h"

#include <fmt/core.h>

#include <random>

#include "base/fixtures/workspace.h"
#include "base/support/bytes.h"

namespace tavorine_jpeg2000::testing {
namespace {

using fixtures::from_hex;

// Between pixels and planes: the tools' raw files hold one component after the other.
std::string transposed(std::string_view samples, size_t columns) {
  // With 3 columns, "RGBrgb" has 2 rows, and the g at index 4 moves to 1 * 2 + 1 = 3, giving
  // "RrGgBb". The size must be a multiple of `columns`, or the index runs past the end.
  std::string result(samples.size(), 0);
  const size_t rows = samples.size() / columns;
  for (size_t i = 0; i < samples.size(); ++i) result[i % columns * rows + i / columns] = samples[i];
  return result;
}

std::string compress(const Picture& picture, int bits, std::string_view options) {
  const fixtures::Workspace workspace;
  workspace.write("in.raw", transposed(picture.pixels, picture.channels));
  workspace.run(fmt::format("opj_compress -i in.raw -o out.j2k -F {},{},{},{},u {}", picture.width,
                            picture.height, picture.channels, bits, options));
  return workspace.read("out.j2k");
}

}  // namespace

Picture Picture::sample(size_t width, size_t height, size_t channels) {
  Picture picture{width, height, channels};
  // Seeded by default, so equal sizes give equal pictures on every run.
  std::minstd_rand random;
  for (size_t y = 0; y < height; ++y) {
    for (size_t x = 0; x < width; ++x) {
      for (size_t c = 0; c < channels; ++c) {
        const size_t noise = x > width / 3 ? random() % 16 : 0;
        picture.pixels +=
            static_cast<char>(x * (c + 1) / 2 + y + (x / 19 + y / 13) % 2 * 60 + noise);
      }
    }
  }
  return picture;
}

std::string encode(const Picture& picture, std::string_view options) {
  return compress(picture, 8, options);
}

std::string encode_pixel(std::string_view values, int bits) {
  return compress({1, 1, values.size(), std::string(values)}, bits, "-n 1 -mct 0");
}

std::string reference_decode(std::string_view codestream, size_t channels,
                             std::string_view options) {
  const fixtures::Workspace workspace;
  workspace.write("in.j2k", codestream);
  workspace.run(fmt::format("opj_decompress -i in.j2k -o out.raw {}", options));
  const std::string planes = workspace.read("out.raw");
  // The way back: a column is now a whole plane, so the row count equals `channels`.
  return transposed(planes, planes.size() / channels);
}

std::string box(std::string_view type, std::string_view content) {
  support::ByteVector bytes;
  // The length counts its own 4 bytes and the 4 of the type: 7 bytes of content give 15.
  support::append_big_endian(bytes, static_cast<uint32_t>(content.size() + 8));
  support::append(bytes, type);
  support::append(bytes, content);
  return std::string(support::as_text(bytes));
}

std::string color_box(char enumerated_space) {
  return box("colr", from_hex("01 00 00 000000") + enumerated_space);
}

std::string jp2_file(std::string_view header_boxes, std::string_view codestream) {
  return box("jP  ", "\r\n\x87\n") + box("ftyp", "jp2 ") + box("jp2h", header_boxes) +
         box("jp2c", codestream);
}

}  // namespace tavorine_jpeg2000::testing
