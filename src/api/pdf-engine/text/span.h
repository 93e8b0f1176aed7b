#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/geometry/affine.h"
#include "fonts/font-data/standard_font.h"

namespace pdf_engine::text {

// As the operator Tr numbers them.
enum class RenderMode : uint8_t { Fill = 0, Stroke = 1, Invisible = 3 };

// How a span looks, judged by its first glyph.
struct SpanAppearance {
  std::optional<std::string> font_name;  // without a subset tag
  bool is_bold = false;
  bool is_italic = false;
  // These three are known only from a font program.
  std::optional<uint16_t> font_weight;
  std::optional<bool> is_serif;
  std::optional<bool> is_monospace;
  std::optional<font_data::VerticalMetrics> metrics;

  std::optional<std::array<uint8_t, 4>> color;  // RGBA; a pattern has none
  RenderMode render_mode = RenderMode::Fill;
  geometry::Affine transform;  // from glyph space to the page

  bool advance_estimated = false;          // the font knew no width for some glyph
  std::vector<geometry::Rect> char_boxes;  // one for each glyph, not each character
};

// Glyphs of one style that follow each other on a line. Positions are in points from the bottom
// left corner of the page as it is shown.
struct TextSpan {
  std::string text;
  // Of the first glyph.
  double x = 0;
  double y = 0;
  double font_size = 0;

  double width = 0;   // along the writing direction
  double height = 0;  // the largest font size
  // The writing direction, to the nearest quarter turn counter-clockwise from rightward.
  uint8_t quarter_turns = 0;
  bool is_slanted = false;  // well off that turn
  // Whether its first letter covers a blank that was left out for no other reason.
  bool covers_blank = false;

  // Null unless it was asked for. Copies of the span share it.
  std::shared_ptr<const SpanAppearance> appearance;
};

// What is noted of each span.
enum class Detail {
  Position,    // all that layout needs
  Seams,       // for a search: also kSeam, and a plain hyphen for each soft one that is shown
  Appearance,  // also TextSpan::appearance, for which font programs are read
};

// Takes the place of a blank that the next letter covers, where one word may go on or two may meet,
// of a gap between letters that are placed one by one, and of the line end after the hyphen of a
// number. It is white space that no page shows, and stands for a blank when a line is turned.
inline constexpr char kSeam = '\f';
// Takes the place of a hyphen and the line end after it. What follows may belong to the word
// before, with the hyphen or without it, or be another. No page shows this character.
inline constexpr char kBreak = '\x1F';

// One line, or its share of one column. A label of several lines is in one block with its figures.
struct TextBlock {
  // From left to right, but for lines that stand above each other.
  std::vector<TextSpan> spans;
  // Theirs joined, with a space where they stand apart.
  std::string text;
};

}  // namespace pdf_engine::text
