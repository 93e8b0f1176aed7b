#pragma once

#include <vector>

#include "api/pdf-engine/text/span.h"

namespace pdf_interpret {
struct InterpreterSettings;
}
namespace pdf_syntax {
class Page;
}

namespace pdf_engine::text {

// Runs the page and makes spans of the glyphs that have text, in drawing order.
std::vector<TextSpan> collect_spans(const pdf_syntax::Page& page,
                                    const pdf_interpret::InterpreterSettings& settings,
                                    Detail detail);

}  // namespace pdf_engine::text
