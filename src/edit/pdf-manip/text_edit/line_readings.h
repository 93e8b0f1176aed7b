// The ways to read the lines of a page that has letters from the right. Producers draw them from
// either side, glyph by glyph or in parts, so the places of the letters tell how they are read.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "edit/pdf-manip/text_edit/placed_text.h"

namespace pdf_manip::text_edit {

// The characters of a page's text in the order in which a search goes through them.
struct Reading {
  enum class Form : uint8_t {
    AsDrawn,
    AsRead,
    AsTyped,  // as they are seen from left to right, but without letters from the right
    AsSeen    // from left to right, for how a term would look there
  };
  static constexpr uint32_t kNowhere = std::numeric_limits<uint32_t>::max();

  void add(char32_t character, uint32_t place) {
    characters += character;
    places.push_back(place);
  }

  Form form = Form::AsDrawn;
  // With a blank for each gap, and U+0000 where no text goes on.
  std::u32string characters;
  // Where each stands in the text, or kNowhere if that has no such character.
  std::vector<uint32_t> places;
};

struct LineReadings {
  std::vector<Reading> readings;
  // By character of the text, whether its line has letters or digits from the right.
  std::vector<bool> are_from_right;
  // By character, the first of the copies that are drawn over each other to look bold, or itself.
  // Empty if there are none.
  std::vector<uint32_t> first_copies;
  // By character, how many more letters from the right than others stand in its line, up to a wide
  // gap.
  std::vector<int32_t> surplus;
};

// Text that is drawn again to look bold is read once for each copy.
LineReadings read_lines(const PlacedText& text, size_t text_size);

}  // namespace pdf_manip::text_edit
