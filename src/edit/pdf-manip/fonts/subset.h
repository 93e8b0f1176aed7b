#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "fonts/sfnt/face.h"

namespace pdf_manip {

struct FontSubset {
  support::ByteVector program;
  std::vector<uint16_t> glyphs;  // the new numbers of those asked for, in their order
  std::string postscript_name;   // empty if the font has none
};

// A TrueType font with these glyphs and what they are made of. Nothing if the font is damaged.
std::optional<FontSubset> subset_font(const sfnt::Face& face, std::span<const uint16_t> glyphs);

}  // namespace pdf_manip
