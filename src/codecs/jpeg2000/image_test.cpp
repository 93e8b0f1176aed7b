/*
 * Sends one-pixel images, built in memory, through Image::create() and then decode(), small enough
 * for the expected bytes to be worked out by hand. Two tables pair header boxes and stored samples
 * with the resulting pixel or with an error. The last test leaves the pixel aside: it gives the
 * ICC profile of the image to Little CMS and measures the colour that comes out.
 */
#include "codecs/jpeg2000/image.h"

#include <gtest/gtest.h>
#include <lcms2.h>

#include "base/fixtures/workspace.h"
#include "codecs/jpeg2000/testing/encoder.h"

namespace tavorine_jpeg2000 {
namespace {

using fixtures::from_hex;
using namespace testing;

constexpr DecodeSettings kWithPalette{.resolve_palette_indices = true};

std::string hex_box(std::string_view type, std::string_view hex) {
  return box(type, from_hex(hex));
}

std::string pixel_file(std::string_view boxes, std::string_view hex) {
  return jp2_file(boxes, encode_pixel(from_hex(hex)));
}

// An error from either step becomes the result, so a caller need not know whether the headers or
// the samples reveal it.
Result<std::string> decode(std::string_view data, DecodeSettings settings) {
  TRY_ASSIGN(const Image image, Image::create(support::as_bytes(data), settings));
  TRY_ASSIGN(const ByteVector pixels, image.decode());
  return std::string(support::as_text(pixels));
}

TEST(Jpeg2000Image, ArrangesAndConvertsChannels) {
  const std::string rgb = color_box(16);
  // Two entries of three columns, 8, 4 and 12 bits deep. Index 1 picks 0x20, 0x8 and 0x800, which
  // scale to 0x20, 8 * 255 / 15 = 0x88 and 2048 * 255 / 4095 = 127.5, rounded up to 0x80.
  const std::string palette = hex_box("pclr", "0002 03 07 03 0B  10 01 0000  20 08 0800");
  // A cdef box holds a count, then channel, type and colour in two bytes each. With opacity first,
  // channels 3, 2 and 1 are colours 1, 2 and 3, so 01020304 becomes 04030201.
  const struct {
    const char* name;
    std::string boxes;
    // In the Lab case a stored b of 0 means (0 - 96) * 200 / 255 = -75.3; with the offset of 128
    // that gives 53, or 0x35.
    const char *stored, *expected;
    ColorSpace::Kind kind;
    bool has_alpha;
  } cases[] = {
      {"no specification", "", "01020304", "01020304", ColorSpace::CMYK, false},
      {"many channels", "", "0102030405", "0102030405", ColorSpace::Unknown, false},
      {"one to spare", color_box(17), "0102", "0102", ColorSpace::Gray, true},
      {"too few", rgb, "01", "01", ColorSpace::Gray, false},
      {"unhandled space", color_box(0), "01", "01", ColorSpace::Gray, false},
      {"first specification", color_box(99) + color_box(18), "010203", "010203", ColorSpace::RGB,
       false},
      {"opacity first, then blue",
       rgb + hex_box("cdef", "0004 000000010001 000100000003 000200000002 000300000001"),
       "01020304", "04030201", ColorSpace::RGB, true},
      {"undefined channel", rgb + hex_box("cdef", "0002 000000000002 000100000001"), "010203",
       "020103", ColorSpace::RGB, false},
      {"missing colour", rgb + hex_box("cdef", "0003 000000000001 000100000002 000200010000"),
       "010203", "01020003", ColorSpace::RGB, true},
      {"palette", rgb + palette, "01", "208880", ColorSpace::RGB, false},
      {"mapped palette", color_box(17) + palette + hex_box("cmap", "00000101 00000000"), "01", "88",
       ColorSpace::Gray, false},
      {"sYCC", color_box(18), "6480FF", "FF0964", ColorSpace::RGB, false},
      {"YCCK", color_box(13), "FF808028", "00000028", ColorSpace::CMYK, false},
      {"Lab", color_box(14), "FF8000", "FF8035", ColorSpace::Icc, false},
  };
  for (const auto& c : cases) {
    // The image borrows these bytes, so they must outlive the call of decode() below.
    const std::string file = pixel_file(c.boxes, c.stored);
    const auto image = Image::create(support::as_bytes(file), kWithPalette);
    ASSERT_TRUE(image) << c.name;
    EXPECT_EQ(image->color_space().kind, c.kind) << c.name;
    EXPECT_EQ(image->has_alpha(), c.has_alpha) << c.name;
    EXPECT_EQ(image->decode(), support::to_vector(from_hex(c.expected))) << c.name;
  }
  // Without the palette setting the stored index itself is the sample.
  EXPECT_EQ(decode(pixel_file(rgb + palette, "01"), {}), "\1");
  // A bare codestream of 4-bit samples: 8 * 255 / 15 = 136, or 0x88.
  EXPECT_EQ(decode(encode_pixel("\x08\x0F", 4), {}), "\x88\xFF");
}

TEST(Jpeg2000Image, ReportsBoxesThatDoNotFit) {
  const std::string palette = hex_box("pclr", "0002 01 07 10 20");
  // The unhandled colour space and the spare channel pass in the table above, where the settings
  // are lenient; only strict ones turn them into errors.
  const DecodeSettings strict{.strict = true};
  const struct {
    std::string file;
    DecodeSettings settings;
    DecodeError error;
  } cases[] = {
      {box("jP  ", "1234") + box("jp2h", ""), {}, DecodeError::MissingFileType},
      {box("jP  ", "1234") + box("ftyp", "") + box("jp2h", ""), {}, DecodeError::TruncatedData},
      {pixel_file(hex_box("colr", "010000"), "01"), {}, DecodeError::InvalidBox},
      {pixel_file(hex_box("cdef", "0001 000100000001"), "01"), strict, DecodeError::InvalidBox},
      {pixel_file(color_box(0), "01"), strict, DecodeError::UnsupportedColorSpace},
      {pixel_file(color_box(17), "0102"), strict, DecodeError::ChannelCountMismatch},
      {pixel_file(color_box(18), "01"), {}, DecodeError::TooFewComponents},
      {pixel_file(palette, "02"), kWithPalette, DecodeError::InvalidPaletteMapping},
      {pixel_file(palette + box("cmap", ""), "01"), kWithPalette,
       DecodeError::InvalidPaletteMapping},
  };
  for (const auto& c : cases) EXPECT_EQ(decode(c.file, c.settings), fail(c.error)) << &c - cases;
}

TEST(Jpeg2000Image, HandsOutUsableProfiles) {
  const auto to_lab = [](char space, cmsUInt32Number format, std::array<uint8_t, 3> color) {
    const std::string file = pixel_file(color_box(space), "010203");
    // Takes the profile out before the temporary image ends with this statement.
    const ByteVector bytes = Image::create(support::as_bytes(file))->color_space().profile;
    cmsHPROFILE profile = cmsOpenProfileFromMem(bytes.data(), bytes.size());
    cmsHPROFILE lab = cmsCreateLab4Profile(nullptr);
    // Stays in place if no transform can be made, and then misses both expected values.
    cmsCIELab result{-1};
    if (cmsHTRANSFORM transform = cmsCreateTransform(profile, format, lab, TYPE_Lab_DBL, 0, 0)) {
      cmsDoTransform(transform, color.data(), &result, 1);
      cmsDeleteTransform(transform);
    }
    cmsCloseProfile(lab);
    cmsCloseProfile(profile);
    return result;
  };
  // The 8-bit encoding stores a with an offset of 128, so 148 means 20.
  EXPECT_NEAR(to_lab(14, TYPE_Lab_8, {51, 148, 128}).a, 20, 0.1);
  // 116 * (128 / 255) ^ (1.8 / 3) - 16
  EXPECT_NEAR(to_lab(21, TYPE_RGB_8, {128, 128, 128}).L, 60.7, 0.1);
}

}  // namespace
}  // namespace tavorine_jpeg2000
