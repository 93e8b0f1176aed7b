// Text is drawn in the standard faces that the layout measures with, and none is embedded.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "fonts/font-data/standard_font.h"
#include "model/morsane/document.h"

namespace pdf_xfa::render {

// Text as the codes of one face.
struct EncodedText {
  struct Run {
    bool beyond_win_ansi;
    std::string codes;
  };

  std::vector<Run> runs;
  double width = 0;  // in ems
};

// A character that the face lacks becomes "?".
EncodedText encode(std::string_view text, font_data::StandardFont face);

// The font dictionaries of a document: for each face one with WinAnsiEncoding, and one for the rest
// of its glyphs. Only those in use are written.
class FontResources {
 public:
  std::string name_of(font_data::StandardFont face, bool beyond_win_ansi);
  tavorine_morsane::Dictionary take() && { return std::move(fonts_); }

 private:
  tavorine_morsane::Dictionary fonts_;
};

}  // namespace pdf_xfa::render
