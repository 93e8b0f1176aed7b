// The DICTs of a CFF font, reduced to the entries that glyphs depend on.
#pragma once

#include <optional>

#include "base/support/bytes.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font::cff {

// Where a Private DICT lies in the program.
struct PrivateRange {
  uint32_t offset = 0;
  uint32_t size = 0;
};

struct TopDictValues {
  // Offsets 0 to 2 of a charset, and 0 and 1 of an encoding, stand for predefined ones.
  uint32_t charset_offset = 0;
  uint32_t encoding_offset = 0;
  uint32_t char_strings_offset = 0;
  std::optional<PrivateRange> private_range;
  std::optional<FontMatrix> matrix;
  bool has_ros = false;
  std::optional<uint32_t> fd_array_offset;
  std::optional<uint32_t> fd_select_offset;
};

// An entry of a CID-keyed font's FDArray.
struct FontDictValues {
  std::optional<PrivateRange> private_range;
  std::optional<FontMatrix> matrix;
};

struct PrivateDictValues {
  std::optional<uint32_t> subrs_offset;  // from the start of the Private DICT
  double default_width = 0;
  double nominal_width = 0;
};

// Nothing if it has no CharStrings or an undecodable FontMatrix.
std::optional<TopDictValues> parse_top_dict(support::Bytes dict);
FontDictValues parse_font_dict(support::Bytes dict);
PrivateDictValues parse_private_dict(support::Bytes dict);

}  // namespace pdf_font::font::cff
