// Signs and marks that are drawn over, below or beside their letter. Most have no width.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "api/pdf-engine/text/placement.h"
#include "base/geometry/affine.h"
#include "draw/pdf-interpret/font/font.h"
#include "draw/pdf-interpret/font/glyph.h"
#include "draw/pdf-interpret/paint.h"

namespace pdf_engine::text {

// Whether the text is or begins with a mark on a letter from the right.
bool is_point(std::string_view text);

// A glyph that waits for the next one to be drawn.
struct WaitingGlyph {
  Placement placed;
  geometry::Affine to_page;
  std::shared_ptr<const pdf_interpret::font::Font> font;
  pdf_interpret::Paint paint;
  RenderMode mode;
};

// Browsers put an /ActualText round a letter from the right with its marks, and draw these first.
// The text then waits for the letter.
struct EarlyMark : WaitingGlyph {
  // Whether the glyph, the first one under such a text, is a mark.
  static bool is(const pdf_interpret::font::Glyph& glyph);
  // The letter's place. In Nastaliq, where letters climb, it counts as high as the mark if this is
  // closer to the height of the letter before, in the same line.
  Placement place(Placement letter, const Placement& last) const;

  uint32_t code = 0;
};

// Office programs draw the dots of some ligatures first, as glyphs of their own without a width.
// These have the text of one of its letters, and so has the ligature.
struct Dots : WaitingGlyph {
  static bool are(const pdf_interpret::font::Glyph& glyph, std::string_view text);
  bool lie_over(const Placement& letter) const;

  std::string text;
  // What the builder knew when they were drawn, as they may turn out to be letters.
  double spacing = 0;
  float adjustment = 0;
  bool is_placed = false;
};

// The signs of the scripts from Devanagari to Khmer and beyond, where they have no width.
class Signs {
 public:
  // Moves such a glyph to the end of the last one, if it is drawn over or beside that. `text` is
  // what it stands for, or the text before it if it shares that.
  void attach(const pdf_interpret::font::Glyph& glyph, std::string_view text,
              const geometry::Affine& to_page, const Placement& last, Placement& placed);

  // For the glyph after such a sign: whether its ink goes on below or above a letter that far from
  // it, in em.
  bool reach(double gap) const { return gap < overhang_; }

 private:
  double overhang_ = 0;
  // Where the ink of each sign so far ends, in glyph space.
  std::unordered_map<pdf_interpret::font::GlyphIdentifier, double> ink_ends_;
};

}  // namespace pdf_engine::text
