// The text-showing operators (ISO 32000-1, 9.4.3). Each hands its glyphs to the device, collects
// their outlines in the clipping modes, and moves the text matrix. Without a font none is shown.
#pragma once

#include <span>

#include "base/support/bytes.h"
#include "model/pdf-syntax/content/operand.h"

namespace pdf_syntax {
class Resources;
}  // namespace pdf_syntax

namespace pdf_interpret {

class Context;
class Device;

// Tj and the quote operators.
void show_text_string(Context& context, Device& device, const pdf_syntax::Resources& resources,
                      support::Bytes text);

// TJ.
void show_text_array(Context& context, Device& device, const pdf_syntax::Resources& resources,
                     std::span<const pdf_syntax::content::Operand> elements);

}  // namespace pdf_interpret
