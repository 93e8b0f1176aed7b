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

enum class Detail {
  Position,    // all that layout needs
  Appearance,  // also TextSpan::appearance, for which font programs are read
};

// Runs the page and joins the glyphs that have text into spans, in drawing order, with a space
// wherever the pen jumps between words.
std::vector<TextSpan> collect_spans(const pdf_syntax::Page& page,
                                    const pdf_interpret::InterpreterSettings& settings,
                                    Detail detail);

}  // namespace pdf_engine::text
