// Rich text, which templates and data both hold as XHTML.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "xfa/xfa-dom-resolver/xml.h"

namespace xfa_dom_resolver::xhtml {

// Whether the element's one child element is an XHTML body.
bool holds_body(const xml::Node& element);

// `text` with a line feed for each line end of any kind.
std::string with_line_feeds(std::string_view text);

// `text` without the white space at its ends, but with the blanks that indent its first line and
// the line and paragraph separators that follow its last. Blanks after a line end only indent the
// file, and are left out.
std::string unindented(std::string_view text);

// Some text and the element that holds it, whose style it has. A line feed is held by the element
// in which the line ends.
struct Stretch {
  std::string text;
  const xml::Node* element;
};

// The words below `element`, with a line feed between blocks and the blanks that a reader sees. A
// change of style alone does not part two words. Blank lines and the blanks that start a line stay,
// since they move the words; but a text of nothing else is empty.
std::vector<Stretch> stretches_of(const xml::Node& element);
std::string plain_text(const xml::Node& element);

}  // namespace xfa_dom_resolver::xhtml
