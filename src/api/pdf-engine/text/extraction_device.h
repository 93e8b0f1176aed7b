#pragma once

#include <vector>

#include "api/pdf-engine/text/ruled_rows.h"
#include "api/pdf-engine/text/span.h"

namespace pdf_interpret {
struct InterpreterSettings;
}
namespace pdf_syntax {
class Page;
}

namespace pdf_engine::text {

// What text extraction takes from a page, in drawing order.
struct PageContent {
  std::vector<TextSpan> spans;  // of the glyphs that have text
  std::vector<Rule> rules;
};

// Runs the page.
PageContent collect_content(const pdf_syntax::Page& page,
                            const pdf_interpret::InterpreterSettings& settings, Detail detail);

}  // namespace pdf_engine::text
