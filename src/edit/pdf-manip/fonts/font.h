#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "edit/pdf-manip/model.h"

namespace pdf_manip::text_run {

// One character code of a font. Lengths are in text space at a font size of 1.
struct Code {
  uint32_t value = 0;
  uint8_t length = 1;  // in bytes
  // UTF-8, with Latin ligatures spelt out. Empty if the font gives none.
  std::string text;
  // False if the text is inferred from the font program or from the code's number.
  bool is_text_stated = false;
  // Along the writing direction, and so negative in vertical writing.
  double width = 0;

  bool takes_word_spacing() const { return length == 1 && value == ' '; }
};

// U+FB00 to U+FB06 as their letters.
std::string spell_out_ligatures(std::string_view text);

// A font of the editable document, read by the very code that draws text, so that editing and
// rendering agree on every code, width and glyph. Not for several threads at once.
class Font {
 public:
  // What is no usable font is read as Helvetica and can encode nothing. `to_unicode` takes the
  // place of the font's /ToUnicode: a Stream, or Null for none.
  explicit Font(const Document& document, const Lookup& dict,
                const std::optional<Object>& to_unicode = std::nullopt);
  ~Font();

  // The code at the start of `text`, which is not empty. It lives as long as the font.
  const Code& read_code(Bytes text) const;
  // A code whose text is this character and whose glyph exists, or null.
  const Code* code_for(char32_t character) const;

  // Nothing for a direct dictionary.
  std::optional<ObjectId> id() const { return id_; }
  bool is_usable() const { return is_usable_; }
  bool is_vertical() const { return is_vertical_; }
  // One em in text space at a font size of 1. Other than 1 only in some Type 3 fonts.
  double em() const { return em_; }
  // In em. Those of the descriptor if they are believable, and otherwise 0.85 and -0.25.
  double ascent() const { return ascent_; }
  double descent() const { return descent_; }

 private:
  struct Reader;

  bool can_show(const Code& code) const;
  void index_all_codes() const;

  std::unique_ptr<Reader> reader_;
  std::optional<ObjectId> id_;
  bool is_usable_ = false;
  bool is_vertical_ = false;
  double em_ = 1;
  double ascent_ = 0.85;
  double descent_ = -0.25;
};

}  // namespace pdf_manip::text_run
