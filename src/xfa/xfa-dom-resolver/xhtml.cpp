#include "xfa/xfa-dom-resolver/xhtml.h"

#include <algorithm>

#include "base/support/unicode.h"

namespace xfa_dom_resolver::xhtml {
namespace {

bool starts_line(const xml::Node& node) {
  static constexpr std::string_view kTags[] = {"p",  "div", "br", "li", "tr", "h1",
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
  bool space_pending = false;
  for (const xml::Node& node : element.subtree()) {
    if (!plain.empty() && starts_line(node)) plain += '\n';
    space_pending |= parts_words(node);
    if (!node.is_text()) continue;

    const std::string_view text = *node.text();
    space_pending |= support::trim_start(text).size() < text.size();
    const std::string_view words = support::trim(text);
    if (words.empty()) continue;
    if (space_pending && !plain.empty() && plain.back() != '\n') plain += ' ';
    plain += words;
    space_pending = support::trim_end(text).size() < text.size();
  }
  plain.resize(support::trim_end(plain).size());
  return plain;
}

}  // namespace xfa_dom_resolver::xhtml
