#pragma once

#include "edit/pdf-redact/matcher.h"
#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Blacks out the matches in the titles of bookmarks, which viewers show beside the page, and drops
// the web and mail addresses behind them that hold one.
void scrub_bookmarks(Document& document, const search_redact::TextMatcher& matcher);

}  // namespace pdf_redact
