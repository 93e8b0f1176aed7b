#pragma once

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/font/glyph.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "model/pdf-syntax/pdf.h"

namespace pdf_interpret::font {

// Runs a page, and leaves its glyphs to the derived class.
class GlyphDevice : public NullDevice {
 public:
  // Device space is the page's user space.
  void run(const pdf_syntax::Page& page, const InterpreterSettings& settings = {}) {
    Context context({}, {0, 0, 200, 200}, page.xref(), settings);
    interpret_page(page, context, *this);
  }
};

}  // namespace pdf_interpret::font
