#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "edit/pdf-manip/model.h"

namespace pdf_manip {

// An embedded Type 0 font with two-byte codes that are its CIDs.
struct Type0Font {
  struct Character {
    uint16_t cid;
    std::string text;
    int64_t width;  // in thousandths of an em
  };

  // Gives the font's dictionary.
  ObjectId add_to(Document& document) &&;

  std::string postscript_name;  // without a subset tag
  ByteVector program;
  // The glyph of each CID from 0 on in a TrueType program. Without it, the program is a CFF one.
  std::optional<std::vector<uint16_t>> true_type_glyphs;
  // All but the entries for the name and the program.
  Dictionary descriptor;
  std::vector<Character> characters;  // by CID
};

}  // namespace pdf_manip
