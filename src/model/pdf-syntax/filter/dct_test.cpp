/*
 * Checks the JPEG decoder against sample files that a Python script builds with Pillow and
 * PyMuPDF, so that expected pixels come from other readers than the code under test. The pictures
 * are 40 by 64 with colours that change linearly in x and y, which lets the tests work out
 * expected pixels by hand. The tests share one workspace, and those that damage or alter a file do
 * so on a copy in memory. Besides colours and sizes they cover cut files and the limits on pixels,
 * bytes, work and memory.
 */
#include "model/pdf-syntax/filter/dct.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/fixtures/workspace.h"
#include "base/support/memory_share.h"
#include "base/support/work.h"

namespace pdf_syntax::filter::dct {
namespace {

using support::as_bytes;
using support::Bytes;

// Each file comes with the samples that an independent reader finds in it as a PDF image.
const fixtures::Workspace& files() {
  static const fixtures::Workspace workspace;
  // A static local, so the script runs once, on the first call, and after the workspace that it
  // writes to exists. Byte 11 from "Adobe" is the marker's transform flag; setting it to 2 makes
  // the decoder read the same CMYK data as YCCK.
  static const std::string made = workspace.run_python(R"(
import fitz, io
from PIL import Image
for name, mode, space in (("gray", "L", "Gray"), ("ycbcr", "RGB", "RGB"), ("progressive", "RGB", "RGB"),
                          ("cmyk", "CMYK", "CMYK"), ("ycck", "CMYK", "CMYK")):
    samples = bytes((x * 4, y * 3, 200 - x - y, 30 + y)[k]
                    for y in range(64) for x in range(40) for k in range(len(mode)))
    out = io.BytesIO()
    Image.frombytes(mode, (40, 64), samples).save(out, "JPEG", quality=95, subsampling=0,
                                                  progressive=name == "progressive")
    jpeg = bytearray(out.getvalue())
    if name == "ycck":
        jpeg[jpeg.index(b"Adobe") + 11] = 2
    open(name, "wb").write(jpeg)
    pdf = fitz.open()
    image = pdf.get_new_xref()
    pdf.update_object(image, f"<</Subtype/Image/Width 40/Height 64/BitsPerComponent 8/ColorSpace/Device{space}>>")
    pdf.update_stream(image, bytes(jpeg), compress=False)
    pdf.xref_set_key(image, "Filter", "/DCTDecode")
    open(name + ".samples", "wb").write(fitz.Pixmap(pdf, image).samples)
)");
  return workspace;
}

// Ranges of different length are unequal. The bytes are widened to int, so a difference cannot
// wrap; the tolerance of 2 leaves room for decoders that round differently.
bool nearly_equal(Bytes a, Bytes b) {
  return std::ranges::equal(a, b, [](int x, int y) { return std::abs(x - y) <= 2; });
}

TEST(Dct, DecodesEveryColourModelAtTheSizeOfItsFrame) {
  using enum ImageColorSpace;
  const std::pair<std::string, ImageColorSpace> cases[] = {{"gray", Gray},
                                                           {"ycbcr", RgbFromYcbcr},
                                                           {"progressive", RgbFromYcbcr},
                                                           {"cmyk", Cmyk},
                                                           {"ycck", Cmyk}};
  for (const auto& [name, color_space] : cases) {
    SCOPED_TRACE(name);
    // The declared 16 by 16 contradicts the file on purpose: the size of the frame has to win.
    const auto result = decode(as_bytes(files().read(name)), {}, {.width = 16, .height = 16});
    ASSERT_TRUE(result);
    EXPECT_TRUE(nearly_equal(result->data, as_bytes(files().read(name + ".samples"))));
    EXPECT_EQ(result->image_data->color_space, color_space);
    EXPECT_EQ(result->image_data->width, 40U);
    EXPECT_EQ(result->image_data->height, 64U);
  }
}

TEST(Dct, ShrinksToNoLessThanTheTarget) {
  const std::string jpeg = files().read("ycbcr");
  // The decoder tries 5x8, 10x16, 20x32 and 40x64 in turn and stops at the first that covers the
  // target on both sides. A width of 21 just misses 20 and a height of 33 just misses 32, so both
  // get the whole image. Indexed samples are not shrunk, whatever the target.
  const struct {
    ImageDecodeParams image;
    uint32_t width, height;
  } cases[] = {
      {{.target_dimension = {{21, 1}}}, 40, 64},
      {{.target_dimension = {{1, 33}}}, 40, 64},
      {{.target_dimension = {{20, 32}}}, 20, 32},
      {{.target_dimension = {{6, 16}}}, 10, 16},
      {{.target_dimension = {{0, 0}}}, 5, 8},
      {{.target_dimension = {{1, 1}}, .is_indexed = true}, 40, 64},
  };
  for (const auto& c : cases) {
    const auto result = decode(as_bytes(jpeg), {}, c.image).value();
    EXPECT_EQ(result.image_data->width, c.width);
    EXPECT_EQ(result.image_data->height, c.height);
    ASSERT_EQ(result.data.size(), size_t{3} * c.width * c.height);
    // The colours run evenly across the picture, so the first pixel is the mean of what it covers.
    const int reach = 40 / static_cast<int>(c.width) - 1;
    // At width 10 a pixel covers 4 by 4 source pixels, so `reach` is 3 and x and y average 1.5:
    // the mean colour is 6, 4.5, 197.
    const uint8_t corner[] = {static_cast<uint8_t>(2 * reach), static_cast<uint8_t>(1.5 * reach),
                              static_cast<uint8_t>(200 - reach)};
    EXPECT_TRUE(nearly_equal(Bytes(result.data).first(3), corner));
  }
}

TEST(Dct, LeavesYcbcrAloneWithoutColorTransform) {
  const auto result = decode(as_bytes(files().read("ycbcr")), 0).value();
  EXPECT_EQ(result.image_data->color_space, ImageColorSpace::Rgb);
  // The first pixel is (0, 0, 200) in RGB: Y is 0.114 * 200, about 23, Cb is 128 + 100 and Cr
  // about 128 - 16.
  const uint8_t blue_200[] = {23, 228, 112};
  EXPECT_TRUE(nearly_equal(Bytes(result.data).first(3), blue_200));
}

TEST(Dct, KeepsTheRowsOfACutFile) {
  const std::string jpeg = files().read("ycbcr");
  const auto whole = decode(as_bytes(jpeg)).value().data;
  const auto cut = decode(as_bytes(jpeg).first(jpeg.size() - 100)).value().data;
  ASSERT_EQ(cut.size(), whole.size());
  // The output keeps its full size after a cut, but only rows before the damage can be compared.
  // The second cut, at 100 bytes, falls inside the headers, so there is no row to keep.
  EXPECT_TRUE(std::equal(cut.begin(), cut.begin() + cut.size() / 2, whole.begin()));
  EXPECT_EQ(decode(as_bytes(jpeg).first(100)).error().kind, DecodeFailure::ImageDecode);
}

TEST(Dct, EveryScanCountsAsWork) {
  std::string jpeg = files().read("progressive");
  const size_t last_scan = jpeg.rfind("\xFF\xDA");
  // Leaves out the two bytes of the end marker, so that the copies can go in front of the last
  // scan.
  const std::string scan = jpeg.substr(last_scan, jpeg.size() - 2 - last_scan);
  // 100 units for each of the 7680 samples. Output costs 3 of them and a Huffman scan 1, so fewer
  // than a hundred scans fit, and the 200 added ones run into this limit.
  const support::WorkLimit limit(100 * 40 * 64 * 3);
  EXPECT_TRUE(decode(as_bytes(jpeg)));
  for (int i = 0; i < 200; ++i) jpeg.insert(last_scan, scan);
  EXPECT_THROW((void)decode(as_bytes(jpeg)), support::WorkLimitExceeded);
}

TEST(Dct, TestsTheDeclaredSizeBeforeDecoding) {
  std::string jpeg = files().read("ycbcr");
  EXPECT_EQ(decode(as_bytes(jpeg), {}, {}, {.max_pixels = 40 * 64 - 1}).error().kind,
            DecodeFailure::ImageDecode);
  EXPECT_EQ(decode(as_bytes(jpeg), {}, {}, {.max_bytes = 1000}).error(),
            (DecodeFailure{DecodeFailure::StreamTooLarge, 40 * 64 * 3, 1000}));
  // Height and width follow the marker, its length and the precision, hence the offset of 5. Both
  // become 0xF0F0, or 61680, which makes about 3.8 billion pixels.
  jpeg.replace(jpeg.find("\xFF\xC0") + 5, 4, "\xF0\xF0\xF0\xF0");
  EXPECT_EQ(decode(as_bytes(jpeg)).error().kind, DecodeFailure::ImageDecode);
}

TEST(Dct, ClaimsMemoryForTheCoefficientsOfSeveralScans) {
  // Just the size of the decoded samples, which is enough for the baseline file. The progressive
  // one also needs a two-byte coefficient per sample, 15360 bytes, and is refused.
  const support::MemoryShare share(40 * 64 * 3);
  EXPECT_TRUE(decode(as_bytes(files().read("ycbcr")), {}, {}));
  EXPECT_THROW(static_cast<void>(decode(as_bytes(files().read("progressive")), {}, {})),
               std::bad_alloc);
}

}  // namespace
}  // namespace pdf_syntax::filter::dct
