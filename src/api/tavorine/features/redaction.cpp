/*
 * Searches a document for a text and redacts it, then reports to Python how much was found and
 * painted over. The work is done by the editable side of the document, which also gets the engine;
 * this code translates the page argument, the error and the counts. The result is a plain set of
 * numbers that keeps no link to the document.
 */
#include "api/tavorine/features/redaction.h"

#include <fmt/core.h>

#include "base/support/checked.h"
#include "edit/pdf-redact/search_redact.h"

namespace tavorine {
namespace {

// Returns the counts even if they are all 0: a term that is not found is no error here. A failed
// redaction raises with the engine's own message.
PyRedactReport redact_text(PyDocument& self, std::string_view search_term,
                           std::optional<size_t> page) {
  pdf_redact::search_redact::RedactSearchOptions options;
  // The search counts pages from 1, so Python's page 0 becomes 1 and page 4 becomes 5. Saturating
  // keeps the largest index from wrapping round to 0. Without a page the option stays unset, which
  // means the whole document.
  if (page) options.pages.emplace().push_back(support::saturating_add<uint64_t>(*page, 1));
  const auto report = self.editable->redact(*self.engine, search_term, options);
  if (!report) py::raise(py::Exception::Base, report.error().message());
  // The order has to follow the fields of PyRedactReport, as the values are matched by position
  // and all three are counts that the compiler could not tell apart.
  return {report->matches_found, report->areas_redacted, report->pages_affected};
}

// Uses shorter labels than the attributes have: matches stands for matches_found, redacted for
// areas_redacted and pages for pages_affected.
std::string report_repr(const PyRedactReport& self) {
  return fmt::format("RedactReport(matches={}, redacted={}, pages={})", self.matches_found,
                     self.areas_redacted, self.pages_affected);
}

}  // namespace

void PyRedactReport::describe(py::Class<PyRedactReport>& c) {
  c.name("RedactReport", R"(Result of a search-and-redact operation.

Attributes
----------
matches_found : int
    How many occurrences were found.
areas_redacted : int
    How many black boxes were painted.
pages_affected : int
    How many pages have such a box.)");
  c.getter<&PyRedactReport::matches_found>("matches_found");
  c.getter<&PyRedactReport::areas_redacted>("areas_redacted");
  c.getter<&PyRedactReport::pages_affected>("pages_affected");
  c.repr<report_repr>();
}

void add_redact_text(py::Class<PyDocument>& c) {
  c.method<"redact_text($self, search_term, page=None)", redact_text>(
      R"(Search for text and redact all occurrences.

Each occurrence is taken out of the file and its place is painted black, while
all other text stays in place. A text or choice field whose value holds one
loses the whole value, and is painted black where a page shows it. A comment
loses its text, though no box is painted for that. Images under a box are
blanked, and the document's metadata are dropped. Bookmarks lose the text too,
and links an address that holds it, though neither is counted. The change shows
in what ``save`` writes. Attachments and XFA data are not searched, nor is text
that is drawn as a picture.

Redact all terms before saving, the longest first. The text that stays on a
redacted page may no longer be readable from the saved file: then ``search``
finds nothing there, whatever the page shows, and ``redact_text`` raises.

Parameters
----------
search_term : str
    The text, matched literally and with regard to case. Any white space in it
    matches any other.
page : int, optional
    The 0-based index of the one page to search (default: all pages).

Returns
-------
RedactReport

Raises
------
TavorineError
    If the page does not exist, its text cannot be read in full, or a font or
    image on it cannot be scrubbed; the document is then unchanged. One that
    needed a password to open must go through ``decrypt`` first.)");
}

}  // namespace tavorine
