#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "draw/pdf-interpret/font/program.h"

namespace pdf_interpret::font {

// A code to which a /ToUnicode map gives a text.
struct ComparedGlyph {
  uint32_t code = 0;
  std::u32string stated;
  std::u32string drawn;  // by the font program, in plain letters; empty if that says nothing
  bool is_right = true;  // whether these do not contradict each other
};

// Some programs have private characters for all their glyphs.
bool is_unnamed(const ComparedGlyph& glyph);

// What a page shows for a code.
struct GlyphText {
  uint32_t code = 0;
  std::string text;
  bool is_drawn_apart = false;  // as support/syllables.h has it
  bool is_doubtful = false;     // it is only stated, and may be that of another glyph
};

// In Devanagari and Tamil, such maps give the letters of a syllable to its glyphs in turn,
// whichever is drawn first. Nothing if the map does not confuse the vowel signs that are drawn
// before their consonants. The glyphs, and the texts, are in the order of their codes.
std::vector<GlyphText> texts_of_syllables(std::span<const ComparedGlyph> glyphs,
                                          const FontProgram& program);

}  // namespace pdf_interpret::font
