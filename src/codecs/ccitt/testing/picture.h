// Black-and-white pictures, made and coded by independent tools.
#pragma once

#include <cstdint>
#include <string>

namespace tavorine_ccitt {

// Rows of whole bytes with 1 for black, as in a PBM file.
struct Picture {
  static Picture blank(uint32_t width, uint32_t height);
  static Picture from_pbm(const std::string& file);

  size_t stride() const { return (width + 7) / 8; }
  // White outside the picture.
  bool at(int64_t x, int64_t y) const;
  void fill(uint32_t x, uint32_t y, uint32_t columns, uint32_t rows = 1);

  bool operator==(const Picture&) const = default;

  uint32_t width = 0;
  uint32_t height = 0;
  std::string pixels;
};

// A page full of text.
Picture scanned_page(int dpi);

// `scheme` is a compression option of tiffcp. Group 3 rows each follow an EOL code, and a byte of
// zeros may follow the data.
std::string encode_fax(const Picture& picture, std::string_view scheme);

}  // namespace tavorine_ccitt
