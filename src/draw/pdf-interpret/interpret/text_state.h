#pragma once

#include <cstdint>
#include <memory>

#include "base/geometry/affine.h"
#include "base/geometry/path.h"
#include "draw/pdf-interpret/font/font.h"

namespace pdf_interpret {

struct TextStateFont {
  std::shared_ptr<const font::Font> font;  // null if no font is selected
  // Helvetica, standing in for a font that is missing or did not load.
  bool is_substitute = false;

  explicit operator bool() const { return font != nullptr; }
};

// The operands of Tr, 0 to 7.
enum class TextRenderingMode : uint8_t {
  Fill,
  Stroke,
  FillStroke,
  Invisible,
  FillClip,
  StrokeClip,
  FillStrokeClip,
  Clip,
};

// The text part of the graphics state (ISO 32000-1, 9.3 and 9.4).
struct TextState {
  TextStateFont font;
  float font_size = 1;
  float char_spacing = 0;
  float word_spacing = 0;
  float horizontal_scaling = 100;  // percent
  float leading = 0;
  float rise = 0;
  TextRenderingMode render_mode = TextRenderingMode::Fill;
  // Whether text that is only a clip is seen. Known where no clips are sent to the device.
  bool is_painted_through = false;
  geometry::Affine text_matrix;
  geometry::Affine line_matrix;
  // In user space, the glyphs shown in a clipping mode since the last ET. Glyphs that draw nothing
  // are left out, so ET clips exactly when this is not empty.
  geometry::Path clip_path;

  // BT and Tm.
  void start_line(const geometry::Affine& matrix) { text_matrix = line_matrix = matrix; }

  // Td, and with it TD, T* and the quote operators.
  void next_line(double tx, double ty) {
    start_line(line_matrix * geometry::Affine::translate(tx, ty));
  }

  // Moves past a character of the current font.
  void apply_code_advance(const font::Character& character) {
    const bool is_space = character.length == 1 && character.code == ' ';
    move(character.advance / 1000 * font_size + char_spacing + (is_space ? word_spacing : 0));
  }

  // Moves by a number of a TJ array.
  void apply_adjustment(float amount) { move(amount / -1000 * font_size); }

 private:
  void move(float distance) {
    geometry::Affine& m = text_matrix;
    if (font && !font.font->is_vertical()) {
      const double tx = distance * (horizontal_scaling / 100);
      m.e += tx * m.a;
      m.f += tx * m.b;
    } else {
      m.e += distance * m.c;
      m.f += distance * m.d;
    }
  }
};

}  // namespace pdf_interpret
