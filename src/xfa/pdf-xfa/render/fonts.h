// Text is drawn in the standard faces that the layout measures with.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "edit/pdf-manip/fonts/text_font.h"

namespace pdf_xfa::render {

// In ems.
double measure_width(std::string_view text, font_data::StandardFont face);

// The fonts that the pages of a document share.
class FontResources {
 public:
  struct Shown {
    std::string font;
    std::string codes;
  };

  // A character that the faces lack becomes "?".
  Shown encode(std::string_view text, font_data::StandardFont face);
  // The /Font resources, to be written when all text is encoded.
  tavorine_morsane::Dictionary write(tavorine_morsane::Document& document) const;

 private:
  struct Use {
    std::string name;
    std::set<char32_t> characters;
  };

  std::map<pdf_manip::TextFont, Use> fonts_;
};

}  // namespace pdf_xfa::render
