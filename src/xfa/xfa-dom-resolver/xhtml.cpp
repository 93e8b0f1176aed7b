#include "xfa/xfa-dom-resolver/xhtml.h"

#include <algorithm>
#include <utility>

#include "base/support/unicode.h"

namespace xfa_dom_resolver::xhtml {
namespace {

bool starts_line(const xml::Node& node) {
  static constexpr std::string_view kTags[] = {"p",  "div", "li", "tr", "h1",
                                               "h2", "h3",  "h4", "h5", "h6"};
  return std::ranges::find(kTags, node.name()) != std::end(kTags);
}

// A table cell, or an empty element, which stands for a tab or for the value of a field.
bool parts_words(const xml::Node& node) {
  return node.name() == "td" || node.name() == "th" ||
         (node.is_element() && node.children().empty());
}

}  // namespace

bool holds_body(const xml::Node& element) {
  const xml::Node* body = element.child("body");
  return body != nullptr && body->namespace_uri() == "http://www.w3.org/1999/xhtml" &&
         std::ranges::distance(element.elements()) == 1;
}

std::string plain_text(const xml::Node& element) {
  std::string plain;
  const xml::Node* empty_block = nullptr;  // the last one, unless a word or a break followed
  bool has_begun = false;
  bool space_pending = false;
  size_t breaks_pending = 0;
  for (const xml::Node& node : element.subtree()) {
    if (node.name() == "br") {
      ++breaks_pending;
      has_begun = true;
      empty_block = nullptr;
    } else if (starts_line(node)) {
      // The last break of a block ends the line that the next block would end anyway.
      const bool continues_line = empty_block != nullptr && node.parent() == empty_block;
      if (has_begun && !continues_line) plain.append(std::max<size_t>(breaks_pending, 1), '\n');
      breaks_pending = 0;
      has_begun = true;
      empty_block = &node;
    }
    space_pending |= parts_words(node);
    if (!node.is_text()) continue;

    const std::string_view text = *node.text();
    space_pending |= support::trim_start(text).size() < text.size();
    const std::string_view words = support::trim(text);
    if (words.empty()) continue;
    plain.append(std::exchange(breaks_pending, 0), '\n');
    if (space_pending && !plain.empty() && plain.back() != '\n') plain += ' ';
    plain += words;
    space_pending = support::trim_end(text).size() < text.size();
    has_begun = true;
    empty_block = nullptr;
  }
  return support::trim(plain).empty() ? std::string() : plain;
}

}  // namespace xfa_dom_resolver::xhtml
