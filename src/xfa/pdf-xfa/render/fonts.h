// Text is drawn in the standard faces that the layout measures with, and none is embedded.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "fonts/font-data/standard_font.h"
#include "model/morsane/document.h"

namespace pdf_xfa::render {

// In ems.
double measure_width(std::string_view text, font_data::StandardFont face);

// The font dictionaries of a document: for each face one with WinAnsiEncoding, and as many as it
// takes for the other characters that are drawn. Only those in use are written.
class FontResources {
 public:
  struct Run {
    std::string font;
    std::string codes;
  };

  // A character that the faces lack becomes "?".
  std::vector<Run> encode(std::string_view text, font_data::StandardFont face);
  tavorine_morsane::Dictionary write() const;

 private:
  // The glyphs beyond WinAnsiEncoding, and where each of them stands.
  std::vector<std::string_view> glyphs_;
  std::unordered_map<std::string_view, size_t> places_;
  // Each with the number of its encoding: 0 is WinAnsiEncoding, and the others divide `glyphs_`.
  std::set<std::pair<font_data::StandardFont, size_t>> in_use_;
};

}  // namespace pdf_xfa::render
