#pragma once

#include "draw/pdf-interpret/font/font.h"
#include "draw/pdf-interpret/font/simple/code_table.h"
#include "draw/pdf-interpret/font/simple/encoding.h"
#include "draw/pdf-interpret/font/simple/widths.h"
#include "draw/pdf-interpret/font/source.h"

namespace pdf_interpret::font {

// A font of one-byte codes. The width and the text of a code are worked out once.
class SimpleFont : public Font {
 public:
  Character read_code(support::Bytes text) const final;
  std::optional<std::string> char_code_to_unicode(const Character& character) const final;
  bool states_text(const Character& character) const final;
  size_t memory_size() const override;

 protected:
  SimpleFont(const FontSource& source, const WidthTable& widths);

  // In thousandths of text space.
  virtual std::optional<float> glyph_width(uint8_t code) const = 0;
  virtual std::optional<std::string> text_of(uint8_t code) const = 0;

  const FontSource& source() const { return source_; }
  const WidthTable& widths() const { return widths_; }
  const FontEncoding& encoding() const;
  // Null if the font has none.
  const pdf_font::cmap::CMap* to_unicode() const;
  // Whether that map gives the code an empty text.
  bool is_textless(uint8_t code) const;
  // What it gives the code, unless that is U+0000.
  std::optional<std::string> mapped_text(uint8_t code) const;
  // Whether it gives any code a letter that is written from right to left.
  bool maps_right_to_left_letters() const;

 private:
  FontSource source_;
  WidthTable widths_;
  support::Once<FontEncoding> encoding_;
  support::Once<pdf_font::cmap::SharedCMap> to_unicode_;
  support::Once<bool> maps_right_to_left_letters_;
  CodeTable<std::optional<float>> advances_;
  CodeTable<std::optional<std::string>> texts_;
};

}  // namespace pdf_interpret::font
