// Glyphs that have the /ActualText of others. An online word processor writes one for each glyph of
// a text from the right, and loses its place at a sign in another font: up to the end of the
// paragraph the glyphs then have no text, or that of others.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace support {

// Tells what the glyphs of such a page stand for. It is to be shown all of them, in their order.
// Only a page that has marked content with the tag /ReversedChars needs to be read with this.
class MisplacedTexts {
 public:
  // A font, and the code there.
  using Glyph = std::pair<const void*, uint32_t>;

  void start_paragraph() { are_misplaced_ = are_moved_on_ = false; }
  // The outermost one around the next glyphs.
  void start_actual_text(std::string text);
  void end_actual_text();

  // Takes the next glyph, with the text that its font gives it. Nothing if the page is right there,
  // as it is wherever no /ActualText stands. Otherwise what the glyph had as its /ActualText
  // before, or else the text of the font. If there is neither, nothing: what the page states is all
  // that is known.
  const std::string* text_of(Glyph glyph, std::string_view spelt);
  // Whether the /ActualText around the last glyph is that of others.
  bool is_misplaced() const { return are_misplaced_ && actual_text_; }

 private:
  bool are_misplaced_ = false;  // from here to the end of the paragraph
  // Whether the wrong texts of the paragraph start within a word: a Hebrew or Arabic letter has
  // that of a sign, or the other way round. Then a browser moved the texts of a line on to other
  // glyphs, and together they still read right.
  bool are_moved_on_ = false;
  std::optional<std::string> actual_text_;
  Glyph last_glyph_{};
  bool is_blank_ = false;  // by its font
  size_t glyphs_ = 0;      // under the text, so far
  std::map<Glyph, std::string> texts_;
};

}  // namespace support
