// Rich text, which templates and data both hold as XHTML.
#pragma once

#include <string>

#include "xfa/xfa-dom-resolver/xml.h"

namespace xfa_dom_resolver::xhtml {

// Whether the element's one child element is an XHTML body.
bool holds_body(const xml::Node& element);

// `text` without the white space at its ends, but with the blanks that indent its first line. Those
// after a line end only indent the file, and are left out.
std::string unindented(std::string_view text);

// The words below `element`, with a line feed between blocks and the blanks that a reader sees. A
// change of style alone does not part two words. Blank lines and the blanks that start a line stay,
// since they move the words; but a text of nothing else is empty.
std::string plain_text(const xml::Node& element);

}  // namespace xfa_dom_resolver::xhtml
