/*
 * Makes one-bit test pictures and turns them into fax data with command-line tools. A picture is
 * either drawn with blank and fill, or rendered from a page of text by pdftoppm and read back by
 * from_pbm. encode_fax writes it out as a PBM, has ppm2tiff and tiffcp code it, and cuts the bare
 * strip out of the TIFF. Each tool run has a workspace of its own.
 */
#include "codecs/ccitt/testing/picture.h"

#include <fmt/core.h>

#include <sstream>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "base/support/bits.h"

namespace tavorine_ccitt {

Picture Picture::blank(uint32_t width, uint32_t height) {
  Picture picture{width, height};
  picture.pixels.resize(picture.stride() * height);
  return picture;
}

Picture Picture::from_pbm(const std::string& file) {
  Picture picture;
  std::istringstream(file.substr(2, 32)) >> picture.width >> picture.height;
  // The pixels are taken from the end of the file, so the length of the header need not be known.
  picture.pixels = file.substr(file.size() - picture.stride() * picture.height);
  // Counting from 1 makes y * stride() - 1 the last byte of the row before. Its padding is cleared
  // because the defaulted comparison looks at whole bytes.
  for (size_t y = 1; y <= picture.height; ++y) {
    picture.pixels[y * picture.stride() - 1] &=
        static_cast<char>(support::last_byte_mask(picture.width));
  }
  return picture;
}

bool Picture::at(int64_t x, int64_t y) const {
  // The bounds come first, so that a negative or too large coordinate never becomes an index.
  return x >= 0 && x < width && y >= 0 && y < height &&
         (pixels[y * stride() + x / 8] & (0x80 >> x % 8)) != 0;
}

// Only adds black and checks no bounds, so the rectangle must lie within the picture. Column 10,
// for example, sets 0x20 in byte 1 of its row.
void Picture::fill(uint32_t x, uint32_t y, uint32_t columns, uint32_t rows) {
  for (uint32_t j = y; j < y + rows; ++j) {
    for (uint32_t i = x; i < x + columns; ++i) {
      pixels[j * stride() + i / 8] |= static_cast<char>(0x80 >> i % 8);
    }
  }
}

Picture scanned_page(int dpi) {
  std::string content = "BT /F1 11 Tf 14 TL 60 790 Td";
  for (int line = 0; line < 52; ++line) {
    // The cubes, from 0 to 132651, make every line different. The ' operator moves down 14 points
    // before it draws, so the last baseline is at 790 - 52 * 14 = 62, still on the page.
    content += fmt::format(
        "({} parcels of mixed hardware were weighed, boxed and quickly sent by road to the jetty "
        "at dawn.) '",
        line * line * line);
  }
  fixtures::PdfBuilder pdf;
  pdf.add_page(content + " ET",
               "/Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>",
               "/MediaBox [0 0 595 842]");
  const fixtures::Workspace workspace;
  workspace.write("page.pdf", pdf.build());
  return Picture::from_pbm(workspace.run(fmt::format("pdftoppm -mono -r {} page.pdf", dpi)));
}

std::string encode_fax(const Picture& picture, std::string_view scheme) {
  const fixtures::Workspace workspace;
  workspace.write("in.pbm",
                  fmt::format("P4\n{} {}\n{}", picture.width, picture.height, picture.pixels));
  // As many rows per strip as the picture has give a single strip, and -B makes the offset read
  // below big-endian.
  workspace.run(
      fmt::format("ppm2tiff in.pbm in.tif && tiffcp -B -f msb2lsb -r {} -c {} in.tif out.tif",
                  picture.height, scheme));
  // The one strip lies between the header and the directory, which starts at an even offset.
  const std::string file = workspace.read("out.tif");
  // Bytes 4 to 7 hold the directory's offset and the header takes 8 bytes, so an offset of 1008
  // means 1000 bytes of data.
  return file.substr(8, support::load_big_endian<uint32_t>(&support::as_bytes(file)[4]) - 8);
}

}  // namespace tavorine_ccitt
