#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

// /FirstChar, /LastChar, /Widths and /MissingWidth.
struct WidthTable {
  // The code's own width, or else /MissingWidth if there is both that and a table.
  std::optional<float> declared_width(uint8_t code) const {
    if (widths[code] || !exists) return widths[code];
    return missing_width;
  }

  std::array<std::optional<float>, 256> widths;
  bool exists = false;  // the first three entries are all there
  std::optional<float> missing_width;
};

// Nothing if /LastChar lies below /FirstChar.
std::optional<WidthTable> read_widths(const pdf_syntax::Dict& font,
                                      const pdf_syntax::Dict& descriptor);

}  // namespace pdf_interpret::font
