// Rich text, which templates and data both hold as XHTML.
#pragma once

#include <string>

#include "xfa/xfa-dom-resolver/xml.h"

namespace xfa_dom_resolver::xhtml {

// Whether the element's one child element is an XHTML body.
bool holds_body(const xml::Node& element);

// The words below `element`, with a line feed before each block and one space wherever the source
// has white space. A change of style alone does not part two words.
std::string plain_text(const xml::Node& element);

}  // namespace xfa_dom_resolver::xhtml
