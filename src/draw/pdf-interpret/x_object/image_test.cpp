/*
 * Checks the decoding of images from end to end. Each test builds a small PDF in memory and runs
 * its pages on a recording device, which collects the decoded images. For the tests of content,
 * decode_all writes the planes out as one string, and tables pair the entries and data of an image
 * with the string expected. The others look at the shared cache, the warnings raised and the
 * exceptions thrown when memory is short.
 */
#include "draw/pdf-interpret/x_object/image.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "base/support/deflate.h"
#include "base/support/memory_share.h"
#include "codecs/jpeg2000/testing/encoder.h"
#include "draw/pdf-interpret/testing/icc_profiles.h"
#include "draw/pdf-interpret/testing/recording_device.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret {
namespace {

using fixtures::from_hex;
using fixtures::PdfBuilder;
using fixtures::ref;

// The format, then each row: bits as digits, bytes in hexadecimal.
std::string text(const ImagePlane& plane) {
  const bool is_packed = plane.format == ImagePlane::Format::Bit1;
  std::string out = is_packed ? "bits" : plane.format == ImagePlane::Format::Gray8 ? "gray" : "rgb";
  // Colours for 0 and 1 are printed only where they differ from the default, so plain `bits`
  // stands for an unchanged pair.
  if (plane.bit_colors != ImagePlane().bit_colors) {
    for (const auto& c : plane.bit_colors) {
      out += fmt::format(":{:02x}{:02x}{:02x}", c[0], c[1], c[2]);
    }
  }
  EXPECT_EQ(plane.data.size(), plane.stride() * plane.height);
  for (uint32_t y = 0; y < plane.height; ++y) {
    out += ' ';
    const support::Bytes row = plane.row(y);
    for (size_t i = 0; i < (is_packed ? plane.width : row.size()); ++i) {
      out +=
          is_packed ? std::to_string(row[i / 8] >> (7 - i % 8) & 1) : fmt::format("{:02x}", row[i]);
    }
  }
  return out;
}

// The images of a page, one after another.
std::string decode_all(const PdfBuilder& pdf, const InterpreterSettings& settings = {}) {
  const auto document = pdf_syntax::open_pdf(pdf.build());
  RecordingDevice device;
  device.run(document.pages()[0], settings);
  std::string out;
  // Opacity follows a bar, so a stencil, which has no colours of its own, begins with one. An
  // image that could not be decoded shows as `none`.
  for (const auto& image : device.images) {
    if (!out.empty()) out += "; ";
    if (!image) out += "none";
    if (image && image->rgb_data) out += text(*image->rgb_data);
    if (image && image->alpha_data) out += "|" + text(*image->alpha_data);
  }
  return out;
}

std::string add_image(PdfBuilder& pdf, const std::string& entries, std::string_view hex) {
  return ref(pdf.add_stream("/Subtype /Image " + entries, from_hex(hex)));
}

// One-bit samples stay packed, a palette of pure grays takes a byte per pixel, and other colours
// take three. In the 2-bit case, 1b holds 0, 1 and 2 before the padding, which [1 0] turns into
// ff, aa and 55.
TEST(Image, DecodesSamplesIntoTheirCheapestForm) {
  PdfBuilder base;
  // The samples 0, 5 and 15 become ff, aa and 00; the last four bits are padding.
  const std::string soft = add_image(base, "/W 3 /H 1 /BPC 4 /Decode [1 0]", "05f0");
  // A mask reads the first component alone, here 11 and 44.
  const std::string soft_rgb = add_image(base, "/W 2 /H 1 /CS /RGB", "112233 445566");
  const std::string hard = add_image(base, "/W 2 /H 1 /ImageMask true", "40");
  // The profile has three components but /N says 1. Four bytes are too few for 2 by 2 pixels of
  // RGB, which would take 12, so gray is chosen.
  const std::string not_gray =
      "/CS [/ICCBased " + ref(base.add_stream("/N 1", rgb_profile(2.2))) + "]";
  const std::string palette = "/CS [/Indexed /DeviceRGB 2 <ff0000 00ff00 0000ff>] ";
  const struct {
    std::string entries, data, planes;
  } cases[] = {
      {"/Width 9 /Height 2 /BitsPerComponent 1", "a080 7f00", "bits 101000001 011111110"},
      {"/W 2 /H 1 /BPC 1 /D [1 0]", "40", "bits:ffffff:000000 01"},
      {"/W 2 /H 1 /BPC 1 " + palette, "40", "bits:ff0000:00ff00 01"},
      {"/W 3 /H 2 /BPC 2 /Decode [1 0]", "1b e4", "gray ffaa55 0055aa"},
      {"/W 3 /H 1 /BPC 4 " + palette, "20f0", "rgb 0000ffff00000000ff"},
      {"/W 2 /H 1 /CS [/Indexed /DeviceRGB 1 <111111 999999>]", "0100", "gray 9911"},
      {"/W 2 /H 1 /BPC 12", "fff333", "gray ff33"},
      {"/W 2 /H 2 /BPC 16", "0000 8080 ffff 40", "gray 0080 ff40"},
      {"/W 1 /H 2 /CS /RGB", "010203 040506 07", "rgb 010203 040506"},
      {"/W 1 /H 2 /CS /RGB /BPC 16", "0101 0202 0303 ffff 0000 8080", "rgb 010203 ff0080"},
      {"/W 2 /H 1 /CS /RGB /BPC 1", "8c", "rgb ff000000ffff"},
      {"/W 2 /H 1 /CS /RGB /Decode [1 0]", "010203 040506", "rgb fe0203fb0506"},
      {"/W 1 /H 2 /CS /CMYK /D [1 0 1 0 1 0 1 0]", "ffffffff ffffffff", "rgb ffffff ffffff"},
      // Short data.
      {"/W 2 /H 9", "010203", "gray 0102 0300"},
      {"/W 2 /H 2 /BPC 1", "c0", "bits 11 00"},
      {"/W 2 /H 2", "", "none"},
      {"/W 2 /H 2 " + not_gray, "0102 0304", "gray 0102 0304"},
      // Alpha.
      {"/W 2 /H 1 /IM true /BPC 8", "40", "|bits 10"},
      {"/W 2 /H 1 /IM true /D [1 0]", "40", "|bits 01"},
      {"/W 1 /H 1 /SMask " + soft + " /Mask " + hard, "07", "gray 07|gray ffaa00"},
      {"/W 1 /H 1 /SMask " + soft_rgb, "07", "gray 07|gray 1144"},
      {"/W 1 /H 1 /Mask " + hard, "07", "gray 07|bits 10"},
      {"/W 3 /H 1 /CS /RGB /Mask [1 2 0 0]", "010009 020100 030000",
       "rgb 010009020100030000|bits 011"},
      {"/W 1 /H 1 /Mask [7]", "07", "gray 07"},
  };
  for (const auto& c : cases) {
    // Copying the base keeps its object numbers, so the references formed above stay valid.
    PdfBuilder pdf = base;
    pdf.add_page("/I Do", "/XObject << /I " + add_image(pdf, c.entries, c.data) + " >>");
    EXPECT_EQ(decode_all(pdf), c.planes) << c.entries;
  }
}

// At an opacity of a fifth, the colour lies five times as far from the matte as the sample does.
TEST(Image, TakesTheMatteOutOfItsColors) {
  // An alpha of 33 is 51 of 255. Under a white matte, f0 becomes 255 + (240 - 255) * 5 = 180,
  // which is b4. The last two cases ignore the matte, one because the image is bilevel, the other
  // because one value does not suit three components.
  const struct {
    std::string entries, data, matte, alpha, color;
  } cases[] = {
      {"/W 3 /CS /RGB", "f0ffcd 010203 090909", "1 1 1", "33ff00", "rgb b4ff05010203090909"},
      {"/W 3 /CS /RGB", "00ffff 010203 090909", "0 1 0", "33ff00", "rgb 00ffff010203090909"},
      {"/W 1 /D [1 0]", "f5", "0", "33", "gray 32"},
      {"/W 1 /BPC 4", "e0", "1", "33", "gray aa"},
      {"/W 1 /CS /CMYK", "00330000", "0 0 0 0", "33", "rgb ec008c"},
      {"/W 1 /CS [/I /RGB 1 <ffffff f0f0f0>]", "01", "0", "33", "rgb b4b4b4"},
      {"/W 2", "f0fe", "1", "33333333", "gray b4fa"},
      {"/W 2 /BPC 1", "40", "1", "3333", "bits 01"},
      {"/W 1 /CS /RGB", "f0f0f0", "1", "33", "rgb f0f0f0"},
  };
  for (const auto& c : cases) {
    PdfBuilder pdf;
    // Two hexadecimal digits make a sample, so the length of `alpha` sets the width of the mask,
    // which may exceed that of the image.
    const std::string mask =
        add_image(pdf, fmt::format("/W {} /H 1 /Matte [{}]", c.alpha.size() / 2, c.matte), c.alpha);
    pdf.add_page("/I Do", "/XObject << /I " +
                              add_image(pdf, c.entries + " /H 1 /SMask " + mask, c.data) + " >>");
    EXPECT_EQ(decode_all(pdf), c.color + "|gray " + c.alpha) << c.entries;
  }
}

TEST(Image, TakesTheDepthOfJpeg2000FromItsData) {
  // The first case rescales 16 at 6 bits to 65, or 41. An index or a colour key needs the number
  // as stored: the key [3 3] matches the raw 3, although the colour comes out as 33.
  const struct {
    std::string entries, samples;
    int bits;
    std::string planes;
  } cases[] = {
      {"/BPC 1", "\x10", 6, "gray 41"},
      {"/BPC 8 /CS [/Indexed /DeviceRGB 2 <ff0000 00ff00 0000ff>]", "\1", 6, "rgb 00ff00"},
      {"/Mask [3 3]", "\3", 4, "gray 33|bits 0"},
      {"/SMaskInData 1", "\1\2\3\4", 8, "rgb 010203|gray 04"},
  };
  for (const auto& c : cases) {
    PdfBuilder pdf;
    const int image = pdf.add_stream("/Subtype /Image /W 1 /H 1 /Filter /JPXDecode " + c.entries,
                                     tavorine_jpeg2000::testing::encode_pixel(c.samples, c.bits));
    pdf.add_page("/I Do", "/XObject << /I " + ref(image) + " >>");
    EXPECT_EQ(decode_all(pdf), c.planes) << c.entries;
  }
}

TEST(Image, TellsLookAlikesApart) {
  PdfBuilder pdf;
  const std::string first = add_image(pdf, "/W 1 /H 1", "01");
  const std::string second = add_image(pdf, "/W 1 /H 1", "02");
  const std::string masked = add_image(pdf, "/W 1 /H 1 /SMask " + first, "03");
  // The name /C stands for a different palette in the resources of the page than in those of the
  // form, so the same text has to give 04 in one and 05 in the other.
  const std::string named = "BI /W 1 /H 1 /CS /C /F /AHx ID 00> EI ";
  const int form = pdf.add_stream(
      "/Subtype /Form /BBox [0 0 9 9] /Resources << /ColorSpace << /C [/I /G 0 <05>] >> >>", named);
  // The last draw repeats /A under a transfer function that inverts, so 01 turns into fe.
  pdf.add_page("/A Do /B Do /C Do BI /W 1 /H 1 ID a EI BI /W 1 /H 1 ID b EI " + named +
                   "/F Do /Invert gs /A Do",
               "/XObject << /A " + first + " /B " + second + " /C " + masked + " /F " + ref(form) +
                   " >> /ColorSpace << /C [/I /G 0 <04>] >> /ExtGState << /Invert << /TR "
                   "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [0] >> >> >>");
  EXPECT_EQ(decode_all(pdf),
            "gray 01; gray 02; gray 03|gray 01; gray 61; gray 62; gray 04; gray 05; gray fe");
}

TEST(Image, IsDecodedOnceForADocument) {
  PdfBuilder pdf;
  const std::string resources = "/XObject << /I " + add_image(pdf, "/W 1 /H 1", "01") + " >>";
  pdf.add_page("/I Do", resources);
  pdf.add_page("9 0 0 9 0 0 cm /I Do", resources);
  const auto document = pdf_syntax::open_pdf(pdf.build());
  const InterpreterSettings settings{.cache = std::make_shared<Cache>()};
  RecordingDevice device;
  for (const auto& page : document.pages()) device.run(page, settings);
  ASSERT_EQ(device.images.size(), 2U);
  // Compares pointers: equal content decoded twice would fail.
  EXPECT_EQ(device.images[0], device.images[1]);
}

TEST(Image, WarnsAtEveryDrawOfWhatItRefuses) {
  PdfBuilder pdf;
  // Ten bytes do not fill even one of the 60000 rows of 7500 bytes, so the image is refused for
  // the plane it would claim.
  const std::string huge = add_image(pdf, "/W 60000 /H 60000 /BPC 1", "00112233445566778899");
  // The length byte 81 repeats the next byte 257 - 129 = 128 times, more than the 100 bytes
  // allowed below.
  const std::string packed = add_image(pdf, "/W 128 /H 1 /Filter /RunLengthDecode", "8100 80");
  pdf.add_page("/Huge Do /Huge Do /Packed Do /Packed Do",
               "/XObject << /Huge " + huge + " /Packed " + packed + " >>");
  const auto document = pdf_syntax::open_pdf(pdf.build(), "", {.max_stream_bytes = 100});
  std::vector<InterpreterWarning::Kind> warnings;
  RecordingDevice().run(document.pages()[0],
                        {.warning_sink = [&](const InterpreterWarning& warning) {
                          warnings.push_back(warning.kind);
                        }});
  using enum InterpreterWarning::Kind;
  EXPECT_EQ(warnings,
            (std::vector{ImageDecodeFailure, ImageDecodeFailure, StreamTooLarge, StreamTooLarge}));
}

TEST(Image, RefusesAHugeStencilThatCannotStayPacked) {
  PdfBuilder pdf;
  // Half the rows are there, 3000 bytes each, which would do for a plane that stays packed. The
  // interval [0 0.5] calls for shades, and at a byte per pixel that is 576 million bytes.
  const int stencil =
      pdf.add(fixtures::stream("/Subtype /Image /W 24000 /H 24000 /IM true /Decode [0 0.5]",
                               std::string(size_t{3000} * 12000, 'x')));
  pdf.add_page("/I Do", "/XObject << /I " + ref(stencil) + " >>");
  const auto document = pdf_syntax::open_pdf(pdf.build());
  std::vector<InterpreterWarning> warnings;
  RecordingDevice().run(document.pages()[0], {.warning_sink = [&](const auto& warning) {
                          warnings.push_back(warning);
                        }});
  EXPECT_EQ(warnings, std::vector<InterpreterWarning>{{InterpreterWarning::ImageDecodeFailure}});
}

TEST(Image, IsDecodedOnlyWithinTheThreadsShareOfMemory) {
  using tavorine_jpeg2000::testing::encode;
  using tavorine_jpeg2000::testing::Picture;
  const std::string squares(30'000, '\0');
  const std::string fax(600, '\xFF');  // in Group 4, a white row for each bit
  const std::string jbig2 =
      from_hex("00000000 30 00 01 00000013 00000258 00000258 00000000 00000000 00 0000");
  // Each image needs more than the 30,000 bytes of the share. The single byte at 4 bits is padded
  // to 150 * 300 = 45,000, and the fax takes 75 * 600, also 45,000.
  const struct {
    std::string entries, data;
  } cases[] = {
      {"/BPC 8", squares + squares + squares},
      {"/BPC 4", "1"},
      {"/BPC 8 /Filter /FlateDecode",
       std::string(support::as_text(support::deflate(support::ByteVector(90'000))))},
      {"/BPC 1 /Filter /CCITTFaxDecode /DecodeParms << /K -1 /Columns 600 /Rows 600 >>", fax},
      {"/BPC 1 /Filter /JBIG2Decode", jbig2},
      {"/Filter /JPXDecode", encode(Picture::sample(300, 300, 1))},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    PdfBuilder pdf;
    const int image = pdf.add_stream("/Subtype /Image /W 300 /H 300 " + c.entries, c.data);
    pdf.add_page("/I Do", "/XObject << /I " + ref(image) + " >>");
    const auto document = pdf_syntax::open_pdf(pdf.build());
    // Both runs use one cache, so the second shows that a decode cut off by lack of memory is not
    // remembered as a failure.
    const InterpreterSettings settings{.cache = std::make_shared<Cache>()};
    {
      const support::MemoryShare share(30'000);
      EXPECT_THROW(RecordingDevice().run(document.pages()[0], settings), std::bad_alloc);
    }
    RecordingDevice device;
    device.run(document.pages()[0], settings);
    EXPECT_TRUE(device.images.at(0));
  }
}

}  // namespace
}  // namespace pdf_interpret
