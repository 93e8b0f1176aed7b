// From font dictionaries to fonts. Safe to call from any thread.
#pragma once

#include <memory>

#include "draw/pdf-interpret/font/font.h"

namespace pdf_syntax {
class Dict;
}

namespace pdf_interpret {
class Cache;
struct InterpreterSettings;
}  // namespace pdf_interpret

namespace pdf_interpret::font {

// Null if the dictionary is no usable font. The result is kept in the document's `cache`, within a
// budget; its warnings go to the settings' sink again at each call.
std::shared_ptr<const Font> load_font(const pdf_syntax::Dict& dict,
                                      const InterpreterSettings& settings, Cache& cache);

// Helvetica, for text whose font is missing or did not load. Null if the resolver has no answer.
std::shared_ptr<const Font> load_fallback_font(const InterpreterSettings& settings);

}  // namespace pdf_interpret::font
