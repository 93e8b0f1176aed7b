#include "draw/pdf-interpret/font/cid/misnamed_syllables.h"

#include <algorithm>
#include <cmath>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_interpret::font {
namespace {

constexpr std::u32string_view kSignI = U"\u093F";

bool is_sign_before_consonant(std::u32string_view text) {
  return text == kSignI || text == U"\u0BC6" || text == U"\u0BC7" || text == U"\u0BC8";
}

bool is_indic(const std::u32string& text) { return text[0] >= 0x900 && text[0] < 0xC00; }

bool is_consonant(std::u32string_view text) {
  return text.size() == 1 &&
         ((text[0] >= 0x915 && text[0] <= 0x939) || (text[0] >= 0x958 && text[0] <= 0x95F));
}

float width_of(char32_t c, const FontProgram& program) {
  const auto glyph = program.glyph_by_character(c);
  return glyph ? program.advance(*glyph).value_or(0) : 0;
}

// The width of "ि", or 0 if there is no telling. A subset can lack its usual glyph and have others,
// of which one has swapped texts with its consonant. So can half a letter, which is wider.
float width_of_sign(std::span<const ComparedGlyph> glyphs, const FontProgram& program) {
  if (program.glyph_by_character(kSignI[0])) return width_of(kSignI[0], program);
  std::u32string swapped;
  for (const ComparedGlyph& glyph : glyphs) {
    if (glyph.stated == kSignI && is_consonant(glyph.drawn)) swapped += glyph.drawn;
  }
  float narrowest = 0;
  for (const ComparedGlyph& glyph : glyphs) {
    if (!is_unnamed(glyph) || swapped.find(glyph.stated) == swapped.npos) continue;
    const float width = program.advance(glyph.code).value_or(0);
    if (width > 0 && (narrowest == 0 || width < narrowest)) narrowest = width;
  }
  return narrowest;
}

// What a glyph is that the program does not name.
GlyphText guess(const ComparedGlyph& glyph, float sign_width, const FontProgram& program) {
  constexpr float kTolerance = 1;  // in thousandths of an em
  constexpr float kWidestHalf = 0.8f;
  // Marks have no width, and any number of glyphs.
  const float letter_width = glyph.stated[0] < 0x980 ? width_of(glyph.stated[0], program) : 0;
  const float width = program.advance(glyph.code).value_or(letter_width);
  if (letter_width > 0 && width == 0) {
    return glyph.stated == U"र" ? GlyphText{glyph.code, "्र"} : GlyphText{glyph.code, "र्", true};
  }
  if (letter_width > 0 && is_consonant(glyph.stated)) {
    if (sign_width > 0 && std::abs(width - sign_width) <= kTolerance) {
      // Or that with a "र्" or a dot above it.
      return {glyph.code, support::to_utf8(kSignI), true, /*is_doubtful=*/true};
    }
    if (width < kWidestHalf * letter_width) {
      return {glyph.code, support::to_utf8(glyph.stated + U"्")};
    }
  }
  return {.code = glyph.code, .text = support::to_utf8(glyph.stated), .is_doubtful = true};
}

}  // namespace

bool is_unnamed(const ComparedGlyph& glyph) {
  return glyph.drawn.empty() || support::is_private_use(glyph.drawn[0]);
}

std::vector<GlyphText> texts_of_syllables(std::span<const ComparedGlyph> glyphs,
                                          const FontProgram& program) {
  const auto confuses_signs = [](const ComparedGlyph& glyph) {
    return !glyph.is_right && !is_unnamed(glyph) &&
           (is_sign_before_consonant(glyph.drawn) || is_sign_before_consonant(glyph.stated));
  };
  if (std::ranges::none_of(glyphs, confuses_signs)) return {};
  const float sign_width = width_of_sign(glyphs, program);
  std::vector<GlyphText> texts;
  for (const ComparedGlyph& glyph : glyphs) {
    support::spend_on_growth(texts);
    if (is_unnamed(glyph) && is_indic(glyph.stated)) {
      texts.push_back(guess(glyph, sign_width, program));
    } else if (is_indic(glyph.drawn)) {
      texts.push_back(
          {glyph.code, support::to_utf8(glyph.drawn), is_sign_before_consonant(glyph.drawn)});
    }
  }
  return texts;
}

}  // namespace pdf_interpret::font
