// The characters of a scan with their places, and the orders in which a search reads them.
#pragma once

#include <span>
#include <vector>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_run {

struct PositionedChar {
  // In page space, around the glyph's cell; the letters of a ligature each get a part of it, and
  // those of an /ActualText the cells of all its glyphs. A hostile file can make it infinite or
  // NaN.
  geometry::Rect box;
  uint32_t page_number = 0;
  char32_t ch = 0;
  // Into the scan that it came from, which tells its stream and operation. The first one of those
  // under an /ActualText.
  uint32_t glyph = 0;
  uint32_t further_glyphs = 0;  // after that one, which share the box
  // From the character before it.
  Separation separation = Separation::None;
  // Whether its glyph has nothing after it but blanks, so that it may be all that the glyph shows.
  bool is_before_blanks = false;
};

// Elements of a view.
struct ElementRange {
  size_t start = 0;
  size_t end = 0;  // exclusive
};

// Some characters of a page, in some order. Borrows them.
struct View {
  struct Element {
    char32_t ch;
    Separation separation;  // from the element before it
    // The characters of the page that it stands for. The last one is included, and has its place.
    uint32_t first;
    uint32_t last;
  };

  size_t size() const { return elements.size(); }
  PositionedChar operator[](size_t i) const {
    PositionedChar character = page[elements[i].last];
    character.ch = elements[i].ch;
    character.separation = elements[i].separation;
    return character;
  }

  std::span<const PositionedChar> page;
  // Of its characters.
  enum class Order : uint8_t { OfContent, LastLineFirst, OfReading };

  std::vector<Element> elements;
  Order order = Order::OfContent;
  // The copy before each character of the page, or itself if there is none. Empty if none has any.
  std::vector<uint32_t> copies;
};

View in_content_order(std::span<const PositionedChar> page);

// Between the cells of two characters, in whatever direction. NaN if they have no size.
double gap_in_em(const PositionedChar& before, const PositionedChar& character);
// Whether they stand as far from each other as words do.
bool is_apart(const PositionedChar& before, const PositionedChar& character);
// Whether they lie beside each other, as a letter and a raised one do, and not on two close lines.
bool share_a_line(const geometry::Rect& a, const geometry::Rect& b);

}  // namespace pdf_manip::text_run
